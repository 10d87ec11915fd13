#include "record_analysis/cycles/cycle_validation.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/four_lead_check.h"
#include "record_analysis/cycles/reference_cycles.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

constexpr int kHighestGrade = 3;

/// How a lead's complex deviates from the lead's reference: 0 = not at all, up to kHighestGrade.
struct LeadGrades {
  int amplitude = 0;
  int r_wave = 0;
  int s_wave = 0;
  int width = 0;       // -1 = narrower
  int wide_waves = 0;  // how many of R and S are wider

  int Amplitudes() const { return amplitude + r_wave + s_wave; }
  /// The S wave has no say in this.
  int Strongest() const { return std::max({amplitude, r_wave, width}); }
};

/// What the leads say together.
struct Findings {
  // A point for every lead that deviates, two when it has the highest grade.
  int amplitude_points = 0;
  int wave_points = 0;  // R and S

  // Leads by what their complex shows
  int wider = 0;
  int narrower = 0;
  int with_wide_waves = 0;
  int strong = 0;  // with the highest grade
  int moderate = 0;
  int marked = 0;
  int marked_chest = 0;

  int width_sum = 0;
  int width_count = 0;

  int Different() const { return moderate + marked; }
  int WavesAndWidths() const { return wave_points + wider + narrower; }
  int AllPoints() const { return amplitude_points + WavesAndWidths(); }
  /// More than one lead's slight deviation.
  bool IsNoticeable() const { return marked > 0 || moderate >= 2; }
  /// Whether the whole complex, or its R and S waves, have more points than this.
  bool HeightsDeviate(int points) const { return amplitude_points > points || wave_points > points; }
  /// Wide enough for a beat that starts in a ventricle.
  bool IsWide() const { return RoundedMean(width_sum, width_count) >= 25; }
};

/// More than `factor` times as large or as small as usual, and different by at least `difference`.
bool Deviates(int value, int usual, double factor, int difference) {
  return std::abs(value - usual) >= difference && (value > factor * usual || value < 1 / factor * usual);
}

int GradeOfDeviation(int value, int usual) {
  if (Deviates(value, usual, 2.0, 71)) return kHighestGrade;
  return Deviates(value, usual, 1.6, 51) ? 2 : 1;
}

int GradeAmplitude(int value, int usual) {
  if (usual <= 0) return 0;
  const bool deviates = Deviates(value, usual, 1.25, 61) || Deviates(value, usual, 1.3, 36);
  return deviates ? GradeOfDeviation(value, usual) : 0;
}

/// Grades the amplitude of R or S.
int GradeWave(int value, int usual, bool premature) {
  if (usual == kNoReference) return 0;
  const bool deviates = Deviates(value, usual, 1.3, 60) || Deviates(value, usual, 1.4, 30) ||
                        Deviates(value, usual, 2.0, 26) || (premature && Deviates(value, usual, 3.0, 23));
  return deviates ? GradeOfDeviation(value, usual) : 0;
}

bool IsWaveWider(int width, int usual) { return usual > 0 && width > 1.25 * usual && width > usual + 3; }

int GradeWidth(int width, int usual, const LeadGrades& lead) {
  const int typical = TypicalQrsWidth;
  if (usual <= 0 || width <= 0 || usual <= 0.7 * typical) return 0;
  const auto is_wider = [&](double factor, int difference) {
    return width > factor * usual && width > usual + difference && width > typical + difference;
  };
  if (is_wider(1.25, 7) || (LeadCount == 1 && lead.Amplitudes() > 1 && is_wider(1.15, 2))) {
    if (lead.wide_waves == 0) return 1;
    return width > 1.6 * usual ? kHighestGrade : width > 1.4 * usual ? 2 : 1;
  }
  return 1.25 * width < usual && width < usual - 7 ? -1 : 0;
}

class CycleValidation {
 public:
  CycleValidation(int pass, int cycle)
      : pass_(pass),
        cycle_(cycle),
        before_(RRInterval[pass][cycle - 1]),
        after_(RRInterval[pass][cycle]),
        premature_(IsPremature()) {}

