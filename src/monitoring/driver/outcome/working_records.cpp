#include <string>

#include "base/errors.h"
#include "base/record_file.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

// A recording that is processed as a whole leaves a record of each beat in "Param.tmp", for the passes over the stored
// beats, and on request a trace in "Fdeb2.tmp".

namespace ecg::driver {
namespace {

/// A record of "Fdeb2.tmp": the fields of QrsComplex of these names. Positions count from the start of the block in
/// which the lead's onset lies.
struct Fdeb2Record {
  Byte DroppedLeadCount;
  Byte SameAsPrevious;
  Byte WeakLeadCount;
  Byte EarlyPairFlag;
  ShortInt MatchStatus;
  Table<Packed<Integer>, 1, kMaxLeads> LeadOnsets;
  Table<Packed<Integer>, 1, kMaxLeads> LeadTEnds;
  /// From the first phase of the atrial stimulus to the second.
  Table<Packed<SmallInt>, 1, kMaxLeads> AtrialSpikeSwings;
  Table<Packed<Integer>, 1, kMaxLeads> ComplexPrecedingNoise;
  Table<ShortInt, 1, kMaxLeads> LeadCodes;
};
static_assert(sizeof(Fdeb2Record) == 185);

int ShiftIntoBlock(int onset) { return onset < 0 ? int{PortionLength} : 0; }

Fdeb2Record TraceOfCurrentComplex() {
  const QrsComplex& complex = CurrentComplex();
  Fdeb2Record trace{};
  trace.DroppedLeadCount = complex.DroppedLeadCount;
  trace.SameAsPrevious = complex.SameAsPrevious;
  trace.WeakLeadCount = complex.WeakLeadCount;
  trace.EarlyPairFlag = complex.EarlyPairFlag;
  trace.MatchStatus = complex.MatchStatus;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WavePointTable& points = complex.WavePoints[lead];
    const auto& spike = complex.PCandidateComponents[lead][kAtrialSpike];
    const int shift = ShiftIntoBlock(points[kOnsetPoint]);
    trace.LeadOnsets[lead] = points[kOnsetPoint] + shift;
    trace.LeadTEnds[lead] = points[kTEndPoint] + shift;
    trace.AtrialSpikeSwings[lead] = spike[1] - spike[2];
    trace.ComplexPrecedingNoise[lead] = complex.ComplexPrecedingNoise[lead];
    trace.LeadCodes[lead] = complex.LeadCodes[lead];
  }
  return trace;
}

/// Of a restored complex little more than the onset is known.
Fdeb2Record TraceOfRestoredComplex() {
  const int onset = PreviousComplex().Onset;
  Fdeb2Record trace{};
  trace.WeakLeadCount = LeadCount;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    trace.LeadOnsets[lead] = onset + ShiftIntoBlock(onset);
    trace.LeadTEnds[lead] = kNoPosition;
    trace.ComplexPrecedingNoise[lead] = CurrentComplex().ComplexPrecedingNoise[lead];
  }
  return trace;
}

template <class Record>
void AppendRecord(const char* name, const Record& record) {
  const std::string path = WorkDirectory + name;
  BinaryFile file;
  IoResult result = file.OpenForAppending(path);
  if (result == IoResult::kOk) result = file.Write(&record, sizeof record);
  if (result == IoResult::kOk) result = file.Close();
  if (result != IoResult::kOk) throw Error(IoErrorText(result) + path);
}

}  // namespace

Stage WriteWorkingRecords() {
  if (IsMonitoring()) return Stage::kUpdateAnswerValues;

  if (PassesTakeParts()) {
    AppendRecord("Fdeb2.tmp", ComplexInserted != 0 ? TraceOfRestoredComplex() : TraceOfCurrentComplex());
  }
  ParamRecord.CurrentForm = CurrentForm;
  AppendRecord<ComplexRecord>("Param.tmp", ParamRecord);
  return Stage::kUpdateAnswerValues;
}

}  // namespace ecg::driver
