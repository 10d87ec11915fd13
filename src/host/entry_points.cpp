// The functions that a Java host calls, as native methods of the class TMONITORING. They convert its arrays and protect
// the host: an error becomes an answer, never an exception that leaves them.

#include <jni.h>

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "base/base64.h"
#include "base/diagnostic_log.h"
#include "base/errors.h"
#include "base/numbers.h"
#include "base/text_1251.h"
#include "host/answers.h"
#include "host/portion_intake.h"
#include "host/recording_start.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

constexpr jint kVersion = 20230321;

/// The Java machine that the library lives in. Calls bring their own environment, so nothing needs it yet.
JavaVM* java_machine = nullptr;

/// Turns an exception that a Java call has left pending into an error: with it pending, hardly any other Java call is
/// allowed.
void CheckJavaCall(JNIEnv* env) {
  if (!env->ExceptionCheck()) return;
  env->ExceptionClear();
  throw Error("Java call failed");
}

/// The bytes of an array. None at all, or no array, is an error: every call needs its data.
std::string JByteArrayToBytes(JNIEnv* env, jbyteArray array) {
  const jsize length = array == nullptr ? 0 : env->GetArrayLength(array);
  if (length <= 0) RaiseRangeError();
  std::string bytes(static_cast<std::size_t>(length), '\0');
  env->GetByteArrayRegion(array, 0, length, reinterpret_cast<jbyte*>(bytes.data()));
  CheckJavaCall(env);
  return bytes;
}

std::string JByteArrayToText(JNIEnv* env, jbyteArray array) {
  return BytesToString(JByteArrayToBytes(env, array), /*has_length=*/false, /*utf8=*/true);
}

/// An array for the host; null when there is nothing to say.
jbyteArray BytesToJByteArray(JNIEnv* env, const std::string& bytes) {
  if (bytes.empty()) return nullptr;
  const auto length = CheckedCast<jsize>(bytes.size());
  jbyteArray array = env->NewByteArray(length);
  CheckJavaCall(env);
  env->SetByteArrayRegion(array, 0, length, reinterpret_cast<const jbyte*>(bytes.data()));
  CheckJavaCall(env);
  return array;
}

void ThrowJavaException(JNIEnv* env, const char* message) {
  if (jclass type = env->FindClass("java/lang/Exception")) env->ThrowNew(type, message);
}

std::string StartRecording(JNIEnv* env, jbyteArray path, jbyteArray data) {
  ActiveLog = std::make_unique<TMyLog>();
  WriteLog("StartLogging");
  ++PortionCounter;
  // The backslash keeps a blank at the end of the name from being trimmed.
  const std::string directory = JByteArrayToText(env, path) + '\\';
  WriteLog("localPath:", directory);
  const std::string signal = JByteArrayToBytes(env, data);
  WriteLog("DataSize:", std::to_string(signal.size()));
  WriteLog("dataloaded");
  std::string answer = InitializeRecording(directory, signal);
  WriteLog("Result: ", answer);
  return answer;
}

std::string AddPortion(JNIEnv* env, jbyteArray portion, jbyteArray settings) {
  ++PortionCounter;
  const int st_level = ReadStLevel(JByteArrayToText(env, settings));
  return ReceivePortion(JByteArrayToBytes(env, portion), st_level);
}

/// The recording stays as it is until the next one starts; there is nothing to finish.
void FinalizeSession() {}

}  // namespace
}  // namespace ecg

extern "C" {

JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* machine, void*) {
  ecg::java_machine = machine;
  return JNI_VERSION_1_6;
}

JNIEXPORT void JNICALL JNI_OnUnload(JavaVM*, void*) {}

JNIEXPORT jbyteArray JNICALL Java_com_qel_processor_monitoring_TMONITORING_Initialize(JNIEnv* env, jobject,
                                                                                      jbyteArray path,
                                                                                      jbyteArray data) {
  try {
    return ecg::BytesToJByteArray(env, ecg::StartRecording(env, path, data));
  } catch (const std::exception& error) {
    ecg::MonitoringReady = 0;  // the host gets no answer: for it there is no recording
    ecg::WriteLog("Exception on Initialize: ", error.what());
    return nullptr;
  }
}

JNIEXPORT jbyteArray JNICALL Java_com_qel_processor_monitoring_TMONITORING_AddPortion(JNIEnv* env, jobject,
                                                                                      jbyteArray portion,
                                                                                      jbyteArray settings) {
  try {
    return ecg::BytesToJByteArray(env, ecg::AddPortion(env, portion, settings));
  } catch (const std::exception& error) {
    try {
      return ecg::BytesToJByteArray(env, ecg::BuildErrorAnswer(error.what()));
    } catch (const std::exception&) {
      return nullptr;  // there isn't even memory for the error answer
    }
  }
}

JNIEXPORT void JNICALL Java_com_qel_processor_monitoring_TMONITORING_Finalize(JNIEnv* env, jobject) {
  try {
    ecg::FinalizeSession();
  } catch (const std::exception&) {
    ecg::ThrowJavaException(env, "Ошибка финализации");
  }
}

JNIEXPORT jbyteArray JNICALL Java_com_qel_processor_monitoring_TMONITORING_getDescription(JNIEnv* env, jobject) {
  try {
    return ecg::BytesToJByteArray(
        env, ecg::StringToBase64("Библиотека анализирует ЭКГ во время мониторного наблюдения: частоту сердечных "
                                 "сокращений, интервалы, экстрасистолы, паузы и смещение сегмента ST."));
  } catch (const std::exception&) {
    return nullptr;
  }
}

JNIEXPORT jint JNICALL Java_com_qel_processor_monitoring_TMONITORING_getVersion(JNIEnv*, jobject) {
  return ecg::kVersion;
}

JNIEXPORT jint JNICALL Java_com_qel_processor_monitoring_TMONITORING_summ(JNIEnv* env, jobject, jint a, jint b) {
  const std::int64_t sum = std::int64_t{a} + b;
  if (std::in_range<jint>(sum)) return static_cast<jint>(sum);
  ecg::ThrowJavaException(env, "Arithmetic overflow");
  return 0;
}

}  // extern "C"
