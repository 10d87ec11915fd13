#include <gtest/gtest.h>
#include <jni.h>

#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "base/base64.h"
#include "base/diagnostic_log.h"
#include "host/answers.h"
#include "support/synthetic_ecg.h"
#include "support/test_log.h"
#include "support/working_directory.h"

extern "C" {
jint JNI_OnLoad(JavaVM*, void*);
jbyteArray Java_com_qel_processor_monitoring_TMONITORING_Initialize(JNIEnv*, jobject, jbyteArray, jbyteArray);
jbyteArray Java_com_qel_processor_monitoring_TMONITORING_AddPortion(JNIEnv*, jobject, jbyteArray, jbyteArray);
void Java_com_qel_processor_monitoring_TMONITORING_Finalize(JNIEnv*, jobject);
jbyteArray Java_com_qel_processor_monitoring_TMONITORING_getDescription(JNIEnv*, jobject);
jint Java_com_qel_processor_monitoring_TMONITORING_getVersion(JNIEnv*, jobject);
jint Java_com_qel_processor_monitoring_TMONITORING_summ(JNIEnv*, jobject, jint, jint);
}

namespace ecg {
namespace {

struct ByteArray : _jbyteArray {
  std::string bytes;
};

ByteArray& Bytes(jbyteArray array) { return *static_cast<ByteArray*>(array); }

/// As much of a Java machine as the entry points use.
struct Java : JNIEnv {
  Java() {
    table.GetArrayLength = [](JNIEnv*, jarray array) {
      return static_cast<jsize>(static_cast<ByteArray*>(array)->bytes.size());
    };
    table.GetByteArrayRegion = [](JNIEnv*, jbyteArray array, jsize start, jsize length, jbyte* to) {
      Bytes(array).bytes.copy(reinterpret_cast<char*>(to), length, start);
    };
    table.SetByteArrayRegion = [](JNIEnv*, jbyteArray array, jsize start, jsize length, const jbyte* from) {
      Bytes(array).bytes.replace(start, length, reinterpret_cast<const char*>(from), length);
    };
    table.NewByteArray = [](JNIEnv* env, jsize length) -> jbyteArray {
      auto& java = *static_cast<Java*>(env);
      if (java.free_arrays-- <= 0) {
        java.exception = "java.lang.OutOfMemoryError";
        return nullptr;
      }
      return java.Array(std::string(length, '\0'));
    };
    table.ExceptionCheck = [](JNIEnv* env) -> jboolean { return !static_cast<Java*>(env)->exception.empty(); };
    table.ExceptionClear = [](JNIEnv* env) { static_cast<Java*>(env)->exception.clear(); };
    table.FindClass = [](JNIEnv*, const char*) -> jclass { return &exception_class; };
    table.ThrowNew = [](JNIEnv* env, jclass, const char* message) -> jint {
      static_cast<Java*>(env)->exception = message;
      return 0;
    };
    functions = &table;
  }

  jbyteArray Array(const std::string& bytes) {
    arrays.push_back(std::make_unique<ByteArray>());
    arrays.back()->bytes = bytes;
    return arrays.back().get();
  }

  static inline _jclass exception_class;
  JNINativeInterface_ table{};
  std::vector<std::unique_ptr<ByteArray>> arrays;
  int free_arrays = 1000;
  std::string exception;
};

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
  std::string Answer(jbyteArray array) {
    EXPECT_EQ(java_.exception, "");
    return array == nullptr ? "null" : Bytes(array).bytes;
  }
  bool LogHas(const std::string& text) const { return log_.Text().find(text) != std::string::npos; }

  Java java_;
  const WorkingDirectory directory_;
  const TestLog log_{directory_};
  jbyteArray path_ = java_.Array(directory_.Path());
  jbyteArray signal_ = java_.Array(EcgSignal({.beats = RegularBeats(10, 0.8)}));
  jbyteArray settings_ = java_.Array(R"({"stLevel": 1})");
};

const std::string kStarted = R"({ "mainParameters" : { "exitcode" : "0", )";
const std::string kTaken = R"({ "mainParameters" : { "heartRate" : "75", "vent_count")";

TEST_F(EntryPoints, DriveARecording) {
  for (int recording = 1; recording <= 2; ++recording) {
    EXPECT_TRUE(Initialize(path_, signal_).starts_with(kStarted));
    for (int second = 10; second <= 180; second += 10) {  // far more than the signal window holds
      EXPECT_TRUE(AddPortion(signal_, settings_).starts_with(kTaken)) << second;
    }
    Java_com_qel_processor_monitoring_TMONITORING_Finalize(&java_, nullptr);
    EXPECT_TRUE(AddPortion(signal_, settings_).starts_with(kTaken));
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
  EXPECT_EQ(AddPortion(nullptr, settings_), BuildErrorAnswer("Range check error"));
  EXPECT_EQ(AddPortion(signal_, empty), BuildErrorAnswer("Range check error"));
  EXPECT_TRUE(AddPortion(signal_, java_.Array("no JSON")).starts_with(kTaken));
  EXPECT_TRUE(LogHas(" Exception On:j s := GetJSON(Str_ms.DataString, True);"));

  EXPECT_EQ(Initialize(nullptr, signal_), "null");
  EXPECT_EQ(Initialize(path_, empty), "null");
  EXPECT_TRUE(LogHas(" Exception on Initialize: Range check error\n"));
  EXPECT_EQ(AddPortion(signal_, settings_), BuildErrorAnswer("the recording is not started"))
      << "the earlier recording is over";
}

TEST_F(EntryPoints, LeaveNoJavaExceptionBehind) {
  java_.free_arrays = 0;
  EXPECT_EQ(Initialize(path_, signal_), "null");
  EXPECT_TRUE(LogHas(" Exception on Initialize: "));
  EXPECT_EQ(AddPortion(signal_, settings_), "null");

  java_.free_arrays = 1;
  EXPECT_EQ(AddPortion(signal_, settings_), BuildErrorAnswer("the recording is not started"))
      << "the host never heard that it was";
}

TEST_F(EntryPoints, TellAboutTheLibrary) {
  EXPECT_EQ(JNI_OnLoad(nullptr, nullptr), 0x10006);
  EXPECT_EQ(Java_com_qel_processor_monitoring_TMONITORING_getVersion(&java_, nullptr), 20230321);
  EXPECT_TRUE(Answer(Java_com_qel_processor_monitoring_TMONITORING_getDescription(&java_, nullptr))
                  .starts_with(StringToBase64("Библиотека ")));

  const auto sum = [this](jint a, jint b) {
    return Java_com_qel_processor_monitoring_TMONITORING_summ(&java_, nullptr, a, b);
  };
  EXPECT_EQ(sum(-7, 9), 2);
  EXPECT_EQ(java_.exception, "");
  EXPECT_EQ(sum(std::numeric_limits<jint>::max(), 1), 0);
  EXPECT_EQ(java_.exception, "Arithmetic overflow");
}

}  // namespace
}  // namespace ecg
