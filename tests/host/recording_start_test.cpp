/*
 * Checks what InitializeRecording makes of a recording directory and a rest ECG. A test changes
 * files in its own directory, starts, and then looks at the answer, the log, the files and the
 * global monitoring state. Three outcomes are told apart: an empty answer when the start gives up
 * early, an answer with exit code 1 when the ECG can't be used, and one with exit code 0, after
 * which MonitoringReady is 1.
 */
#include "host/recording_start.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <functional>
#include <regex>
#include <string>

#include "base/errors.h"
#include "monitoring/complex_window.h"
#include "recording/lead_list.h"
#include "recording/monitoring_events.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "support/synthetic_ecg.h"
#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

const std::string kNotUsable = R"({ "mainParameters" : { "exitcode" : "1" } })";

// The signal is built once and lives until the program ends, so the views that Start takes of it
// stay valid. A beat every 0.8 seconds gives the 75 beats per minute expected in the answer.
const std::string& RestSignal() {
  static const std::string signal = EcgSignal({.beats = RegularBeats(10, 0.8), .noise = 5});
  return signal;
}

class RecordingStart : public testing::Test {
 protected:
  std::string Start(std::string_view signal = RestSignal()) { return InitializeRecording(directory_.Path(), signal); }

  /// The messages of the log, oldest first, each with a bar behind it.
  std::string Log() const {
    // The file has its newest line on top, so putting each message in front of the others restores
    // the order of time.
    std::string messages;
    const std::string lines = log_.Text();
    const std::regex line(R"(ver20230410 (.*))");
    for (std::sregex_iterator i(lines.begin(), lines.end(), line), end; i != end; ++i) {
      messages.insert(0, (*i)[1].str() + "|");
    }
    return messages;
  }

  // The log needs the directory, so the directory has to be declared first; it is then also
  // destroyed last.
  const WorkingDirectory directory_;
  const TestLog log_{directory_};
};

TEST_F(RecordingStart, PreparesTheMonitoring) {
  // The second pass runs on the globals and files that the first one left and has to reach the
  // same state.
  for (int recording = 1; recording <= 2; ++recording) {
    if (recording == 2) directory_.Remove("Tmhn.dta");  // no recorder needs to leave the old trends
    const std::string answer = Start();
    EXPECT_TRUE(answer.starts_with(R"({ "mainParameters" : { "exitcode" : "0", "heartRate" : "75")")) << answer;
    EXPECT_TRUE(std::regex_search(answer, std::regex(R"("AverageQRSlength" : "1\d\d")"))) << answer;
    EXPECT_EQ(MonitoringReady, 1);
    EXPECT_EQ(OnlineMode, 2);
    EXPECT_EQ(RuleLimit[25], 6);
    EXPECT_EQ(Um_css, 2);
    EXPECT_EQ(WindowNumber, 1);
    EXPECT_EQ(WindowWriteIndex, 0);
  }
  EXPECT_EQ(directory_.Read("ms.dta"), RestSignal());
  EXPECT_NE(directory_.Read("Pacient.dta").find("ECGAtRestFlag=1"), std::string::npos);
}

TEST_F(RecordingStart, FindsTheDirectoryAsHostsWriteIt) {
  const struct {
    const char* path;
    const char* directory;
  } cases[] = {
      {"/nowhere\\", "/nowhere/"},
      {"\t /nowhere\n", "/nowhere/"},
      {"/nowhere \\", "/nowhere /"},  // the blank belongs to the name
  };
  // White space around the path goes first, then a closing backslash becomes a slash, or a slash
  // is added. The blank before the backslash isn't at the end of the path, so it stays. The
  // directory doesn't exist, but WorkDirectory is set all the same.
  for (const auto& c : cases) {
    EXPECT_EQ(InitializeRecording(c.path, RestSignal()), "");
    EXPECT_EQ(WorkDirectory, c.directory);
  }
}

TEST_F(RecordingStart, RefusesAPathWithAZeroByte) {
  const std::string description = directory_.Read("Pacient.dta") + std::string(2000, '\n');  // also passes for a header
  directory_.Write("other", description);
  // System calls read a path up to its zero byte, so whatever name the start appends, it would
  // open the file "other" and could write over it.
  EXPECT_EQ(InitializeRecording(directory_.Path() + "other" + '\0' + '\\', RestSignal()), "");
  EXPECT_EQ(directory_.Read("other"), description);
  EXPECT_TRUE(Log().ends_with("zero byte|")) << Log();
}

