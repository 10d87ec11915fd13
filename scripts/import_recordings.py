"""Writes real ECGs with the marks of cardiologists: import_recordings.py DATABASES OUT, called by import-recordings.

OUT gets a folder for each collection:

rest/        ECGs at rest, 10 seconds of 12 leads. "waves.csv" has onset, peak and end of each wave in each lead; the
             first and the last beats are mostly not marked
twelve/      the same, their marked beats repeated for 90 seconds: clean, so that any miss has a cause worth finding
arrhythmia/  half hours of two unfiltered leads, with every beat named
intervals/   quarters of an hour of two unfiltered leads, with some beats measured by hand

A recording is a file NAME.ecg as a host delivers it: frames of signed 16-bit little-endian microvolts, 250 a second.
"beats.csv" has the sample of each beat's peak; N normal, S supraventricular, V ventricular, F fusion, Q paced or not
known; af = 1 in atrial fibrillation; intervals in ms. Samples count from 0.
"""
import csv
import pathlib
import re
import statistics
import sys

import numpy as np
from scipy.signal import resample_poly

LEADS = ('i', 'ii', 'iii', 'avr', 'avl', 'avf', 'v1', 'v2', 'v3', 'v4', 'v5', 'v6')
ARRHYTHMIA = {
    '100': 'clean sinus rhythm; a few atrial extrasystoles',
    '105': 'much noise and many artefacts',
    '119': 'ventricular bigeminy and trigeminy',
    '201': 'atrial fibrillation that ends and returns; pauses; ventricular trigeminy',
    '208': 'ventricular pairs and triplets; fusion beats',
    '209': 'atrial extrasystoles; supraventricular tachycardia',
    '212': 'right bundle branch block that comes and goes',
    '217': 'pacemaker; own beats in atrial fibrillation',
    '221': 'atrial fibrillation throughout; ventricular extrasystoles and runs',
    '230': 'pre-excitation that comes and goes',
    '232': 'slow sinus rhythm; atrial runs; pauses of up to 6 s',
}
INTERVALS = ('sel14046', 'sel16483', 'sel301', 'sel33', 'sel41', 'sel48', 'sel821', 'sel891', 'sele0116', 'sele0166',
             'sele0409', 'sele0612')

# ---- The files of the databases

# The meaning of a mark by its code: a beat as in "beats.csv", a P or T wave, a wave's onset or end.
MARKS = {**dict.fromkeys((1, 2, 3, 11, 25, 34), 'N'), **dict.fromkeys((4, 7, 8, 9, 35), 'S'),
         **dict.fromkeys((5, 10, 41), 'V'), 6: 'F', **dict.fromkeys((12, 13, 38), 'Q'),
         24: 'P', 27: 'T', 39: '(', 40: ')'}


def read_marks(path):
    """Sample and meaning of each mark. Where the rhythm changes, that is its name, as "(AFIB"."""
    data = path.read_bytes()
    words = np.frombuffer(data, '<u2').tolist()
    marks, sample, i = [], 0, 0
    while words[i]:
        code, value = divmod(words[i], 1024)
        i += 1
        if code == 59:  # a long way from the last mark
            sample += (words[i] << 16) + words[i + 1]
            i += 2
        elif code == 63:  # a text of so many bytes
            text = data[2 * i:2 * i + value].rstrip(b'\0').decode()
            if text.startswith('('):
                marks.append((sample, text))
            i += (value + 1) // 2
        elif code < 59:
            sample += value
            if code in MARKS:
                marks.append((sample, MARKS[code]))
    return marks


def find_marks(pattern, marks):
    """Where the marks, a letter each, match the pattern: the samples of its groups, None for a missing one."""
    for match in re.finditer(pattern, ''.join(mark for _, mark in marks)):
        yield [marks[match.start(group)][0] if match[group] else None for group in range(1, match.re.groups + 1)]


