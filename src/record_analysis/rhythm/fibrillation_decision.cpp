/*
 * Weighs the cycles' evidence for and against atrial fibrillation and turns the verdict into
 * rhythm findings. MayFibrillate is a gate that rules out records by age, pulse and P waves;
 * DecideFibrillation doesn't consult it, so that is left to the caller. The evidence must have
 * been gathered before, as its totals are copied into a short-lived FibrillationDecision together
 * with record-wide measurements. That object reaches a verdict, lets other explanations overturn
 * it, names the atrial activity and lastly revises findings that contradict each other. The
 * outcome is not returned but lies in the findings raised and withdrawn.
 */
#include <optional>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/atrial_wave_verdict.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg::rhythm {
namespace {

/// Intervals that differ by less than 80 ms are too even for fibrillation.
constexpr int kLeastSpread = 20;
/// AtrialWaveAmplitudeSum beyond which the waves speak for themselves.
constexpr int kFaintWaves = 6;

/// Longest minus shortest interval, as the extremes of the heart rate give them.
std::optional<int> IntervalSpread() {
  // A rate below 1 counts as unknown, which also keeps zero out of the divisions. Callers must
  // treat that case as neither even nor irregular.
  if (LowestHeartRate < 1 || HighestHeartRate < 1) return std::nullopt;
  // The lowest rate gives the longest interval: at 250 samples a second, rates of 60 and 75 give
  // 250 - 200 = 50 samples.
  return RoundHalfEven(kSamplesPerMinute / LowestHeartRate) - RoundHalfEven(kSamplesPerMinute / HighestHeartRate);
}

/// Weighs the evidence of the cycles. The more the record as a whole looks like fibrillation (irregular intervals, no
/// lead with a steady P wave, waves between the beats), the less of it is asked.
class FibrillationDecision {
 public:
  // Only the counts are held by reference, so they must outlive the object.
  FibrillationDecision(const CycleCounts& counts, const SteadyPWaves& steady, const FibrillationEvidence& evidence)
      : counts_(counts),
        steady_leads_(steady.Amerc),
        score_(evidence.FibrillationScore),
        sinus_score_(evidence.SinusScore),
        cycles_(evidence.FibrillationCycleWeight),
        sinus_cycles_(evidence.SinusCycleWeight),
        wave_cycles_(evidence.WaveCycleCount) {}

  // The order matters: the veto for migration comes before IsIrregularWithoutPWaves, which reads
  // the verdict for a single lead. That check raises fibrillation even where the weighing denied
  // it, but small harmless P waves rule it out.
  void Decide() {
    fibrillates_ = WeighEvidence();
    if (IsExplainedByMigration()) fibrillates_ = false;

    if (AreSmallPWavesHarmless()) {
      fibrillates_ = false;
      Withdraw(RhythmFinding::kMigration);
    } else if (IsIrregularWithoutPWaves()) {
      Raise(RhythmFinding::kFibrillation);
    }
    if (fibrillates_) NameAtrialActivity();
    ReviseFindings();
  }

 private:
  // ---- The evidence

