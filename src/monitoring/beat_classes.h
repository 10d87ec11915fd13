#pragma once

#include <concepts>
#include <cstdint>

#include "recording/beat_tables.h"
#include "recording/start_references.h"

namespace ecg {

// Questions about the class, mark and subtype of a beat. Near the start of a recording rules look back at beats that
// don't exist (numbers below 1): for those every answer here is false, that of the "other" questions too.

/// Some codes out of 0..31: one, or several in braces.
///
///     HasClass(PreviousBeat, {kNormalBeat, kLateBeat})
///     HasClass(PreviousBeat, kVentricularGroup | kConductionBeat)
class CodeSet {
 public:
  template <std::convertible_to<int>... Codes>
  constexpr CodeSet(const Codes&... codes) : bits_((Bit(codes) | ... | 0U)) {}

  constexpr bool Has(int code) const { return (bits_ & Bit(code)) != 0; }
  friend constexpr CodeSet operator|(CodeSet a, CodeSet b) {
    a.bits_ |= b.bits_;
    return a;
  }

 private:
  static constexpr std::uint32_t Bit(int code) { return code >= 0 && code < 32 ? 1U << code : 0U; }

  std::uint32_t bits_;
};

inline constexpr CodeSet kVentricularGroup{kVentricularBeat, kUncertainVentricularBeat, kAberrantBeat};
inline constexpr CodeSet kSupraventricularGroup{kSupraventricularBeat, kSupraventricularVariantBeat};
inline constexpr CodeSet kEctopicClasses = kVentricularGroup | kSupraventricularGroup;
/// Beats that are not paced and whose complex is not the usual one.
inline constexpr CodeSet kWideClasses = kVentricularGroup | kConductionBeat;
/// Beats of the running rhythm: neither early nor of another form.
inline constexpr CodeSet kRhythmClasses{kNormalBeat, kLateBeat, kPauseBeat};
inline constexpr CodeSet kRhythmClassesOfAnyConduction = kRhythmClasses | kConductionBeat;
/// Beats that come from the atria and are conducted as usual: they have the main form, and its ST and T.
inline constexpr CodeSet kConductedClasses = kRhythmClasses | kSupraventricularGroup;

inline bool HasClass(int beat, CodeSet classes) { return beat >= 1 && classes.Has(BeatClasses[beat]); }
inline bool HasOtherClass(int beat, CodeSet classes) { return beat >= 1 && !classes.Has(BeatClasses[beat]); }

inline bool HasMark(int beat, CodeSet marks) { return beat >= 1 && marks.Has(EctopyMarks[beat]); }
inline bool HasOtherMark(int beat, CodeSet marks) { return beat >= 1 && !marks.Has(EctopyMarks[beat]); }

inline bool HasSubtype(int beat, CodeSet subtypes) { return beat >= 1 && subtypes.Has(BeatSubtype[beat]); }

/// Tells whether the beat ends a pause, or a long interval that counts like one.
inline bool IsPauseLike(int beat) {
  return HasClass(beat, kPauseBeat) || (HasClass(beat, kLateBeat) && HasMark(beat, kPauseLikeMark));
}

/// An uncertain ventricular beat that is most like the main form may as well have come from the atria.
inline bool IsUncertainOfMainForm(int beat) {
  return HasClass(beat, kUncertainVentricularBeat) && BeatForm[beat] == kMainForm;
}

}  // namespace ecg