  void Run() {
    for (int i = 1; i <= LeadCount; ++i) JudgeLead(LeadOfPass(pass_, i));

    auto& type = CycleType[pass_][cycle_];
    if (IsDoubtfulWithFourLeads()) {
      CheckFourLeadCycle(pass_, cycle_);
      if (type == kExcludedCycle) return;
    }
    if (HasOtherForm()) {
      type = kOtherFormCycle;
      EctopyState = 1;
      return;
    }
    if (ValidationStage == 1 || found_.strong == 0) return;
    if (LeadCount > 1) MarkDeviatingLeads();
    if (!IsSuperfluous()) return;
    if (EctopyState == 1) {
      type = kOtherFormCycle;
    } else if (LeadCount > 1) {
      type = kExcludedCycle;
    }
  }

 private:
  /// The cycle comes early, or it splits one ordinary interval in two.
  bool IsPremature() const {
    if (before_ == 0) return false;
    if (after_ > 0) {
      const float both = RatioToMean(before_ + after_);
      if (both > 0.85 && both < 1.3) return true;
    }
    const float before = RatioToMean(before_);
    const float after = RatioToMean(after_);
    return before < 0.8 || (before < 0.85 && after > 1.05) || (before < 0.9 && after > 1.1);
  }

  // ---- The complex in a lead

  void JudgeLead(int lead) {
    if (QrsPointTable[kRPeak][lead][cycle_] == 0 || CycleLeadStatus[lead][cycle_] > kLeadFormDeviates) return;
    LeadGrades& grades = grades_[lead - 1];
    grades = GradeLead(lead);
    Count(grades);

    const int width = QrsWidth[lead][cycle_];
    if (width > 0.8 * TypicalQrsWidth) {
      found_.width_sum += width;
      ++found_.width_count;
    }
    if (!IsHiddenByNoise(grades)) Classify(lead, grades);
  }

  LeadGrades GradeLead(int lead) const {
    LeadGrades grades;
    grades.amplitude = GradeAmplitude(QrsAmplitude[lead][cycle_], RefQrsAmplitude[lead]);
    grades.r_wave = GradeWave(RAmplitude[lead][cycle_], RefRAmplitude[lead], premature_);
    grades.s_wave = GradeWave(SAmplitude[lead][cycle_], RefSAmplitude[lead], premature_);
    grades.wide_waves =
        IsWaveWider(RWidth[lead][cycle_], RefRWidth[lead]) + IsWaveWider(SWidth[lead][cycle_], RefSWidth[lead]);
    grades.width = GradeWidth(QrsWidth[lead][cycle_], RefQrsWidth[lead], grades);
    return grades;
  }

  void Count(const LeadGrades& lead) {
    const auto points = [](int grade) { return (grade > 0) + (grade == kHighestGrade); };
    found_.amplitude_points += points(lead.amplitude);
    found_.wave_points += points(lead.r_wave) + points(lead.s_wave);
    found_.wider += lead.width > 0;
    found_.narrower += lead.width < 0;
    found_.with_wide_waves += lead.wide_waves > 0;
    found_.strong += lead.Strongest() == kHighestGrade;
  }

  /// A single noisy lead needs more than noise may cause, unless the rhythm gives a hint.
  bool IsHiddenByNoise(const LeadGrades& lead) const {
    return LeadCount == 1 && CycleNoise[cycle_] > 100 && !premature_ && lead.r_wave + lead.s_wave < 2;
  }

  void Classify(int lead_number, const LeadGrades& lead) {
    const int amplitudes = lead.Amplitudes();
    const bool other_width = lead.width != 0 || lead.wide_waves > 0;
    const bool marked = amplitudes >= 3 || (amplitudes == 2 && (other_width || premature_)) ||
                        (amplitudes >= 1 && lead.width > 0 && (lead.wide_waves > 0 || premature_));
    if (marked) {
      ++found_.marked;
      found_.marked_chest += lead_number >= kLeadV1;
      return;
    }
    const bool moderate = (premature_ && (amplitudes > 0 || other_width)) || (amplitudes > 0 && other_width) ||
                          (lead.r_wave > 0 && lead.s_wave > 0) || (lead.width > 0 && lead.wide_waves > 0);
    found_.moderate += moderate;
  }

  // ---- The cycle