TEST_F(RecordingStart, FollowsNoLinkInThePlaceOfATemporaryFile) {
  directory_.Write("other", "precious");
  for (const char* name : {"ms.dta.new", "Tven.dta.new", "Pacient.dta.new"}) {
    // The target is relative to the directory of the link, so each link leads to the file written
    // above.
    std::filesystem::create_symlink("other", directory_.Path() + name);
  }
  EXPECT_NE(Start(), "");
  EXPECT_EQ(directory_.Read("other"), "precious");
  EXPECT_EQ(directory_.Read("ms.dta"), RestSignal());
}

TEST_F(RecordingStart, TakesANamedPipeForAMissingFile) {
  // Opening a pipe for reading waits for a writer, so a start that did so would hang here instead
  // of answering as if the file were missing.
  const auto start_without = [](const std::string& name, bool leave_pipe) {
    const WorkingDirectory directory;
    // dan.dta stands in for a missing Pacient.dta, so that file has to go as well.
    if (name == "dan.dta") directory.Remove("Pacient.dta");
    // The pipe in the place of the log file needs this directory, and it has to be there before
    // TestLog is set up.
    std::filesystem::create_directory(directory.Path() + "log");
    directory.Remove(name);
    if (leave_pipe && mkfifo((directory.Path() + name).c_str(), 0600) != 0) ADD_FAILURE() << "no pipe";
    const TestLog log(directory);
    return InitializeRecording(directory.Path(), RestSignal());
  };
  for (const char* name :
       {"Pacient.dta", "dan.dta", "hol.dta", "uid.dta", "xotv.dta", "Tven.dta", "ms.dta.new", "log/monitoring.log"}) {
    EXPECT_EQ(start_without(name, true), start_without(name, false)) << name;
  }
}

TEST_F(RecordingStart, TakesTheLeadsFromTheDescriptionNotFromTheHeader) {
  WriteRecorderFiles(directory_.Path(), 3);
  // With random bytes in the header, the three leads can only come from the description.
  std::string header = RandomBytes(1610);
  directory_.Write("hol.dta", header);

  const std::string answer = Start(EcgSignal({.beats = RegularBeats(10, 0.8), .leads = {1, 2, 3}}));

  EXPECT_TRUE(answer.starts_with(R"({ "mainParameters" : { "exitcode" : "0")")) << answer;
  EXPECT_EQ(LeadCount, 3);
  for (int lead = 1; lead <= 3; ++lead) EXPECT_EQ(LeadList[lead], lead);
  EXPECT_EQ(directory_.Read("Tven.dta").size(), 3U * 2813);
  header[4] = header[5] = '\0';  // no block is recorded yet
  header[1609] = '\1';           // the recording has been processed
  EXPECT_EQ(directory_.Read("hol.dta"), header);
}

TEST_F(RecordingStart, TellsTheLogHowFarItCame) {
  const std::string begin =
      "initializePrikrovat |Path2:" + std::filesystem::current_path().string() + "/us/|us0.dta NOT loaded|Usloaded|";
  Start();
  EXPECT_EQ(Log(), begin + "PacientInfoLoaded|HolDtaLoaded|ECGAtRestSaved|");
}

TEST_F(RecordingStart, GivesNoAnswerWithoutDescriptionHeaderOrRestEcg) {
  struct Case {
    std::function<void()> damage;
    std::string last_message;
  };
  const Case cases[] = {
      {[this] { std::filesystem::create_directory(directory_.Path() + "Tven.dta.new"); }, "ECGAtRest NOT Saved|"},
      {[this] { directory_.Remove("hol.dta"); }, "HolDta NOT Loaded|"},
      {[this] { directory_.Remove("Pacient.dta"); }, "PacientInfo NOT Loaded path:" + directory_.Path() + "|"},
  };
  // The damage adds up, so the cases run against the order of the start: each breaks a step that
  // comes before the one broken last, and its message is then the final one.
  for (const Case& c : cases) {
    c.damage();
    EXPECT_EQ(Start(), "") << c.last_message;
    EXPECT_TRUE(Log().ends_with(c.last_message)) << Log();
    EXPECT_EQ(MonitoringReady, 0);
  }
}

