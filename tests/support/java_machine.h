/*
 * Lets C++ code call the JNI entry points without a Java runtime. JavaMachine is itself the JNIEnv
 * that is passed to them: its constructor fills a function table with lambdas, which find their
 * state by casting the JNIEnv back. Java arrays are ByteArray objects that the machine owns, so an
 * answer can be read as long as the machine lives. A pending exception is simply a string that
 * isn't empty.
 */
#pragma once

#include <jni.h>

#include <limits>
#include <memory>
#include <string>
#include <vector>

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

struct ByteArray : _jbyteArray {
  std::string bytes;
};

// The cast isn't checked, so the array must be one that JavaMachine::Array has made.
inline ByteArray& Bytes(jbyteArray array) { return *static_cast<ByteArray*>(array); }

/// As much of a Java machine as the entry points use, for calling them as a host does.
struct JavaMachine : JNIEnv {
  JavaMachine() {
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
      auto& java = *static_cast<JavaMachine*>(env);
      // With free_arrays = 1 the first call succeeds and leaves 0; the next one finds 0, leaves an
      // exception pending and returns null.
      if (java.free_arrays-- <= 0) {
        java.exception = "java.lang.OutOfMemoryError";
        return nullptr;
      }
      return java.Array(std::string(length, '\0'));
    };
    table.ExceptionCheck = [](JNIEnv* env) -> jboolean { return !static_cast<JavaMachine*>(env)->exception.empty(); };
    table.ExceptionClear = [](JNIEnv* env) { static_cast<JavaMachine*>(env)->exception.clear(); };
    table.FindClass = [](JNIEnv*, const char*) -> jclass { return &exception_class; };
    table.ThrowNew = [](JNIEnv* env, jclass, const char* message) -> jint {
      static_cast<JavaMachine*>(env)->exception = message;
      return 0;
    };
    // This points into the object itself, so a machine must stay where it was constructed.
    functions = &table;
  }

  jbyteArray Array(const std::string& bytes) {
    // Each array has its own allocation, because the pointers that were handed out must survive
    // the growth of the vector.
    arrays.push_back(std::make_unique<ByteArray>());
    arrays.back()->bytes = bytes;
    return arrays.back().get();
  }

  // Static, so that the lambda of FindClass can reach it without a capture, which a plain function
  // pointer doesn't allow.
  static inline _jclass exception_class;
  JNINativeInterface_ table{};
  std::vector<std::unique_ptr<ByteArray>> arrays;
  /// So many more arrays can be made for answers.
  int free_arrays = std::numeric_limits<int>::max();
  std::string exception;
};

}  // namespace ecg
