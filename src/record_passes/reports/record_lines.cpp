/*
 * Turns the findings of a pass into worded lines, each group by its own rule for when a finding is
 * worth saying. The helpers share ConclusionRecord, whose room runs out, so an earlier group can
 * crowd out a later one. Most of them test for room first, then compare with a limit or a switch
 * from the settings, add the line, and tighten that limit or use up a report. Findings that a
 * reported rhythm explains, such as a fast rate or early beats, are held back.
 */
#include "record_passes/reports/record_lines.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "base/number_text.h"
#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "record_passes/episodes/fibrillation_episodes.h"
#include "record_passes/pass_position.h"
#include "record_passes/reports/conclusion_record.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/trends/ectopy_counters.h"
#include "recording/monitoring_events.h"
#include "recording/st_limits.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

int UrgentIf(bool urgent) { return urgent ? kUrgentLine : kOrdinaryLine; }

// A step of 0 switches the adaptation off, and a limit at or beyond its bound stays. A limit of
// 120 with a step of 20 and a bound of 130 becomes 130. The minimum is taken in the type of the
// sum, before the result is stored back.
template <class Number>
void RaiseLimit(Stored<Number>& limit, Stored<Number> step, Stored<Number> bound) {
  if (step > 0 && limit < bound) limit = std::min<decltype(limit + step)>(limit + step, bound);
}

template <class Number>
void LowerLimit(Stored<Number>& limit, Stored<Number> step, Stored<Number> bound) {
  if (step > 0 && limit > bound) limit = std::max<decltype(limit - step)>(limit - step, bound);
}

bool HasBegun(const PassFindings& findings, int rhythm) { return findings.rhythm_onsets[rhythm].count > 0; }

bool NarrowTachycardiaHasBegun(const PassFindings& findings) {
  return HasBegun(findings, kFibrillationRhythm) || HasBegun(findings, kSupraventricularTachycardia);
}

// ---- Rhythms

/// Blocks looked like fibrillation, but their beats didn't bear it out.
void AddFibrillationDoubt(const PassFindings& findings) {
  if (ContinuationAfEpisodes <= 0 || HasBegun(findings, kFibrillationRhythm)) return;
  // No single beat carries the doubt, so the line points to the first beat of the block before the
  // last, or of block 1 when the pass ends there.
  AddConclusionLine("Исключить фибрилляцию предсердий", kOrdinaryLine,
                    DataBlockTable[std::max(PassEndBlock - 1, 1)].first);
  // The same counter as for established fibrillation: a doubt uses up one of the reports that
  // AddRhythmLines allows it.
  ++RhythmReportCounts[kFibrillationRhythm];
}

void AddRhythmLines(const PassFindings& findings) {
  // By rhythm code: the report that exceeds this number is the last one.
  constexpr Table<int, kAtrialRhythm, kAberrantTachycardia> kReportLimits{2, 1, 10, 10, 100, 1, 10, 100, 0, 100};
  constexpr CodeSet kUrgentRhythms =
      kWideRhythms | CodeSet{kFibrillationRhythm, kSupraventricularTachycardia, kAvRhythm};
  for (int rhythm = kAtrialRhythm; rhythm <= kAberrantTachycardia && ConclusionHasRoom(); ++rhythm) {
    if (rhythm == kPacedRhythm || !HasBegun(findings, rhythm) || F_rytm[rhythm] == 0) continue;
    AddConclusionLine(RhythmNames[rhythm], UrgentIf(kUrgentRhythms.Has(rhythm)), findings.rhythm_onsets[rhythm].beat);
    // Counted before the comparison: a limit of 2 allows three lines, and one of 0 still allows
    // one. The third or first line then switches the rhythm off for later passes.
    if (++RhythmReportCounts[rhythm] > kReportLimits[rhythm]) F_rytm[rhythm] = 0;
  }
}

// ---- Heart rates

bool HasLasted(const RateExcursion& excursion) { return excursion.samples > 3 * Dur1000; }

/// Fibrillation that gets a line as a rhythm gets none for its rate.
bool ReportsFibrillation(const PassFindings& findings) {
  return HasBegun(findings, kFibrillationRhythm) && F_rytm[kFibrillationRhythm] != 0;
}

void AddRateLine(const char* name, const RateExcursion& excursion, int importance = kOrdinaryLine) {
  AddConclusionLine(name + std::to_string(excursion.rate) + " уд/мин", importance, excursion.beat);
}

