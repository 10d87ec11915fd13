// The target of libFuzzer; scripts/fuzz runs it. An input is a short description, for random bytes would never pass for
// an ECG. FUZZ_KIND says of what:
//
//   patient    a recording with what a heart and its electrodes can do. Here every error is a fault.
//   rest       the initial block of such a patient, and nothing more. Here too.
//   brief      such a patient for 10 to 35 seconds, undisturbed until the start. Here too.
//   hostile    one with any signal, any lengths of initial block and portions, and damaged files
//   hours      an hour of any signal in orderly portions
//   calls      the entry points in any order, with any paths, arrays and settings, and the log
//   files      working files, which are only read
//   rules      rule files, applied to what was measured in a real ECG
//   settings   the settings of a portion

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/record_file.h"
#include "base/text_1251.h"
#include "bedside.h"
#include "conclusions/conclusion_pass.h"
#include "conclusions/rule_base.h"
#include "described_files.h"
#include "described_signal.h"
#include "host/portion_intake.h"
#include "host_calls.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/current_beat.h"
#include "record_passes/record_passes.h"
#include "recording/ecg_result.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/rest_ecg.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"
#include "support/rule_base_builder.h"
#include "support/working_directory.h"
#include "watch.h"

namespace ecg::fuzz {
namespace {

// ---- Recordings

/// `modes` has a bit for each of the ways in which the passes can work.
void RunPasses(int modes, const std::string& complexes) {
  TextLogOn = modes & 1;
  AlarmMode = modes >> 1 & 1;
  AdaptThresholds = modes >> 2 & 1;
  ConclusionFileFlag = modes >> 3 & 1;
  if ((modes >> 4 & 1) != 0 && ReplaceFile(Home().work + "Param.tmp", complexes) != IoResult::kOk) std::abort();
  PassEndBlock = WindowNumber;
  HolHeader.BlockCount = WindowNumber;
  Watched("passes", RunRecordPasses);
  ++totals.passes;
}

struct Liberties {
  bool any_signal = false;
  bool any_calls_and_files = false;
  bool brief = false;
  int seconds = 0;  ///< 0 = as the input says
};

void PlayRecording(Input& input, Liberties liberties) {
  const bool hostile = liberties.any_calls_and_files;
  const int lead_count = DescribeLeadCount(input);
  int seconds = liberties.brief ? input.OneOf({10, 10, 15, 15, 20, 35}) : input.OneOf({15, 25, 40, 40, 70, 140, 300});
  if (liberties.seconds > 0) seconds = liberties.seconds;
  // Every portion costs an answer.
  const int portion_frames =
      liberties.brief ? input.OneOf({500, 500, 333}) : input.OneOf({250, 250, 250, 100, 125, 500, 25, 333});
  const int st_level = input.Below(20);
  const int pass_modes = input.Below(64) - 32;  // below 0 = no passes

  Input of_files(input.Bytes(hostile ? 48 : 7));
  const bool odd_files = hostile && input.OneIn(2);
  PutFiles(Home().work, (odd_files ? DescribeOddWorkingFiles : DescribeWorkingFiles)(of_files, lead_count));
  Input of_rules(input.Bytes(hostile ? 96 : 0));
  PutFiles(Home().rules, hostile ? DescribeRuleFiles(of_rules) : Files());
  Input of_lengths(input.Bytes(hostile ? 24 : 0));

  const int frames = kInitialFrames + seconds * kSecond;
  DescribedSignal signal(input, lead_count, frames, !liberties.any_signal, liberties.brief ? kInitialFrames : 0);
  const auto next = [&](int usual_frames) {
    if (!of_lengths.OneIn(8)) return signal.Next(usual_frames);
    std::string bytes = signal.Next(1 + of_lengths.Below(0x10000) % (1 << of_lengths.Below(15)));
    bytes.resize(bytes.size() - of_lengths.Below(2 * lead_count));
    return bytes;
  };
  if (!Start(next(kInitialFrames))) return;

  // The monitoring keeps no file of complexes for the passes; this comes close to one.
  std::string complexes;
  const auto analyze = [&] {
    RRst();
    const ComplexRecord& record = ParamRecord;
    while (pass_modes >= 0 && std::ssize(complexes) < BeatCount * std::int64_t{sizeof record}) {
      complexes.append(reinterpret_cast<const char*>(&record), sizeof record);
    }
  };
  std::string answer;
  for (int frame = kInitialFrames; frame < frames; frame += portion_frames) {
    answer = Deliver(next(portion_frames), st_level, analyze);
  }
  CheckAnswer(answer);
  totals.seconds += seconds;
  totals.beats += BeatCount;
  if (pass_modes >= 0) RunPasses(pass_modes, complexes);
}

void StartAtRest(Input& input) {
  const int lead_count = DescribeLeadCount(input);
  PutFiles(Home().work, DescribeWorkingFiles(input, lead_count));
  Start(DescribedSignal(input, lead_count, kInitialFrames, /*of_a_patient=*/true).Next(kInitialFrames));
}

// ---- Inputs that need no analysis of a signal

void ReadWorkingFiles(Input& input) {
  const int lead_count = input.Between(1, kMaxLeads);
  Files files = DescribeOddWorkingFiles(input, lead_count);
  if (input.OneIn(16)) files["Tven.dta"] = RandomBytes(input.Below(0x8000));
  PutFiles(Home().work, files);
  Watched("files", [] {
    ResetRecordedData();
    WorkDirectory = Home().work;
    LoadPacientInfo(Home().work);
    if (LoadHolDta() != IoResult::kOk || !OpenRecordFiles()) return;
    for (int lead = 1; lead <= kMaxLeads; ++lead) LeadList[lead] = lead;
    ExcludeBadLeads();
    LoadRestEcg();
  });
}

std::vector<EcgResultRecord> MeasureRestEcgs() {
  std::vector<EcgResultRecord> results;
  for (const RealRecording& recording : Recordings()) {
    if (recording.lead_count != kMaxLeads) continue;
    Input usual("");
    PutFiles(Home().work, DescribeWorkingFiles(usual, kMaxLeads));
    if (Start(recording.signal)) results.push_back(EcgResult);
  }
  totals.input_had_signal = false;
  return results;
}

void ApplyRuleFiles(Input& input) {
  static const std::vector<EcgResultRecord> results = MeasureRestEcgs();
  const EcgResultRecord& result = results[input.Below(static_cast<int>(results.size()))];
  PutFiles(Home().rules, DescribeRuleFiles(input));
  Watched("rules", [&] {
    ResetRecordedData();
    RuleDirectory = Home().rules;
    LoadRules();
    EcgResult = result;
    test_rules::SetRecordLeads();
    ApplyConclusionRules();
  });
}

void ReadSettings(Input& input) {
  const bool with_name = input.OneIn(2);
  const std::string bytes(input.Rest());
  const std::string settings = with_name ? "{\"stLevel\":" + bytes + '}' : bytes;
  Watched("settings", [&] { ReadStLevel(BytesToString(settings, /*has_length=*/false, /*utf8=*/true)); });
}

// ---- The process

void Run(std::string_view kind, Input& input) {
  if (kind == "patient") return PlayRecording(input, {});
  if (kind == "rest") return StartAtRest(input);
  if (kind == "brief") return PlayRecording(input, {.brief = true});
  if (kind == "hostile") return PlayRecording(input, {.any_signal = true, .any_calls_and_files = true});
  if (kind == "hours") return PlayRecording(input, {.any_signal = true, .seconds = 3600});
  if (kind == "calls") return MakeHostCalls(input);
  if (kind == "files") return ReadWorkingFiles(input);
  if (kind == "rules") return ApplyRuleFiles(input);
  if (kind == "settings") return ReadSettings(input);
  std::fprintf(stderr, "FUZZ_KIND is none of those in " __FILE__ "\n");
  std::exit(2);
}

void PrintTotals() {
  PrintErrorCounts();
  std::fprintf(stderr,
               "Total: %lld inputs, %lld with a signal, %lld starts, %lld s, %lld beats, %lld passes; "
               "slowest portion %.3f s\n",
               totals.inputs, totals.with_signal, totals.starts, totals.seconds, totals.beats, totals.passes,
               totals.slowest_portion);
}

/// The library finds its rules below the current directory, so the process moves into a temporary one.
std::string_view Prepare() {
  StartWatching(std::filesystem::current_path());
  std::filesystem::create_directory(Home().work);
  std::filesystem::create_directory(Home().rules);
  std::filesystem::current_path(Home().home);
  AllowDirectories({Home().work, Home().rules});
  std::atexit(PrintTotals);
  const char* kind = std::getenv("FUZZ_KIND");
  return kind != nullptr ? kind : "";
}

}  // namespace
}  // namespace ecg::fuzz

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace ecg::fuzz;
  static const std::string_view kind = Prepare();
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  WatchInput(bytes);
  Input input(bytes);
  totals.input_had_signal = false;
  ++totals.inputs;
  Run(kind, input);
  totals.with_signal += totals.input_had_signal;
  return 0;
}
