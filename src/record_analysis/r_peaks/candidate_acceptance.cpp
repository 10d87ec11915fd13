#include "record_analysis/r_peaks/candidate_acceptance.h"

#include <cstdlib>

#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

/// The rules in their order; the first one that decides ends the judgement.
class CandidateJudgement {
 public:
  CandidateJudgement(const PeakSearch& search, const PreviousCandidate& previous, QrsCandidate& complex)
      : search_(search),
        previous_(previous),
        new_(complex),
        one_lead_(LeadCount == 1),
        peak_distance_(complex.peak - previous.peak),
        gap_(complex.onset - previous.end) {}

  Verdict Judge() {
    using Rule = Verdict (CandidateJudgement::*)();
    constexpr Rule kRules[] = {&CandidateJudgement::JudgeSecondFall, &CandidateJudgement::RejectSpike,
                               &CandidateJudgement::JudgeSize, &CandidateJudgement::JudgeBaselineStep};
    constexpr Rule kComparisons[] = {
        &CandidateJudgement::CompareInOneLead,   &CandidateJudgement::CompareWithWideTwin,
        &CandidateJudgement::CompareAtPrevious,  &CandidateJudgement::CompareCloseComplex,
        &CandidateJudgement::CompareLargeSwing,  &CandidateJudgement::RejectBluntAndWide,
        &CandidateJudgement::CompareNearComplex, &CandidateJudgement::JudgeSlopesInOneLead,
        &CandidateJudgement::TrimOnset,          &CandidateJudgement::RejectTWave,
    };
    for (const Rule rule : kRules) {
      if (const Verdict verdict = (this->*rule)(); verdict != Verdict::kOpen) return verdict;
    }
    if (!previous_.found_now) return Verdict::kAccepted;
    for (const Rule rule : kComparisons) {
      if (const Verdict verdict = (this->*rule)(); verdict != Verdict::kOpen) return verdict;
    }
    return Verdict::kAccepted;
  }

 private:
  static Verdict RejectIf(bool condition) { return condition ? Verdict::kRejected : Verdict::kOpen; }

  bool SmallerThanPrevious(double factor) const { return new_.swing < factor * previous_.swing; }

  // ---- The complex by itself

  /// In a record of one lead, a short fall within 120 ms of the previous peak is the same complex.
  Verdict JudgeSecondFall() {
    if (!one_lead_ || !previous_.exists || peak_distance_ > 30 || new_.trough - new_.peak >= 20) return Verdict::kOpen;
    if (previous_.swing >= new_.swing) return Verdict::kRejected;
    new_.onset = previous_.onset;
    return Verdict::kReplacesPrevious;
  }

  Verdict RejectSpike() {
    return RejectIf(IsSpike(new_.peak, new_.trough, new_.swing, new_.baseline_step != BaselineStep::kNone));
  }

  /// Small against the lead's beats.
  Verdict JudgeSize() {
    const int swing = new_.swing;
    const int level = search_.LeadAmplitudeLevel;
    const auto below = [&](double part_of_level, int limit) { return swing < part_of_level * level && swing < limit; };
    if (below(1 / 1.4, 15) || below(0.625, 18) || below(0.5, 25)) return Verdict::kRejected;
    if (one_lead_) return RejectIf(below(1 / 1.85, 50) && 3 * swing < new_.noise);
    return RejectIf(below(0.625, 26) || below(1 / 1.85, 50));
  }

  /// In a record of one lead, a step of the baseline that hardly rises before or behind its fall.
  Verdict JudgeBaselineStep() {
    if (!one_lead_ || new_.baseline_step == BaselineStep::kNone) return Verdict::kOpen;
    const int upstroke = new_.Upstroke();
    const int recovery = new_.Recovery();
    const bool no_upstroke = upstroke < 0.1 * new_.swing;
    const bool no_recovery = recovery < 0.15 * new_.swing;
    if (!no_upstroke && !no_recovery) return Verdict::kOpen;

    if (new_.baseline_step == BaselineStep::kStrong && no_upstroke && no_recovery) return Verdict::kRejected;
    const int step = new_.baseline_fall;
    if (upstroke < 0.6 * step && recovery < 0.6 * step) return Verdict::kRejected;
    return RejectIf(upstroke < step && recovery < step && new_.end - new_.onset > 60);
  }

  // ---- The complex beside the previous one

