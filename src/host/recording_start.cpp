#include "host/recording_start.h"

#include <exception>
#include <filesystem>
#include <system_error>

#include "base/diagnostic_log.h"
#include "base/errors.h"
#include "base/record_file.h"
#include "conclusions/rule_base.h"
#include "host/answers.h"
#include "recording/answer_state.h"
#include "recording/ini_file.h"
#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/rest_ecg.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "start/monitoring_start.h"
#include "start/start_pass.h"

namespace ecg {
namespace {

// ---- Directories and rules

/// Blanks and control characters around the path don't count, and the backslash that a host may end it with is a slash.
std::string DirectoryOf(std::string_view path) {
  const auto is_blank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
  while (!path.empty() && is_blank(path.front())) path.remove_prefix(1);
  while (!path.empty() && is_blank(path.back())) path.remove_suffix(1);
  std::string directory(path);
  if (directory.ends_with('\\')) directory.back() = '/';
  if (!directory.ends_with('/')) directory += '/';
  return directory;
}

void LoadRuleBase() {
  std::error_code unknown_directory;
  RuleDirectory = std::filesystem::current_path(unknown_directory).string() + "/us/";
  WriteLog("Path2:", RuleDirectory);
  LoadRules();
  WriteLog("Usloaded");
}

// ---- What the recorder has left, and the initial signal

bool ReadDescription() {
  try {
    LoadPacientInfo(WorkDirectory);
  } catch (const std::exception&) {
    WriteLog("PacientInfo NOT Loaded path:", WorkDirectory);
    return false;
  }
  WriteLog("PacientInfoLoaded");
  return true;
}

bool ReadHeader() {
  const bool loaded = LoadHolDta() == IoResult::kOk;
  WriteLog(loaded ? "HolDtaLoaded" : "HolDta NOT Loaded");
  return loaded;
}

void SaveInitialSignal(std::string_view data) {
  const IoResult result = ReplaceFile(WorkDirectory + "ms.dta", data);
  if (result != IoResult::kOk) throw Error(IoErrorText(result) + WorkDirectory + "ms.dta");
}

bool SaveRestEcgOf(std::string_view data) {
  CorrectLeadsCount();
  const int lead_count = PacientInfo.LeadsCount;
  const bool saved = SaveRestEcg(RestEcgFromSignal(data, lead_count), lead_count) == IoResult::kOk;
  WriteLog(saved ? "ECGAtRestSaved" : "ECGAtRest NOT Saved");
  return saved;
}

/// Notes in the description that there is an ECG at rest now. An older recorder leaves another kind of description:
/// a new file with nothing but this note would take its place and be no description at all.
void DescribeRestEcg() {
  const std::string path = WorkDirectory + "Pacient.dta";
  if (IsRegularFile(path)) IniFile(path).Write("Common", "ECGAtRestFlag", "1");
  LoadPacientInfo(WorkDirectory);
}

// ---- Analysis

/// Makes the ECG at rest the record under analysis. Result: whether there is anything to analyse.
bool PrepareRestEcg() {
  if (!OpenRecordFiles()) return false;
  HolHeader.BlockCount = 0;
  HolHeader.ProcessedFlag = 0;

  for (int lead = 1; lead <= kMaxLeads; ++lead) LeadList[lead] = lead;
  ExcludeBadLeads();
  // The leads that are left can't be most of the recorder's any more: they are measured by their own number. So is the
  // last of two, which has to be able to exceed its limits.
  if (LeadCount == 1 || LeadCount < LeadQuorumMajor) SetLeadLimits(LeadCount, PacientInfo.VHFlag);
  LoadRestEcg();
  return FileOpenError != kRestEcgMissing && AbortFlag == 0 && LeadCount > 0;
}

void AnalyzeRestEcg() {
  if (PrepareRestEcg()) {
    Nac_hol(0, 0, 0);
  } else {
    AbortFlag = 1;
  }
}

void StartMonitoring() {
  WindowNumber = 1;
  CopyStartTemplates();
  StartSession();
  ResetPortionResults();

  const bool normal_conduction = StartConductionCode == kNormalConduction;
  AverageQrsPoints =
      normal_conduction ? MonitoringResult.StartComplexLength : MonitoringResult.StartComplexLengthChanged;
}

}  // namespace

std::string InitializeRecording(const std::string& path, std::string_view data) {
  ResetRecordedData();
  OnlineMode = 2;
  PrepareAlarmRules();
  SetAlarmDefaults();
  WriteLog("initializePrikrovat ");
  LoadRuleBase();

  // For the system a name ends at a zero byte: the names of all working files would mean one and the same other file.
  if (path.find('\0') != std::string::npos) {
    WriteLog("Path NOT Accepted: it has a zero byte");
    return "";
  }
  WorkDirectory = DirectoryOf(path);
  if (!ReadDescription() || !ReadHeader()) return "";
  SaveInitialSignal(data);
  if (!SaveRestEcgOf(data)) return "";
  DescribeRestEcg();

  AnalyzeRestEcg();
  // The signal of the monitoring has 250 samples a second, whatever the description says of the recorder. Only the step
  // of the window is set for that. If the description doesn't name a 250-Hz recorder, the other constants stay those of
  // 200 Hz: each span of time is a fifth too short, and RecordHeartRate a fifth too low. The answered HeartRate is
  // right.
  PortionLength = 7500;
  if (AbortFlag == 0) {
    StartMonitoring();
  } else {
    WriteLog("Patol=", std::to_string(AbortFlag));
  }

  std::string answer = BuildStartAnswer();
  MonitoringReady = AbortFlag == 0;
  return answer;
}

}  // namespace ecg