  bool WeighEvidence() const {
    // The first branch that applies decides; later ones may rely on the earlier ones having
    // failed.
    if (LeadCount == 1 && SingleLeadDenies()) return false;

    // Twelve leads ask for two steady ones, a single lead for none, since 1/6 rounds to 0.
    const bool quiet_atria =
        steady_leads_ >= RoundHalfEven(RecordLeadCount / 6.0) && ArrhythmiaScore == 0 && waves_ <= kFaintWaves;
    if (quiet_atria) {
      // Here fibrillation must prevail threefold in both: a score of 10 against 3 with cycle
      // weights of 7 against 2 suffices, as 10 > 9 and 6 < 7.
      if (score_ > 3 * sinus_score_ && 3 * sinus_cycles_ < cycles_) return true;
      WithdrawRefutedFlutter();
      return false;
    }

    const bool supraventricular_episode = EpisodeKindFlags[EpisodeKind::kSupraventricular] != 0;
    if (wave_cycles_ == 0 && (steady_leads_ > 0 || ArrhythmiaScore == 0 || supraventricular_episode)) {
      return 0.7 * score_ > sinus_score_ && cycles_ >= sinus_cycles_;
    }
    // Without a steady lead the weight is 0, so this then holds only if no cycle showed waves. The
    // mean interval must exceed 1200 ms.
    const bool slow_and_quiet = wave_cycles_ <= SteadyWeight() && RecordMeanRR > 300 && waves_ == 0;
    if (slow_and_quiet) return score_ >= 1.5F * sinus_score_ && cycles_ >= sinus_cycles_;

    if (steady_leads_ > 0 || !irregular_) return SufficesAgainstDoubt();
    // The burden of proof is reversed: fibrillation stands unless refuted. A score of 10 falls to
    // a sinus score of 28, as 27 < 28.
    if (wave_cycles_ > 0 && EpisodeKindFlags[EpisodeKind::kFlatP] == 0 && !supraventricular_episode) {
      const bool refuted = 2.7 * score_ < sinus_score_ || (3 * cycles_ < sinus_cycles_ && cycles_ < 5 * units_);
      return !refuted;
    }
    return SufficesWhenIrregular();
  }

  /// How many cycles with waves the leads with a steady P wave make up for.
  float SteadyWeight() const { return steady_leads_ * units_; }
  int SingleLeadNoise() const { return SingleLeadPeakLevel + AtrialActivityLevel[LeadList[1]]; }
  bool HasFlutterWaves() const { return waves_ > kFaintWaves && AtrialWaveRate <= kFastestFlutter; }
  bool HasFewOrdinaryCycles() const { return counts_.ordinary < 4 * units_; }

  /// Noise in a single lead mimics fibrillation, and no other lead can tell.
  bool SingleLeadDenies() const {
    // In a regular rhythm, noise above 40 denies fibrillation whatever the score; between 31 and
    // 40 only a score below 3 is denied.
    const int noise = SingleLeadNoise();
    const bool sinus_prevails = waves_ == 0 && 1.5F * score_ < sinus_score_ && cycles_ < sinus_cycles_;
    const bool regular_and_noisy = !irregular_ && noise >= 5;
    const bool drowned_in_noise = noise > 40 || (noise > 30 && score_ < 3);
    if (regular_and_noisy && ((wave_cycles_ == 0 && sinus_prevails) || drowned_in_noise)) return true;
    if (steady_leads_ > 0 && wave_cycles_ < SteadyWeight() && waves_ == 0) return true;
    const bool sinus_is_strong = sinus_score_ > 3 && sinus_score_ > 2 * score_;
    return wave_cycles_ <= SteadyWeight() && sinus_prevails && (!irregular_ || sinus_is_strong);
  }

  /// Faint fast waves beside clear P waves are tremor.
  void WithdrawRefutedFlutter() const {
    // Called only for quiet atria. Rates up to 260 are kept, since flutter can be that slow.
    const bool sinus_prevails = 2 * score_ < sinus_score_ && 2 * cycles_ < sinus_cycles_ && sinus_score_ > 2 * waves_;
    if (!sinus_prevails || waves_ >= AtrialWaveLimit3 || AtrialWaveRate <= 260) return;
    Withdraw(RhythmFinding::kRegularFlutter);
    Withdraw(RhythmFinding::kIrregularFlutter);
    Withdraw(RhythmFinding::kDoubtfulFlutter);
  }