  Verdict CompareInOneLead() {
    if (!one_lead_) return Verdict::kOpen;
    const int swing = new_.swing;
    const int without_step = swing - new_.baseline_fall;
    const bool on_slope = new_.Upstroke() < 0.1 * swing && Fall(previous_.onset, new_.onset) > swing;
    const bool mostly_step = new_.baseline_step == BaselineStep::kStrong &&
                             std::abs(new_.baseline_fall) > search_.LeadAmplitudeLevel && swing < 25;
    const bool mostly_noise =
        (3 * swing < new_.noise && swing < 15) || (4 * without_step < new_.noise && without_step < 18);
    return RejectIf(on_slope || mostly_step || mostly_noise);
  }

  /// Two wide complexes of the same height, as in a fast ventricular rhythm.
  Verdict CompareWithWideTwin() {
    const bool twin = new_.Width() > 30 && previous_.trough - previous_.onset > 30 && Near() &&
                      std::abs(Fall(new_.peak, previous_.peak)) < 20 &&
                      std::abs(Fall(new_.trough, previous_.trough)) < 20 && new_.swing > 50 && new_.sharpness > 20;
    return twin ? Verdict::kAccepted : Verdict::kOpen;
  }

  /// A slow wave that begins where the previous complex ends is its T wave.
  Verdict CompareAtPrevious() {
    if (previous_.end + 2 < new_.onset) return Verdict::kOpen;
    const int fall_length = new_.trough - new_.peak;
    const bool slow = new_.baseline_step != BaselineStep::kNone ||
                      (fall_length > 30 && previous_.trough - previous_.peak < fall_length) || new_.Width() > 50 ||
                      (fall_length >= 20 && new_.peak - new_.onset > 25);
    if (!slow) return Verdict::kOpen;
    // The next complex may begin on its fall: the search goes on where that was last flat.
    for (int i = new_.trough - 5; i >= new_.peak; --i) {
      if (Fall(i, i + 5) >= 2) continue;
      new_.trough = i + 5;
      break;
    }
    return Verdict::kRejected;
  }

  Verdict KeepLarger() const {
    return new_.swing > 1.13 * previous_.swing ? Verdict::kReplacesPrevious : Verdict::kRejected;
  }

  Verdict CompareCloseComplex() {
    const bool close = gap_ < 35 && peak_distance_ < 50 && new_.baseline_step == BaselineStep::kNone;
    return close ? KeepLarger() : Verdict::kOpen;
  }

  Verdict CompareLargeSwing() {
    return new_.swing > 120 && new_.trough - previous_.trough < 40 ? KeepLarger() : Verdict::kOpen;
  }

  Verdict RejectBluntAndWide() { return RejectIf(new_.sharpness < 50 && new_.Width() > 65 && peak_distance_ < 70); }

  bool Near() const { return gap_ < 60 || peak_distance_ < 88; }

  /// So soon behind a complex there is either its T wave or an early beat. Always decides.
  Verdict CompareNearComplex() {
    if (!Near()) return Verdict::kOpen;
    if (LooksLikeTWave() || IsWaveOnStep()) return Verdict::kRejected;
    if (PreviousWasNoBeat()) return Verdict::kReplacesPrevious;

    const bool narrow = new_.Width() < 1.5 * previous_.width && new_.baseline_step == BaselineStep::kNone;
    if (narrow || new_.swing > 160 || new_.steepness > 120) return Verdict::kAccepted;

    if (one_lead_ && new_.steepness < 65 && new_.sharpness < 65 && IsWideForItsSwing()) return Verdict::kRejected;
    if (std::abs(new_.baseline_fall) > 0.7 * std::abs(new_.swing)) return Verdict::kRejected;
    return peak_distance_ < 50 ? Verdict::kReplacesPrevious : Verdict::kAccepted;
  }

  /// A T wave is blunt, and lower or wider than the complex before it.
  bool LooksLikeTWave() const {
    const int width = new_.Width();
    const int swing = new_.swing;
    const bool steep_and_large = new_.steepness >= 65 && !SmallerThanPrevious(1 / 1.4);
    const bool blunt = new_.sharpness < 45 || (new_.sharpness < 65 && width > 1.5 * previous_.width);
    if (steep_and_large || !blunt) return false;

    if (SmallerThanPrevious(1 / 1.4)) return true;
    if (width > 38 && swing < 200) return true;
    if (width > 30 && swing < 200 && gap_ < 50) return true;
    if (!one_lead_) return false;
    const bool wide_and_smaller = width > 1.4 * previous_.width && previous_.swing > swing;
    return wide_and_smaller && (width > 25 || (width > 20 && 2 * swing < previous_.noise));
  }

