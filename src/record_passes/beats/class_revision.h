#pragma once

#include "record_passes/beats/form_verdict.h"

namespace ecg::stored_beats {

/// What is in force at a beat: a value of RhythmMarks and a ConductionCode.
struct BeatContext {
  int rhythm = 0;
  int conduction = 0;
};

/// Revises class, mark and subtype of a doubtful beat, whose complex is in ParamRecord, by what its comparison with the
/// forms has shown. Some rules also touch the beat before or behind it. The beat is at least the third, and not the
/// last.
void ReviseBeatClass(int beat, const FormEvidence& evidence, const BeatContext& context);

}  // namespace ecg::stored_beats