void AddFastRateLine(const PassFindings& findings) {
  if (!ConclusionHasRoom()) return;
  // Looked up in the findings and not in the lines, so a rhythm whose reports are used up still
  // explains the rate.
  const bool explained_by_rhythm = HasBegun(findings, kVentricularRhythm) || NarrowTachycardiaHasBegun(findings);
  if (HasLasted(findings.rates.fast) && !explained_by_rhythm) {
    RaiseLimit(P_max_css, Uv_css, G_max_css);
    AddRateLine("Тахикардия ", findings.rates.fast);
  } else if (HasLasted(findings.fibrillation_rates.fast) && !ReportsFibrillation(findings)) {
    RaiseLimit(P_max_css_merc, Uv_css_merc, G_max_css_merc);
    AddRateLine("Тахиформа фибрилляции (трепетания) ", findings.fibrillation_rates.fast);
  }
}

void AddSlowRateLine(const PassFindings& findings) {
  if (!ConclusionHasRoom()) return;
  if (HasLasted(findings.rates.slow)) {
    LowerLimit(P_min_css, Um_css, G_min_css);
    // Judged by the limit that has just been lowered. With a limit of 50, a step of 5 and a bound
    // of 40, the limit is now 45, and a rate of 34 is urgent while 38 isn't.
    AddRateLine("Брадикардия ", findings.rates.slow, UrgentIf(findings.rates.slow.rate < P_min_css - 10));
  } else if (HasLasted(findings.fibrillation_rates.slow) && !ReportsFibrillation(findings)) {
    LowerLimit(P_min_css_merc, Um_css_merc, G_min_css_merc);
    AddRateLine("Брадиформа фибрилляции (трепетания) ", findings.fibrillation_rates.slow);
  }
}

// ---- Conduction, ectopy and long intervals

void AddConductionLines(const PassFindings& findings) {
  for (int code = kLeftBundleBranchBlock; code <= kWorseConduction && ConclusionHasRoom(); ++code) {
    const MarkTally& changes = findings.conduction_changes[code];
    if (changes.count == 0 || Preh[code] == 0) continue;
    const int reports = ++ConductionReportCounts[code];
    AddConclusionLine(ArrhythmiaNames[code - 1], UrgentIf(reports == 1), changes.beat);
    // The fourth report is the last; just the first was urgent.
    if (reports > 3) Preh[code] = 0;
  }
}

/// A beat that may be ventricular counts as a good half of one.
void CountUncertainBeats() {
  if (UncertainVCount <= 0) return;
  // Changes the shared counter, so it may run once in a pass, after FillBlockSummary and before
  // AddEctopyLines. 5 uncertain beats add 3, and a single one adds 1, as 0.6 is rounded.
  EctopyCounters[kVentricularCounter] += RoundHalfEven(0.6 * UncertainVCount);
  EctopyLastBeats[kVentricularCounter] = UncertainVLastBeat;
}

/// Early beats that lead into an ectopic rhythm are part of that.
bool IsCoveredByRhythm(int counter, const PassFindings& findings) {
  constexpr CodeSet kVentricularKinds{kVentricularRunCounter, kVentricularPairCounter, kVentricularCounter,
                                      kInterpolatedCounter, kOnTWaveCounter};
  constexpr CodeSet kSupraventricularKinds{kSupraventricularRunCounter, kSupraventricularPairCounter,
                                           kSupraventricularCounter};
  if (kVentricularKinds.Has(counter)) return HasBegun(findings, kVentricularRhythm);
  // Kinds in neither set, such as pauses and missed stimuli, are not covered by any rhythm.
  return kSupraventricularKinds.Has(counter) && NarrowTachycardiaHasBegun(findings);
}