  bool IsWaveOnStep() const {
    const int width = new_.Width();
    const int step = std::abs(new_.baseline_fall);
    const int swing = std::abs(new_.swing);
    if (!one_lead_ || width <= 15 || new_.swing >= 40 || step <= 0.5 * swing) return false;
    return width > 20 || step > 0.8 * swing || peak_distance_ < 60;
  }

  /// In a record of one lead: the new complex keeps the rhythm, and the small previous one came in between.
  bool PreviousWasNoBeat() const {
    const int mean = search_.SingleLeadMeanRR;
    if (!one_lead_ || mean <= 0 || previous_.earlier_peak == 0) return false;
    const int interval = new_.peak - previous_.earlier_peak;
    if (interval <= 0.9 * mean || interval >= 1.2 * mean) return false;
    const bool noisy = 2 * previous_.swing < previous_.noise;
    return noisy || (previous_.swing < new_.swing && previous_.swing < 26);
  }

  bool IsWideForItsSwing() const {
    const int width = new_.Width();
    const int swing = new_.swing;
    return (width > 30 && swing < 100) || (width > 27 && swing < 40) || (width > 24 && swing < 35);
  }

  /// In a record of one lead, a complex at a usual distance passes when it is steep and bends sharply.
  Verdict JudgeSlopesInOneLead() {
    if (!one_lead_) return Verdict::kOpen;
    const int upstroke = new_.Upstroke();
    if (new_.swing < 15 && upstroke < 15) return Verdict::kRejected;

    const int depth = Fall(new_.onset, new_.trough);
    const int extreme = upstroke > depth ? new_.peak : new_.trough;
    const int mean = search_.SingleLeadMeanRR;
    const int distance = extreme - previous_.peak;
    if (distance <= 100 && (mean <= 0 || distance <= mean - 20)) return Verdict::kOpen;

    const WaveFlanks flanks =
        MeasureFlanks(new_.onset, new_.peak, new_.trough, new_.end, {upstroke, depth, new_.swing});
    const bool passes = flanks.Steepest() > 2.3 && flanks.SharpestBend() > 13;
    return passes ? Verdict::kAccepted : Verdict::kOpen;
  }

  /// A wide complex may have begun on a flat piece before its upstroke.
  Verdict TrimOnset() {
    int& onset = new_.onset;
    if (new_.Width() <= 30 && new_.Width() <= 1.5 * previous_.width) return Verdict::kOpen;
    while (onset < new_.peak - 4 && std::abs(Fall(onset, onset + 1)) < 2) onset += 1;
    while (onset < new_.peak - 5 && std::abs(Fall(onset, onset + 2)) < 4) onset += 2;
    return Verdict::kOpen;
  }

  /// At a slow rate the T wave comes later: up to 400 ms behind the previous peak a widened wave is taken for it, up to
  /// 500 ms only a very wide and low one.
  Verdict RejectTWave() {
    const int width = new_.Width();
    const int swing = new_.swing;
    const bool smaller = SmallerThanPrevious(1 / 1.3);
    const bool very_wide = width > 2 * previous_.width && width > 50;
    const bool low = swing < 100 && smaller;
    if (peak_distance_ < 125 && very_wide && low) return Verdict::kRejected;
    if (peak_distance_ >= 100) return Verdict::kOpen;
    if (new_.baseline_step == BaselineStep::kStrong) return Verdict::kRejected;
    const bool widened = width > 1.5 * previous_.width;
    const bool wide_for_its_height = (width > 38 && swing < 200) || (width > 25 && smaller);
    if (widened && wide_for_its_height) return Verdict::kRejected;
    const bool rather_flat = new_.steepness < 1.0 / 3 * previous_.swing && new_.baseline_step != BaselineStep::kNone;
    return RejectIf(one_lead_ && (SmallerThanPrevious(1.0 / 3) || rather_flat));
  }

  const PeakSearch& search_;
  const PreviousCandidate& previous_;
  QrsCandidate& new_;
  const bool one_lead_;
  const int peak_distance_;
  const int gap_;
};

}  // namespace

Verdict JudgeCandidate(const PeakSearch& search, const PreviousCandidate& previous, QrsCandidate& complex) {
  if (complex.rejected) return Verdict::kRejected;
  return CandidateJudgement(search, previous, complex).Judge();
}

}  // namespace ecg
