/*
 * Pulls measurements that lie just outside their normal band onto its nearest edge, and leaves
 * those inside or far outside as they are. The leads are handled first, then the intervals of the
 * whole record, all in place in EcgResult. A parameter's place in its list is also its index into
 * the limits, so the lists and NormalValueTables must keep the same order.
 */
#include "record_analysis/measurement/record/norm_bands.h"

#include "record_analysis/cycle_tables.h"
#include "recording/ecg_result.h"
#include "recording/st_limits.h"

namespace ecg {
namespace {

// The parameters in the order of NormalValueTables. aVR sees the waves upside down.
constexpr Table<int, 1, 7> kLeadParameters{EcgParameter::kPositiveP, EcgParameter::kQ,  EcgParameter::kFirstR,
                                           EcgParameter::kSecondR,   EcgParameter::kSt, EcgParameter::kNegativeT,
                                           EcgParameter::kQDuration};
// Sharing the places means sharing the limits: the first R of aVR is held to the band that Q has
// in the other leads.
constexpr Table<int, 1, 7> kAvrParameters{EcgParameter::kNegativeP, EcgParameter::kFirstR, EcgParameter::kS,
                                          EcgParameter::kTAboveSt,  EcgParameter::kSt,     EcgParameter::kPositiveT,
                                          EcgParameter::kQDuration};
constexpr Table<int, 1, 4> kRecordParameters{EcgParameter::kPDuration, EcgParameter::kPq, EcgParameter::kQrs,
                                             EcgParameter::kQt};

/// How far outside its band a value is still near: within the first factor of the edge, or within both the second one
/// and a distance.
struct Reach {
  double factor;
  double far_factor;
  double distance;
};

struct Margins {
  Reach below;
  Reach above;
};

// With an upper limit of 4, a value of 4.5 misses 4.4 but is below both 6 and 4.6, so it becomes
// 4; 4.7 stays.
constexpr Margins kAmplitudeMargins{{0.8, 0.6, 0.5}, {1.1, 1.5, 0.6}};
constexpr Margins kQDepthMargins{{0.75, 0.6, 0.5}, {1.1, 1.5, 0.6}};
constexpr Margins kQDurationMargins{{0.8, 0.6, 0.01}, {1.1, 1.4, 0.01}};
constexpr Margins kStDepressionMargins{{0.8, 0.6, 0.5}, {1.2, 1.5, 0.5}};
constexpr Margins kIntervalMargins{{0.85, 0.6, 0.03}, {1.15, 1.5, 0.03}};
// As both upper factors are equal, the distance above has no effect. With an upper limit of 0.1, a
// QRS of 0.14 becomes 0.1, where kIntervalMargins would leave it.
constexpr Margins kQrsMargins{{0.85, 0.6, 0.03}, {1.5, 1.5, 0.03}};

float OntoBand(float value, float lower, float upper, const Margins& margins) {
  const auto& [below, above] = margins;
  const bool near_lower =
      value > below.factor * lower || (value > below.far_factor * lower && value > lower - below.distance);
  const bool near_upper =
      value < above.factor * upper || (value < above.far_factor * upper && value < upper + above.distance);
  // Being near says nothing about the side, as values inside the band pass too; hence the
  // comparison with the limit itself. Beyond a limit of 0 nothing is near, since its multiples are
  // 0.
  if (value < lower && near_lower) return lower;
  if (value > upper && near_upper) return upper;
  return value;
}

// Selects the row of limits and depends on the numerical order of the lead constants.
int GroupOf(int lead) {
  if (lead <= kLeadAvr) return 1;
  return lead <= kLeadAvf ? 2 : 3;
}

void CheckLead(int lead) {
  auto& row = EcgResult.Parameters[lead];
  const float t_up = row[EcgParameter::kPositiveT];
  const float t_down = row[EcgParameter::kNegativeT];
  // The larger T wave replaces ST before the bands are applied: 5 up and 1 down give 1.4, the
  // reverse gives -1.4. Equal waves keep the measured ST.
  if (t_up != t_down) row[EcgParameter::kSt] = t_up > t_down ? 0.28 * t_up : -0.28 * t_down;
  if (row[EcgParameter::kQ] == 0) row[EcgParameter::kQDuration] = 0;

  const bool inverted = lead == kLeadAvr;
  const auto& parameters = inverted ? kAvrParameters : kLeadParameters;
  const int q_depth = inverted ? EcgParameter::kFirstR : EcgParameter::kQ;
  for (int place = parameters.kFirst; place <= parameters.kLast; ++place) {
    const int parameter = parameters[place];
    const auto onto_band = [&](float value, const Margins& margins) {
      const int group = GroupOf(lead);
      return OntoBand(value, NormalValueTables.Lower[group][place], NormalValueTables.Upper[group][place], margins);
    };
    Single& value = row[parameter];
    if (parameter == EcgParameter::kSt && !inverted) {
      // The band is for depression as a positive number, so the sign is turned for the check and
      // back again. With an upper limit of 0.5, an ST of -0.7 becomes -0.5.
      value = -onto_band(-value, kStDepressionMargins);
    } else if (parameter == EcgParameter::kQDuration) {
      value = onto_band(value, kQDurationMargins);
    } else {
      value = onto_band(value, parameter == q_depth ? kQDepthMargins : kAmplitudeMargins);
    }
  }
}

}  // namespace

void CheckNormTables() {
  for (const int lead : LeadsOfRecord()) CheckLead(lead);
  for (int place = kRecordParameters.kFirst; place <= kRecordParameters.kLast; ++place) {
    const int parameter = kRecordParameters[place];
    Single& value = ResultValue(parameter);
    value = OntoBand(value, NormalValueTables.RecordLower[place], NormalValueTables.RecordUpper[place],
                     parameter == EcgParameter::kQrs ? kQrsMargins : kIntervalMargins);
  }
}

}  // namespace ecg
