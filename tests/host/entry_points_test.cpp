/*
 * Plays the host: it calls the library's JNI functions through a JavaMachine and looks at the
 * answers, the log and the Java exception. The state of a recording outlives a call, so the order
 * of Initialize, AddPortion and Finalize matters, and a failed Initialize affects later portions.
 */
#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "base/base64.h"
#include "base/diagnostic_log.h"
#include "host/answers.h"
#include "support/java_machine.h"
#include "support/synthetic_ecg.h"
#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

/// A host and the working directory of a recording.
class EntryPoints : public testing::Test {
 protected:
  EntryPoints() { ActiveLog.reset(); }  // Initialize makes its own

  /// The answers; "null" when the host gets null.
  std::string Initialize(jbyteArray path, jbyteArray data) {
    return Answer(Java_com_qel_processor_monitoring_TMONITORING_Initialize(&java_, nullptr, path, data));
  }
  std::string AddPortion(jbyteArray portion, jbyteArray settings) {
    return Answer(Java_com_qel_processor_monitoring_TMONITORING_AddPortion(&java_, nullptr, portion, settings));
  }
  // Calls whose result goes through here are also checked for a Java exception, which fails the
  // test.
  std::string Answer(jbyteArray array) {
    EXPECT_EQ(java_.exception, "");
    return array == nullptr ? "null" : Bytes(array).bytes;
  }
  bool LogHas(const std::string& text) const { return log_.Text().find(text) != std::string::npos; }

  JavaMachine java_;
  // The members below are initialized from java_ and directory_, so these two have to be declared
  // first.
  const WorkingDirectory directory_;
  const TestLog log_{directory_};
  jbyteArray path_ = java_.Array(directory_.Path());
  jbyteArray signal_ = java_.Array(EcgSignal({.beats = RegularBeats(10, 0.8)}));
  /// A whole number of beats, so that portion after portion makes a steady rhythm.
  jbyteArray portion_ = java_.Array(EcgSignal({.seconds = 9.6, .beats = RegularBeats(10, 0.8), .noise = 5}));
  jbyteArray settings_ = java_.Array(R"({"stLevel": 1})");
};

const std::string kStarted = R"({ "mainParameters" : { "exitcode" : "0", )";
const std::string kTaken = R"({ "mainParameters" : { "heartRate" : "75", )";

TEST_F(EntryPoints, DriveARecording) {
  // The second pass shows that Initialize can start over after a Finalize.
  for (int recording = 1; recording <= 2; ++recording) {
    EXPECT_TRUE(Initialize(path_, signal_).starts_with(kStarted));
    for (int second = 10; second <= 180; second += 10) {  // far more than the signal window holds
      EXPECT_TRUE(AddPortion(portion_, settings_).starts_with(kTaken)) << second;
    }
    Java_com_qel_processor_monitoring_TMONITORING_Finalize(&java_, nullptr);
    // Finalize does not close the recording to AddPortion: a portion is still taken afterwards.
    EXPECT_TRUE(AddPortion(portion_, settings_).starts_with(kTaken));
  }
  EXPECT_TRUE(LogHas(" StartLogging\n"));
  EXPECT_TRUE(LogHas(" localPath:" + directory_.Path() + "\\\n"));
  EXPECT_TRUE(LogHas(" DataSize:60000\n"));
  EXPECT_TRUE(LogHas(" Result: " + kStarted));
  EXPECT_TRUE(LogHas(" portionindex: "));
}

TEST_F(EntryPoints, AnswerWhateverAHostSends) {
  const jbyteArray empty = java_.Array("");
  Initialize(path_, signal_);
  // A null portion or empty settings are refused, while settings that are not JSON are just logged
  // and the portion is taken.
  EXPECT_EQ(AddPortion(nullptr, settings_), BuildErrorAnswer("Range check error"));
  EXPECT_EQ(AddPortion(portion_, empty), BuildErrorAnswer("Range check error"));
  EXPECT_TRUE(AddPortion(portion_, java_.Array("no JSON")).starts_with(kTaken));
  EXPECT_TRUE(LogHas(" Exception On:j s := GetJSON(Str_ms.DataString, True);"));

  // A failed start still ends the recording that was running, so the portion below is refused
  // instead of being added to it.
  EXPECT_EQ(Initialize(nullptr, signal_), "null");
  EXPECT_EQ(Initialize(path_, empty), "null");
  EXPECT_TRUE(LogHas(" Exception on Initialize: Range check error\n"));
  EXPECT_EQ(AddPortion(portion_, settings_), BuildErrorAnswer("the recording is not started"))
      << "the earlier recording is over";
}

TEST_F(EntryPoints, LeaveNoJavaExceptionBehind) {
  // The arrays passed in were made with the fixture, so it is the library's answers that get no
  // array. Even an error message then comes out as null.
  java_.free_arrays = 0;
  EXPECT_EQ(Initialize(path_, signal_), "null");
  EXPECT_TRUE(LogHas(" Exception on Initialize: "));
  EXPECT_EQ(AddPortion(portion_, settings_), "null");

  // One array lets a single answer through. It shows that an Initialize whose answer could not be
  // delivered leaves no recording started.
  java_.free_arrays = 1;
  EXPECT_EQ(AddPortion(portion_, settings_), BuildErrorAnswer("the recording is not started"))
      << "the host never heard that it was";
}

TEST_F(EntryPoints, TellAboutTheLibrary) {
  // 0x10006 is JNI_VERSION_1_6.
  EXPECT_EQ(JNI_OnLoad(nullptr, nullptr), 0x10006);
  EXPECT_EQ(Java_com_qel_processor_monitoring_TMONITORING_getVersion(&java_, nullptr), 20230321);
  // The beginning takes 21 bytes in UTF-8, a multiple of 3, so its Base64 form has no padding and
  // can be the prefix of a longer one.
  EXPECT_TRUE(Answer(Java_com_qel_processor_monitoring_TMONITORING_getDescription(&java_, nullptr))
                  .starts_with(StringToBase64("Библиотека ")));

  const auto sum = [this](jint a, jint b) {
    return Java_com_qel_processor_monitoring_TMONITORING_summ(&java_, nullptr, a, b);
  };
  EXPECT_EQ(sum(-7, 9), 2);
  EXPECT_EQ(java_.exception, "");
  // The sum does not fit into a jint: 0 comes back and the exception tells Java why.
  EXPECT_EQ(sum(std::numeric_limits<jint>::max(), 1), 0);
  EXPECT_EQ(java_.exception, "Arithmetic overflow");
}

}  // namespace
}  // namespace ecg
