/*
 * Gives names to positions in a table of message texts, so each value must match the place of its
 * text there.
 */
#pragma once

// The entries of AnalysisMessages that the conclusion and the comparison write.
namespace ecg::conclusion {

inline constexpr int kReciprocalChangesMessage = 5;
inline constexpr int kRuleOutMessage = 6;
inline constexpr int kNormalMessage = 7;
inline constexpr int kCitoMessage = 8;
inline constexpr int kComparedWithMessage = 9;
inline constexpr int kPacedTachycardiaMessage = 10;
inline constexpr int kHeartRateMessage = 11;
inline constexpr int kPacedBradycardiaMessage = 12;
inline constexpr int kIncreasedMessage = 13;
// The numbers aren't continuous: 14 to 16 and 19 have no name here, so take a new one from the
// table.
inline constexpr int kNoChangeMessage = 17;
inline constexpr int kDoctorAtOnceMessage = 18;
inline constexpr int kDoctorMessage = 20;
inline constexpr int kAxisMessage = 21;
inline constexpr int kDisappearedMessage = 22;
inline constexpr int kAppearedMessage = 23;

}  // namespace ecg::conclusion
