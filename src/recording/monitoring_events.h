#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The events that an alarm line and the conclusion of a whole recording can report, and the settings that decide when
// they do. The answers of the monitoring don't depend on any of this.

// ---- Names

/// By rhythm code.
extern const Table<std::string_view, 0, 12> RhythmNames;
/// 0 to 3 are the passing changes of conduction, by ConductionCode 1 to 4; 4 to 18 are the kinds 1 to 15 of ectopy.
extern const Table<std::string_view, 0, 18> ArrhythmiaNames;
/// The longest pause, PQ and QT.
extern const Table<std::string_view, 0, 2> FindingNames;

// ---- Event rules

inline constexpr int kEventRules = 36;

/// An event and when it counts as one.
struct zaklu_h {
  /// 0 = the event is worth an alarm by itself, more = only together with another one.
  std::int16_t Kind;
  /// Heart rate per minute; ectopic beats per minute in rules 21 and 22, seconds of a pause in rules 25 and 26.
  std::int16_t DefaultLimit;
  /// How far the limit may move when the event was reported; 0 = it has no bound.
  std::int16_t LimitSpan;
  /// How long the event has to last.
  float DefaultMinutes;
  /// Rules whose event hides this one; 0 = no entry.
  Table<std::uint8_t, 1, 11> SuppressedBy;
  std::string_view Text;
};
extern const Table<zaklu_h, 1, kEventRules> EventRules;

RECORDED(Table<SmallInt, 1, kEventRules>) RuleLimit;
RECORDED(Table<SmallInt, 1, kEventRules>) RuleLimitBound;
RECORDED(Table<Single, 1, kEventRules>) RuleMinutes;
// Values of RuleState; 0 = no event.
inline constexpr int kRuleFired = 1;
inline constexpr int kHiddenByEvent = 2;        ///< a rule of SuppressedBy has an event in the same pass
inline constexpr int kHiddenByRecentEvent = 3;  ///< it had one within the last minute
RECORDED(Table<SmallInt, 1, kEventRules>) RuleState;
/// Absolute position of the event; 0 or less = none.
RECORDED(Table<Integer, 1, kEventRules>) RuleEventSample;
/// What was measured at the latest event, in the unit of the limit; for pauses, in seconds, the second table.
RECORDED(Table<SmallInt, 1, kEventRules>) RuleValue;
RECORDED(Table<Single, 25, 27>) RulePauseSeconds;
/// 30-second block of the latest event. Without AlarmMode entries 1 to 15 are those of the latest line on a kind of
/// ectopy.
RECORDED(Table<SmallInt, 1, kEventRules>) RuleLastBlock;
/// What the alarm line of the event says behind the text of the rule.
RECORDED(Table<std::string, 1, kEventRules>) RuleDetail;

// ---- Alarm settings, by their names in the settings file. P is the limit; each report moves it by Uv (Um) up to G.

/// 1 = the rhythm of that code is reported.
RECORDED(Table<Byte, 2, 11>) F_rytm;
/// 1 = the passing change of conduction is reported.
RECORDED(Table<Byte, 1, 4>) Preh;

/// Heart rates per minute.
RECORDED(SmallInt) P_max_css;
RECORDED(SmallInt) Uv_css;
RECORDED(SmallInt) G_max_css;
RECORDED(SmallInt) P_min_css;
RECORDED(SmallInt) Um_css;
RECORDED(SmallInt) G_min_css;
/// The same in atrial fibrillation.
RECORDED(SmallInt) P_max_css_merc;
RECORDED(SmallInt) Uv_css_merc;
RECORDED(SmallInt) G_max_css_merc;
RECORDED(SmallInt) P_min_css_merc;
RECORDED(SmallInt) Um_css_merc;
RECORDED(SmallInt) G_min_css_merc;

/// Counts by kind of ectopy.
RECORDED(Table<SmallInt, 1, 15>) P_max;
RECORDED(Table<SmallInt, 1, 15>) Uv_max;
RECORDED(Table<SmallInt, 1, 15>) G_max;

/// Seconds by entry of FindingNames.
RECORDED(Table<Single, 1, 3>) P_maxf;
RECORDED(Table<Single, 1, 3>) Uv_maxf;
RECORDED(Table<Single, 1, 3>) G_maxf;

/// Depth of a negative T wave, and its change, by position of the lead in LeadList; in millimetres.
RECORDED(Table<Single, 1, kMaxLeads>) P_to;
RECORDED(Table<Single, 1, kMaxLeads>) Uv_to;
RECORDED(Table<Single, 1, kMaxLeads>) G_to;
RECORDED(Table<Single, 1, kMaxLeads>) P_sm_to;
RECORDED(Table<Single, 1, kMaxLeads>) Uv_sm_to;
RECORDED(Table<Single, 1, kMaxLeads>) G_sm_to;

// ST levels in millimetres: first index 1 = elevation, 2 = depression (negative), then the position of the lead.
inline constexpr int kElevation = 1;
inline constexpr int kDepression = 2;

RECORDED(Table<Single, 1, 2, 1, kMaxLeads, 1, 3>) StAlarmSteps;
RECORDED(Table<Single, 1, 2, 1, kMaxLeads>) StAlarmLimits;

// ---- What was reported

/// Block of the latest line on ST and on T, by position of the lead.
RECORDED(Table<SmallInt, 1, 2, 1, kMaxLeads>) StAlarmCounts;
RECORDED(Table<SmallInt, 1, kMaxLeads>) TAlarmBlocks;
/// Number of reports of a rhythm, by its code, and of a passing change of conduction.
RECORDED(Table<SmallInt, 2, 11>) RhythmReportCounts;
RECORDED(Table<SmallInt, 1, 4>) ConductionReportCounts;

/// Gives the alarm settings, apart from those for ST, their defaults and forgets what was reported.
void SetAlarmDefaults();
/// Sets the ST levels for the leads under analysis.
void SetStAlarmThresholds();
/// Gives the event rules their default limits and durations.
void PrepareAlarmRules();

}  // namespace ecg