def read_two_leads(path):
    """Microvolts around each lead's median."""
    header = path.with_suffix('.hea').read_text().splitlines()
    units_per_millivolt = [float(line.split()[2]) or 200 for line in header[1:3]]
    # A frame is two samples of 12 bits. The upper bits of both share the byte between the lower ones.
    first, upper, second = np.fromfile(path.with_suffix('.dat'), np.uint8).reshape(-1, 3).astype(int).T
    frames = np.stack([first + (upper % 16 << 8), second + (upper // 16 << 8)], axis=1)
    microvolts = np.where(frames < 2048, frames, frames - 4096) / units_per_millivolt * 1000
    return microvolts - np.median(microvolts, axis=0)


# ---- ECGs at rest


def read_rest(ludb):
    """Name, description of the patient, signal and marked waves of every seventh record."""
    with (ludb / 'ludb.csv').open(encoding='utf8') as file:
        patients = list(csv.DictReader(file))
    for patient in patients[::7]:
        path = ludb / 'data' / patient['ID']
        description = [patient[column].strip().replace(',', ' -').replace('\n', ' / ') for column in (
            'Sex', 'Age', 'Rhythms', 'Electric axis of the heart', 'Conduction abnormalities', 'Extrasystolies',
            'Cardiac pacing')]
        signal = np.fromfile(path.with_suffix('.dat'), '<i2').reshape(-1, len(LEADS)).astype(float)
        waves = []
        for lead in LEADS:
            marks = read_marks(path.with_suffix(f'.{lead}'))
            of_lead = [[lead, wave, *(sample and round(sample / 2) for sample in samples)]
                       for wave, mark in (('P', 'P'), ('QRS', 'N'), ('T', 'T'))
                       for samples in find_marks(rf'(\()?({mark})(\))?', marks)]
            waves += sorted(of_lead, key=lambda wave: wave[3])
        yield patient['ID'].zfill(3), description, np.rint(resample_poly(signal, 1, 2, axis=0)), waves


def write_rest(folder, ecgs):
    folder.mkdir()
    for name, _, signal, _ in ecgs:
        write_signal(folder / f'{name}.ecg', signal)
    write_table(folder / 'records.csv', 'record,sex,age,rhythm,axis,conduction,extrasystoles,pacing',
                [[name, *description] for name, description, _, _ in ecgs])
    write_table(folder / 'waves.csv', 'record,lead,wave,onset,peak,end',
                [[name, *wave] for name, _, _, waves in ecgs for wave in waves])


# ---- Long recordings: name, notes, whether paced, signal, and the beats as in "beats.csv"


def repeat_rest(name, description, signal, waves):
    """The marked beats of an ECG at rest, from one QRS onset to another, over and over for 90 seconds."""
    p_waves, qrs, t_waves = (common_waves(waves, kind) for kind in ('P', 'QRS', 'T'))
    first, last = qrs[0][0] - 3, qrs[-1][0] - 3
    length = last - first
    drift = np.outer(np.arange(length) / length, signal[last] - signal[first])
    loop = signal[first:last] - drift  # its end meets its start
    frames, lead_in = 90 * 250, 100  # the first P wave lies in the lead-in

    rhythm, _, conduction, extrasystoles, pacing = description[2:]
    label = 'Q' if extrasystoles or pacing else 'N'
    fibrillation = int('fibrillation' in rhythm)
    beats = []
    for i, (onset, peak, end) in enumerate(qrs[:-1]):
        onset_after_p = qrs[i or -1][0]  # what comes before the first beat is the end of the loop
        pq = [4 * (onset_after_p - p[0]) for p in p_waves if 0 < onset_after_p - p[0] <= 100]
        qt = [4 * (t[2] - onset) for t in t_waves if onset < t[1] < qrs[i + 1][0]]
        beats.append([peak - first + lead_in, label, fibrillation, pq[-1] if pq else '', 4 * (end - onset),
                      qt[0] if qt else ''])
    repeated = [[start + sample, *rest] for start in range(0, frames, length) for sample, *rest in beats
                if start + sample < frames]
    notes = '; '.join(filter(None, (rhythm, conduction, extrasystoles, pacing)))
    return name, notes, bool(pacing), loop[(np.arange(frames) - lead_in) % length], repeated


def common_waves(waves, kind):
    """Median onset, peak and end of the waves that are marked in six leads or more."""
    groups = [[]]
    for wave in sorted((wave[2:] for wave in waves if wave[1] == kind and None not in wave), key=lambda wave: wave[1]):
        if groups[-1] and wave[1] - groups[-1][-1][1] > 25:
            groups.append([])
        groups[-1].append(wave)
    return [[round(statistics.median(column)) for column in zip(*group)] for group in groups if len(group) >= 6]


def read_arrhythmia(mitdb):
    for name, notes in ARRHYTHMIA.items():
        beats, rhythms = [], ['']
        for sample, mark in read_marks(mitdb / f'{name}.atr'):
            if mark.startswith('('):
                rhythms.append(mark)
            else:
                beats.append([round(sample * 250 / 360), mark, int(rhythms[-1] == '(AFIB'), '', '', ''])
        yield name, notes, '(P' in rhythms, resample_poly(read_two_leads(mitdb / name), 25, 36, axis=0), beats


def read_intervals(qtdb):
    def milliseconds(start, end):
        return 4 * (end - start) if start and end else ''

    for name in INTERVALS:
        marks = read_marks(qtdb / f'{name}.q1c')
        beats = [[peak, 'Q', '', milliseconds(p_onset, onset), milliseconds(onset, end), milliseconds(onset, t_end)]
                 for p_onset, onset, peak, end, t_end in find_marks(r'(?:(\()P\))?(\()(N)(\))(?:\(?T(\)))?', marks)]
        yield name, '', False, read_two_leads(qtdb / name), beats


def write_long(folder, recordings, all_beats_marked=1):
    folder.mkdir()
    records, marks = [], []
    for name, notes, paced, signal, beats in recordings:
        write_signal(folder / f'{name}.ecg', signal)
        records.append([name, signal.shape[1], len(signal) // 250, int(paced), all_beats_marked, notes])
        marks += [[name, *beat] for beat in beats]
    write_table(folder / 'records.csv', 'record,leads,seconds,paced,complete,notes', records)
    write_table(folder / 'beats.csv', 'record,sample,label,af,pq,qrs,qt', marks)


def write_signal(path, signal):
    np.rint(signal).astype('<i2').tofile(path)


def write_table(path, columns, rows):
    with path.open('w', newline='', encoding='utf8') as file:
        csv.writer(file, lineterminator='\n').writerows([columns.split(','), *rows])


databases, out = map(pathlib.Path, sys.argv[1:])
rest = list(read_rest(databases / 'ludb'))
write_rest(out / 'rest', rest)
write_long(out / 'twelve', (repeat_rest(*ecg) for ecg in rest))
write_long(out / 'arrhythmia', read_arrhythmia(databases / 'mitdb'))
write_long(out / 'intervals', read_intervals(databases / 'qtdb'), all_beats_marked=0)