TEST_F(RecordingStart, NeverAnalysesAnEcgThatIsNotThere) {
  struct Case {
    const char* what;
    std::function<void()> damage;
  };
  const Case cases[] = {
      {"no date of the recording, so no constants", [this] { directory_.Remove("uid.dta"); }},
      {"no measurements of the pacing stimuli",
       [this] {
         directory_.Describe("APMFlag=1");
         directory_.Write("Peism.dta", "");
       }},
      {"every lead is unusable", [this] { directory_.Write("xotv.dta", std::string(12, '\1')); }},
  };
  for (const Case& c : cases) {
    // Each case begins with whole files, so its one damage alone has to lead to the refusal. The
    // start gets far enough here to answer with exit code 1 instead of nothing.
    WriteRecorderFiles(directory_.Path(), 12);
    c.damage();
    EXPECT_EQ(Start(), kNotUsable) << c.what;
    EXPECT_TRUE(Log().ends_with("Patol=1|")) << c.what;
    EXPECT_EQ(MonitoringReady, 0) << c.what;
  }
}

TEST_F(RecordingStart, MonitoringCountsIn250HzWhateverTheRecorder) {
  directory_.Describe("RegistratorType=0");
  directory_.Write("Tmh.dta", "");
  Start();
  EXPECT_EQ(Dur1000, 200);
  // At 250 Hz, 7500 frames are 30 seconds. The onset below lies one such portion before the start
  // of the signal.
  EXPECT_EQ(PortionLength, 7500);
  EXPECT_EQ(ComplexWindow[2].Onset, -PortionLength) << "there is no complex yet";
}

TEST_F(RecordingStart, AnOlderDescriptionStaysTheOnlyOne) {
  std::string older(142, '\0');
  older[23] = 56;
  directory_.Remove("Pacient.dta");
  directory_.Write("dan.dta", older);
  // A Pacient.dta written by the first start would be taken by the second in place of dan.dta.
  for (int recording = 1; recording <= 2; ++recording) {
    EXPECT_NE(Start(), "");
    EXPECT_FALSE(directory_.Has("Pacient.dta"));
  }
  EXPECT_NE(Log().find("|" + directory_.Path() + "Pacient.dta NOT FOUND|"), std::string::npos);
}

// Whatever the files and the host bring, a start ends with an answer, without one, or with an error for the host.
TEST_F(RecordingStart, SurvivesDamagedFilesAndSignals) {
  // MonitoringReady has to be 1 exactly when the answer has exit code 0, and 0 after an Error. An
  // exception of another type isn't caught and fails the test.
  const auto start = [this](std::string_view signal) {
    try {
      const std::string answer = Start(signal);
      EXPECT_EQ(MonitoringReady == 1, answer.find(R"("exitcode" : "0")") != std::string::npos);
    } catch (const Error&) {
      EXPECT_EQ(MonitoringReady, 0);
    }
  };

  // Each file is tried missing, cut to half, and filled with random bytes. Describe is repeated
  // because WriteRecorderFiles writes the files anew after each round.
  for (const char* file : {"Pacient.dta", "hol.dta", "uid.dta", "Tmhn.dta", "xotv.dta", "dve.dta", "Fragments.dta",
                           "Peism.dta", "Peism_pok.dta"}) {
    directory_.Describe("APMFlag=1");
    const std::string whole = directory_.Read(file);
    directory_.Remove(file);
    start(RestSignal());
    directory_.Write(file, whole.substr(0, whole.size() / 2));
    start(RestSignal());
    for (unsigned seed = 1; seed <= 5; ++seed) {
      directory_.Write(file, RandomBytes(3000, seed));
      start(RestSignal());
    }
    WriteRecorderFiles(directory_.Path(), 12);
  }
  for (const char* line : {"LeadsCount=0", "LeadsCount=255", "LeadsCount=99999999999", "LeadsCount=1", "LeadsCount=7",
                           "VHFlag=255", "RegistratorType=-2147483648", "kd1=21"}) {
    directory_.Describe(line);
    start(RestSignal());
    WriteRecorderFiles(directory_.Path(), 12);
  }
  // The files are whole again, so these runs try the signal alone: none, half a sample, an odd
  // number of bytes, one value throughout, and 300 seconds. 60,000 bytes are 2500 frames of 12
  // leads, or 10 seconds.
  start("");
  start("x");
  start(RandomBytes(60'001));
  start(std::string(60'000, '\x7F'));
  start(EcgSignal({.seconds = 300, .beats = RegularBeats(300, 0.8)}));
}

}  // namespace
}  // namespace ecg
