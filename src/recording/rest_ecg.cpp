#include "recording/rest_ecg.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "base/message_sinks.h"
#include "base/rounding.h"
#include "recording/processing_options.h"
#include "recording/raw_signal.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr std::string_view kRestEcgFile = "Tven.dta";

using RestEcgLead = RestEcgBlock::Element;

// ---- "Tven.dta"

/// A lead as the file keeps it: the differences between neighbouring samples in groups of 8. A group is a byte of signs
/// (its lowest bit belongs to the first difference, set = negative) and the magnitudes; the last group is cut off.
using RestEcgRecord = Table<Byte, 0, 2812>;
constexpr int kGroupSamples = 8;

constexpr int SignsPlace(int sample) { return (sample - 1) / kGroupSamples * (kGroupSamples + 1); }
constexpr int MagnitudePlace(int sample) { return SignsPlace(sample) + 1 + (sample - 1) % kGroupSamples; }
constexpr int SignBit(int sample) { return 1 << (sample - 1) % kGroupSamples; }
static_assert(MagnitudePlace(kRestEcgLength) == RestEcgRecord::kLast);

/// A difference that doesn't fit a byte is spread over the samples that follow.
RestEcgRecord EncodeLead(const RestEcgLead& samples) {
  RestEcgRecord record{};
  int value = 0;
  for (int i = 1; i <= kRestEcgLength; ++i) {
    const int difference = std::clamp(samples[i] - value, -255, 255);
    if (difference < 0) record[SignsPlace(i)] += SignBit(i);
    record[MagnitudePlace(i)] = std::abs(difference);
    value += difference;
  }
  return record;
}

void DecodeLead(const RestEcgRecord& record, LeadSignal& samples) {
  int value = 0;
  for (int i = 1; i <= kRestEcgLength; ++i) {
    const bool negative = (record[SignsPlace(i)] & SignBit(i)) != 0;
    value += negative ? -record[MagnitudePlace(i)] : +record[MagnitudePlace(i)];
    samples[i] = value;
  }
}

/// The lead that a record of the file holds, by its place in a recording of `lead_count` leads.
int LeadOfRecord(int record, int lead_count) {
  const bool chest_lead = lead_count >= 6 && record > 2;
  return chest_lead ? record + 4 : record;
}

// ---- "Peism_pok.dta"

struct RestStimulusRecord {
  Table<Packed<SmallInt>, 1, 3, 1, kStimulusLeads> Values;  // [phase][lead]
  Table<Packed<SmallInt>, 1, kStimulusLeads> LeadValues;
  Packed<Integer> Position;
};
static_assert(sizeof(RestStimulusRecord) == 28);

/// Reads what the recorder measured of the pacing stimuli. With more leads than it measures, the others are searched
/// for stimuli in the signal.
IoResult LoadRestStimuli() {
  RecordFile<RestStimulusRecord> file;
  const IoResult opened = file.Open(WorkDirectory + "Peism_pok.dta");
  PacingIoCode = static_cast<int>(opened);
  if (opened != IoResult::kOk) return opened;

  const int count = static_cast<int>(std::min<std::int64_t>(file.Count(), kMaxRestStimuli));
  for (int stimulus = 1; stimulus <= count; ++stimulus) {
    RestStimulusRecord record;
    if (const IoResult result = file.Read(record); result != IoResult::kOk) return result;
    for (int measured = 1; measured <= kStimulusLeads; ++measured) {
      const int row = RowOfLead(measured);
      if (row == 0) continue;
      for (int phase = 1; phase <= 3; ++phase) {
        RestStimulusValues[stimulus][row][phase] = record.Values[phase][measured];
      }
      RestStimulusLeadValues[stimulus][row] = record.LeadValues[measured];
    }
    RestStimulusPositions[stimulus] = record.Position;
  }
  return IoResult::kOk;
}

// ---- The record under analysis

IoResult LoadStoredLeads() {
  RecordFile<RestEcgRecord> file;
  IoResult result = file.Open(WorkDirectory + std::string(kRestEcgFile));
  PacingIoCode = static_cast<int>(result);
  for (int i = 1; i <= StoredLeadCount && result == IoResult::kOk; ++i) {
    RestEcgRecord record;
    result = file.Read(record);
    const int lead = LeadListCopy[LeadOfRecord(i, RecordedLeadCount)];
    if (result == IoResult::kOk) DecodeLead(record, RecordSignal[lead]);
  }
  return result;
}

/// The limb leads are differences between three electrodes, so two of them give the other four. An unusable lead
/// counts as 0.
void DeriveLimbLeads() {
  for (int sample = 1; sample <= kRestEcgLength; ++sample) {
    const int i = BadLeadFlags[1] == 1 ? 0 : RecordSignal[1][sample];
    const int ii = BadLeadFlags[2] == 1 ? 0 : RecordSignal[2][sample];
    const int iii = ii - i;
    RecordSignal[1][sample] = i;
    RecordSignal[2][sample] = ii;
    RecordSignal[3][sample] = iii;
    RecordSignal[4][sample] = -i - RoundHalfEven(0.5 * iii);
    RecordSignal[5][sample] = i - RoundHalfEven(0.5 * ii);
    RecordSignal[6][sample] = ii - RoundHalfEven(0.5 * i);
  }
}

void StopWith(std::string_view message, int exit_code) {
  ShowMessageStub(message);
  ExitCode = exit_code;
  AbortFlag = 1;
}

}  // namespace

void ClearRestEcgTable() { StimulusLists = StimulusListTable(); }

RestEcgBlock RestEcgFromSignal(std::string_view data, int lead_count) {
  RestEcgBlock block{};
  const std::size_t samples = RawSampleCount(data);
  for (int lead = 1; lead <= lead_count; ++lead) {
    int value = 0;
    for (int frame = 1; frame <= kRestEcgLength; ++frame) {
      const std::size_t i = (frame - 1) * lead_count + lead - 1;
      if (i < samples) value = ReadRawSample(data, i);
      block[lead][frame] = value;
    }
  }
  return block;
}

IoResult SaveRestEcg(const RestEcgBlock& block, int lead_count) {
  std::string bytes;
  for (int i = 1; i <= StoredLeadsOf(lead_count); ++i) {
    const RestEcgRecord record = EncodeLead(block[LeadOfRecord(i, lead_count)]);
    bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
  }
  return ReplaceFile(WorkDirectory + std::string(kRestEcgFile), bytes);
}

void LoadRestEcg() {
  if (FileOpenError == kRestEcgMissing) return;
  if (PacemakerFlag == 1 && PacingFileOpen == 1 && LoadRestStimuli() != IoResult::kOk) {
    StopWith(" Отсутствует файл Peism_pok ", kPacingMeasurementsMissing);
    return;
  }
  if (LoadStoredLeads() != IoResult::kOk) {
    StopWith(" Ошибка чтения ЭКГ покоя ", kRestEcgUnreadable);
    return;
  }
  if (RecordedLeadCount >= 6) DeriveLimbLeads();
}

}  // namespace ecg