void AddEctopyLines(const PassFindings& findings) {
  constexpr CodeSet kUrgentKinds{kVentricularRunCounter, kVentricularPairCounter, kSupraventricularRunCounter,
                                 kSupraventricularPairCounter, kMissedStimulusCounter};
  constexpr int kFirstEctopyName = 4;
  const int seconds = 60 / kBlocksPerMinute * (PassEndBlock - PassStartBlock + 1);
  for (int counter = 0; counter <= kPauseCounter && ConclusionHasRoom(); ++counter) {
    const int kind = counter + 1;  // as the settings count them
    const int count = EctopyCounters[counter];
    // A kind reported at block 7 keeps silent in passes that end at block 7 or 8, and can speak
    // again from 9 on, however high its count is in between.
    const bool just_reported = RuleLastBlock[kind] + 1 >= PassEndBlock;
    if (count <= P_max[kind] || just_reported || IsCoveredByRhythm(counter, findings)) continue;

    std::string text(ArrhythmiaNames[kFirstEctopyName + counter]);
    if (counter == kVentricularCounter || counter == kSupraventricularCounter)
      text += "  " + std::to_string(count) + " за " + std::to_string(seconds) + " сек";
    AddConclusionLine(text, UrgentIf(kUrgentKinds.Has(counter)), EctopyLastBeats[counter]);
    RaiseLimit(P_max[kind], Uv_max[kind], G_max[kind]);
    RuleLastBlock[kind] = PassEndBlock;
  }
}

void AddIntervalLines(const PassFindings& findings) {
  for (int finding = kPauseFinding; finding <= kQtFinding && ConclusionHasRoom(); ++finding) {
    const LongestInterval& longest = findings.longest[finding];
    // The limit itself is still normal. Since it is raised after the line, the next pass needs a
    // longer interval, until the bound is reached.
    if (longest.seconds <= P_maxf[finding]) continue;
    const std::string text = std::string(FindingNames[finding - 1]) + FixedText(longest.seconds, 2) + "сек";
    AddConclusionLine(text, UrgentIf(finding == kPauseFinding), longest.beat);
    RaiseLimit(P_maxf[finding], Uv_maxf[finding], G_maxf[finding]);
  }
}

// ---- ST and T

std::string NameOfLead(int lead) { return std::string(LeadNames[LeadList[lead]]); }

/// Tells whether the lead got a line on that kind of shift.
bool AddStLine(int kind, int lead) {
  const int direction = kind == kElevation ? 1 : -1;
  const int shift = direction * StEpisodeRise[kind][lead];  // tenths of a millimetre
  const float limit = StAlarmLimits[kind][lead];
  // Rise and limit of a depression are both negative, and the direction turns them upwards. A rise
  // of -15 tenths against a limit of -1.0 mm is compared as 15 with 10, and gets a line.
  if (static_cast<float>(shift) <= static_cast<float>(10 * direction) * limit || !ConclusionHasRoom()) return false;

  const char* name = kind == kElevation ? "Подъём сегмента ST в отв." : "Снижение сегмента ST в отв.";
  AddConclusionLine(
      name + NameOfLead(lead) + " на " + FixedText(0.1 * shift, 1) + "мм  порог_смещ=" + FixedText(limit, 1),
      UrgentIf(shift > 10));
  // Holds the number of the block, not a count.
  StAlarmCounts[kind][lead] = PassEndBlock;
  return true;
}

void AddTLine(int lead, const TDrop& drop) {
  // Falls are negative and counted in tenths of the limit's unit. Against a limit of -2 a fall of
  // -25 lies below -20 and gets a line, while one of -20 doesn't.
  if (static_cast<float>(drop.fall) >= 10.0F * P_sm_to[lead] || !ConclusionHasRoom()) return;
  AddConclusionLine("Нарушение процессов реполяризации, углубление Т в отв." + NameOfLead(lead), kOrdinaryLine,
                    drop.beat);
  // Both limits move down together, so that the next line needs a deeper T wave.
  LowerLimit(P_to[lead], Uv_to[lead], G_to[lead]);
  LowerLimit(P_sm_to[lead], Uv_sm_to[lead], G_sm_to[lead]);
  TAlarmBlocks[lead] = PassEndBlock;
}

}  // namespace

void AddRecordLines(const PassFindings& findings) {
  AddFibrillationDoubt(findings);
  AddRhythmLines(findings);
  AddFastRateLine(findings);
  AddSlowRateLine(findings);
  AddConductionLines(findings);
  CountUncertainBeats();
  AddEctopyLines(findings);
  AddIntervalLines(findings);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // The result is ignored: an elevation doesn't explain a deeper T wave, so that is still looked
    // at.
    AddStLine(kElevation, lead);
    // A depressed ST segment takes the T wave down with it.
    if (!AddStLine(kDepression, lead)) AddTLine(lead, findings.t_drops[lead]);
  }
}

}  // namespace ecg