  /// For irregular intervals without a steady P wave.
  bool SufficesWhenIrregular() const {
    // Against a sinus score of 10, a score of 5.9 suffices alone, 5.1 with the greater cycle
    // weight, and 4 with flutter waves.
    const bool score_suffices = 1.7 * score_ >= sinus_score_ ||
                                (2 * score_ > sinus_score_ && cycles_ > sinus_cycles_) || sinus_score_ < units_ ||
                                (2.5F * score_ >= sinus_score_ && HasFlutterWaves());
    const bool cycles_suffice = 2.5F * cycles_ >= sinus_cycles_ || cycles_ >= 5 * units_;
    if (score_suffices && cycles_suffice) return true;
    return LeadCount == 1 && 2 * score_ > sinus_score_ && 4 * cycles_ >= sinus_cycles_;
  }

  /// Against a steady P wave or regular intervals. A lower score needs more cycles, or waves.
  bool SufficesAgainstDoubt() const {
    // Without this, a score of 0 would pass the comparisons below when the sinus score is 0 too.
    if (score_ <= 0) return false;
    // This holds even for no wave cycles when no lead is steady, hence the further minimum for
    // many waves.
    const bool waves_outweigh = wave_cycles_ >= SteadyWeight();
    const bool many_waves = (waves_outweigh && wave_cycles_ >= 2 * units_) || HasFlutterWaves();
    // With a sinus score and sinus cycle weight of 10 each, a score of 12.5 needs a cycle weight
    // of 4, 11.6 needs 6 and 10.1 needs 7.
    const bool score_prevails = (score_ >= 1.25F * sinus_score_ && cycles_ >= 0.4 * sinus_cycles_) ||
                                (score_ > 1.15 * sinus_score_ && cycles_ > 0.5F * sinus_cycles_) ||
                                (score_ > sinus_score_ && cycles_ > 0.6 * sinus_cycles_);
    const bool nearly_equal_and_backed = score_ >= 0.75F * sinus_score_ && (cycles_ > sinus_cycles_ || many_waves);
    const bool half_the_score = score_ >= 0.5F * sinus_score_ && cycles_ >= 0.75F * sinus_cycles_;
    if (score_prevails || nearly_equal_and_backed || (half_the_score && waves_outweigh && irregular_)) return true;

    const bool single_lead_without_p = LeadCount == 1 && steady_leads_ == 0;
    return single_lead_without_p && 1.5F * score_ > sinus_score_ && cycles_ >= sinus_cycles_;
  }

  // ---- Other causes of changing or missing P waves

  bool IsExplainedByMigration() const {
    if (!Found(RhythmFinding::kMigration) || waves_ > kFaintWaves) return false;
    if (2 * steady_leads_ >= PassCount && SteadyWeight() >= 2 * wave_cycles_ && 0.7 * score_ < sinus_score_)
      return true;
    const bool clear_p_waves = (score_ < 10 * units_ && wespq > 2.2) || (score_ < 20 * units_ && wespq > 7.5);
    return wave_cycles_ == 0 && !irregular_ && clear_p_waves;
  }

  /// In a regular rhythm, P waves that are too small to be measured seem to change although they don't.
  bool AreSmallPWavesHarmless() const {
    // The score allowed grows with the number of leads that add to it: 2.3 per unit for twelve
    // leads, 1.15 for six.
    if (waves_ != 0 || (LeadCount == 1 && SingleLeadNoise() >= 5)) return false;
    return (wespq < 0.4 && ArrhythmiaScore == 0 && score_ < 2.3 * units_ * LeadCount * (1.0 / 12)) ||
           (wespq < 0.3 && !irregular_ && score_ < 1.5F * units_ * LeadCount * (1.0F / 12));
  }

  bool IsIrregularWithoutPWaves() const {
    // A single lead can't overturn a negative verdict here, only confirm a positive one.
    if (wespq >= 0.4 || steady_leads_ != 0 || (LeadCount <= 1 && !fibrillates_)) return false;
    const auto shows_waves = [](int lead) { return EcgResult.LeadCodes[lead][EcgLeadCode::kFibrillation] > 0; };
    return ArrhythmiaScore != 0 ||
           (IntervalSpread().value_or(0) >= kLeastSpread && std::ranges::any_of(LeadsOfRecord(), shows_waves));
  }

  // ---- The findings