  bool IsDoubtfulWithFourLeads() const {
    const bool has_layout =
        LeadCount == 4 && LeadList[2] == kLeadAvf && LeadList[3] == kLeadV2 && LeadList[4] == kLeadV5;
    if (!has_layout || before_ + after_ >= 1.5 * RecordMeanRR || before_ >= 0.9 * RecordMeanRR) return false;
    return found_.IsNoticeable() && (found_.HeightsDeviate(LeadLimit1) || found_.wider > 0);
  }

  bool HasOtherForm() const {
    if (LeadCount >= 6) return HasOtherFormInManyLeads();
    return HasOtherFormInFewLeads() || (LeadCount == 1 && HasOtherFormInSingleLead());
  }

  /// A beat that takes another way through the ventricles changes in many leads at once, in its width and in its
  /// heights. A loose electrode or a deep breath does only some of that.
  bool HasOtherFormInManyLeads() const {
    // A disturbed limb electrode shows in most limb leads, so the chest leads have to agree: two of them for a beat on
    // time, unless there are only six leads. More than the record has can't be asked for.
    const int chest_leads = std::ranges::count_if(LeadsOfPass(pass_), [](int lead) { return lead >= kLeadV1; });
    const int chest_leads_needed = std::min(premature_ || LeadCount == 6 ? 1 : 2, chest_leads);
    const bool shows_in_chest_leads = found_.marked_chest >= chest_leads_needed;
    const bool shows_in_several_leads = found_.marked > 1 && found_.Different() > 2;

    const bool marked_in_most_leads = found_.marked > 0.5 * LeadCount;
    const bool looks_ectopic = found_.wider > 1 || (marked_in_most_leads && (premature_ || found_.IsWide()));

    const bool adds_up = IsRepeatedRound() && found_.AllPoints() >= 6;
    const bool deviates_enough = found_.HeightsDeviate(3) || adds_up;
    return shows_in_chest_leads && shows_in_several_leads && looks_ectopic && deviates_enough;
  }

  /// With few leads to agree, a single one that is wider says much, and so does a beat that comes early.
  bool HasOtherFormInFewLeads() const {
    const bool only_in_limb_leads = RecordLeadCount >= 12 && found_.marked_chest == 0 && found_.Different() < 3;
    if (!found_.IsNoticeable() || only_in_limb_leads) return false;

    const bool is_wider = found_.wider > 0;
    const bool shows_in_half_of_leads = found_.Different() >= 0.5 * LeadCount && found_.marked > 0;
    const bool looks_ectopic = is_wider || (shows_in_half_of_leads && premature_ && found_.IsWide());

    const bool adds_up = IsRepeatedRound() && found_.AllPoints() > LeadLimit6;
    const bool deviates_enough = found_.HeightsDeviate(LeadLimit1) || (is_wider && premature_) || adds_up;
    return looks_ectopic && deviates_enough;
  }

  /// When the cycles are judged once more, small deviations of all kinds count together.
  static bool IsRepeatedRound() { return ValidationRound == 1; }

  bool HasOtherFormInSingleLead() const {
    const LeadGrades& lead = grades_[LeadOfPass(pass_, 1) - 1];
    return found_.Different() > 0 &&
           ((premature_ && found_.with_wide_waves > 0) || found_.WavesAndWidths() > 1 || lead.Strongest() > 1);
  }

  void MarkDeviatingLeads() {
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass_, i);
      if (grades_[lead - 1].Strongest() >= 2) CycleLeadStatus[lead][cycle_] = kLeadFormDeviates;
    }
  }

  /// Between its neighbours there is hardly room for a beat.
  bool IsSuperfluous() const {
    if (before_ == 0 || after_ == 0 || cycle_ < 2 || cycle_ >= Cikl[pass_]) return false;
    if (LeadCount >= 6 && found_.strong < 3) return false;
    return RatioToMean(before_ + after_) < 1.2;
  }

  const int pass_;
  const int cycle_;
  const int before_;
  const int after_;
  const bool premature_;

  std::array<LeadGrades, kMaxLeads> grades_;
  Findings found_;
};

}  // namespace

void ValidateCycle(int pass, int cycle) { CycleValidation(pass, cycle).Run(); }

}  // namespace ecg