  void NameAtrialActivity() const {
    // With hardly any waves the verdict may end without a finding: a regular pulse with a mean
    // interval above 600 ms raises none.
    if (waves_ <= 2) {
      // Without waves a regular, calm pulse is left alone.
      const bool restless = ArrhythmiaScore != 0 || HasFewOrdinaryCycles() || counts_.ectopic > 2 * units_;
      if (restless || RecordMeanRR <= 150 || Found(RhythmFinding::kMigration)) Raise(RhythmFinding::kFibrillation);
    } else if (AtrialWaveRate <= kFastestAtrialTachycardia) {
      Raise(RhythmFinding::kAtrialTachycardia);
    } else if (LargestAtrialWaveAmplitude >= 9 && HasFlutterRate()) {
      RaiseFlutter(counts_);
    } else {
      Raise(RhythmFinding::kFibrillation);
    }
  }

  void ReviseFindings() const {
    // Applies whatever the verdict was: both means must be short, below 520 and 560 ms.
    const bool too_fast_for_migration = RecordMeanRR < 130 && RegularMeanRR < 140;
    if (Found(RhythmFinding::kMigration) && too_fast_for_migration) Raise(RhythmFinding::kFibrillation);

    if ((irregular_ || HasFewOrdinaryCycles()) && HasFlutterWaves() && 3 * waves_ > 10 * NonFlutterPAmplitudeSum) {
      RaiseDoubtfulAtrialWaves();
      Withdraw(RhythmFinding::kMigration);
    }

    // Periods of a block in fibrillating atria are chance.
    if (Found(RhythmFinding::kFibrillation) && (waves_ > kFaintWaves || wave_cycles_ > 0)) {
      // Runs last so that it also sees fibrillation raised above. Fibrillation without waves
      // leaves these findings alone.
      Withdraw(RhythmFinding::kMobitz1);
      Withdraw(RhythmFinding::kSinoatrialWenckebach);
    }
  }

  const CycleCounts& counts_;
  const int steady_leads_;
  const float score_;
  const float sinus_score_;
  const int cycles_;
  const int sinus_cycles_;
  const int wave_cycles_;
  // Read once at construction, so every step judges by the same values.
  const int waves_ = AtrialWaveAmplitudeSum;
  const bool irregular_ = IrregularRRFlag != 0;
  const float units_ = RecordTenSecondUnits;
  bool fibrillates_ = false;
};

}  // namespace

bool MayFibrillate(const CycleCounts& counts, const SteadyPWaves& steady) {
  if (PatientAge <= kOldestChild) return false;
  const bool no_waves = AtrialWaveAmplitudeSum == 0;

  const auto spread = IntervalSpread();
  // An unknown spread doesn't count as even, nor do too few pairs of ordinary cycles.
  const bool even = counts.ordinary_pairs > RecordTenSecondUnits && spread && *spread < kLeastSpread;
  const bool only_tremor = AtrialWaveRate > kFastestFlutter && steady.Amerc != 0;
  if (even && (no_waves || only_tremor)) return false;
  if (!no_waves) return true;

  // Reached only without atrial waves. A calm pulse has a mean interval above 600 ms; above 1200
  // ms it needs no strong P waves to be ruled out.
  const bool calm = RecordMeanRR > 150 && ArrhythmiaScore == 0 && counts.ectopic < 3;
  const bool strong_p_waves = !Found(RhythmFinding::kMigration) && wespq > 10;
  if (calm && (strong_p_waves || RecordMeanRR > 300)) return false;

  const bool slowed_by_block =
      FoundAnyOf({RhythmFinding::kCompleteAvBlock, RhythmFinding::kMobitz2}) && RecordMeanRR > 250;
  return !slowed_by_block;
}

void DecideFibrillation(const CycleCounts& counts, const SteadyPWaves& steady, const FibrillationEvidence& evidence) {
  FibrillationDecision(counts, steady, evidence).Decide();
}

}  // namespace ecg::rhythm
