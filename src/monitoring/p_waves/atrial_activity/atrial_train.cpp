#include <algorithm>
#include <optional>

#include "base/rounding.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// Two waves that are alike and 120 to 300 ms apart, as 200 to 500 waves a minute are.
struct WavePair {
  int later;
  int earlier;
  /// The summed size of the other waves of their polarity between the earlier one and the QRS.
  int rivals;
};

/// The nearest earlier wave that makes a pair with this one. `rivals` are those between this one and the QRS.
std::optional<WavePair> FindPartner(const ListedWaves& waves, int later, int rivals) {
  const int size = waves.Size(later);
  const int largest_partner = std::max(2 * size, 24);
  const auto outweighs_rivals = [&](int partner_size) { return 1.65 * rivals < size + partner_size; };

  // The rivals only grow, and among ripples they soon are too much for any partner.
  for (int earlier = later + 1; earlier <= waves.Count() && outweighs_rivals(largest_partner); ++earlier) {
    const int distance = waves.Peak(later) - waves.Peak(earlier);
    if (distance >= Dur300) break;
    if (waves.Polarity(earlier) != waves.Polarity(later)) continue;
    const int partner_size = waves.Size(earlier);
    const bool like_size = partner_size > 2 && 2 * partner_size >= size && partner_size <= largest_partner;
    if (distance > Dur120 && outweighs_rivals(partner_size) && like_size) return WavePair{later, earlier, rivals};
    rivals += partner_size;
  }
  return std::nullopt;
}

/// The pair nearest to the QRS.
std::optional<WavePair> FindPair(const ListedWaves& waves, int p_amplitude) {
  // By polarity, the summed size of the waves between `later` and the QRS.
  Table<int, kDownwards, kUpwards> passed_sizes{};
  for (int later = 1; later < waves.Count(); ++later) {
    const int size = waves.Size(later);
    int& rivals = passed_sizes[waves.Polarity(later)];
    const bool has_size_of_p = size > 2 && 2 * size > p_amplitude && (size < 2 * p_amplitude || size < 25);
    if (has_size_of_p) {
      if (const std::optional<WavePair> pair = FindPartner(waves, later, rivals)) return pair;
    }
    rivals += size;
  }
  return std::nullopt;
}

/// Follows the rhythm of a pair backwards through the segment, and sums the amplitudes that speak for and against it.
class Train {
 public:
  Train(const ListedWaves& waves, WavePair pair, int p_polarity)
      : waves_(waves),
        polarity_(waves.Polarity(pair.later)),
        mean_(RoundedHalf(waves.Size(pair.later) + waves.Size(pair.earlier))),
        period_(waves.Peak(pair.later) - waves.Peak(pair.earlier)) {
    kept_ = std::min(waves.Size(pair.later), mean_) + std::min(waves.Size(pair.earlier), mean_);
    const int unevenness = Unevenness(pair.later, pair.earlier);
    foreign_ = Matters(unevenness) ? unevenness : pair.rivals;
    intervals_.Add(period_);

    for (int wave = pair.earlier; wave < waves.Count(); ++wave) {
      if (IsLikeTrain(wave)) {
        wave = FollowChain(wave);
      } else {
        CountStranger(wave, p_polarity);
      }
    }
  }

  bool Convinces() const { return kept_ > 7 && kept_ > foreign_; }
  int Amplitude() const { return kept_; }
  int Length() const { return intervals_.count + 1; }
  const ValueSum& Intervals() const { return intervals_; }

 private:
  bool Matters(int amplitude) const { return amplitude > 0.65 * mean_; }
  int Unevenness(int one, int other) const {
    return std::abs(waves_.Size(one) - mean_) + std::abs(waves_.Size(other) - mean_);
  }
  bool IsLikeTrain(int wave) const {
    const int size = waves_.Size(wave);
    return waves_.Polarity(wave) == polarity_ && size > 2 && size > 0.6 * mean_ && size < 1.8 * mean_;
  }

  void CountStranger(int wave, int polarity) {
    if (waves_.Polarity(wave) == polarity && Matters(waves_.Size(wave))) foreign_ += waves_.Size(wave);
  }

  /// Returns the wave where the chain breaks off, which counts against the train.
  int FollowChain(int link) {
    for (int wave = link + 1; wave <= waves_.Count(); ++wave) {
      const int distance = waves_.Peak(link) - waves_.Peak(wave);
      if (distance >= period_ + Dur50) break;
      if (!IsLikeTrain(wave) || distance <= period_ - Dur50 || distance <= Dur120) {
        CountStranger(wave, polarity_);
        continue;
      }
      intervals_.Add(distance);
      kept_ += std::min(waves_.Size(wave), mean_);
      if (Matters(Unevenness(link, wave))) foreign_ += Unevenness(link, wave);
      link = wave;
    }
    foreign_ += waves_.Size(link);
    return link;
  }

  const ListedWaves& waves_;
  const int polarity_;
  const int mean_;
  const int period_;
  int kept_ = 0;
  int foreign_ = 0;
  ValueSum intervals_;
};

}  // namespace

bool LeadActivity::FindAtrialTrain() {
  if (waves_.Count() < 3) return false;
  const std::optional<WavePair> pair = FindPair(waves_, p_wave_.MainAmplitude);
  if (!pair) return false;
  const Train train(waves_, *pair, p_wave_.polarity);
  if (!train.Convinces()) return false;

  if (train.Length() > 2) {
    findings_.AtrialTrainMax = std::max(findings_.AtrialTrainMax, train.Amplitude());
    LeadAtrialTrain[lead_] = train.Length();
  } else {
    // Two waves could be U and P. They pass when the earlier one is too late for U, in a patient known for flutter.
    const bool too_late_for_u = waves_.End(pair->earlier) > SegmentStart + Dur200;
    if (!too_late_for_u || !AtrialTrainsAreFrequent()) return false;
  }

  ranking_.Add(train.Amplitude());
  intervals_ = train.Intervals();
  LeadPCandidate[lead_] = 1;
  LeadPValid[lead_] = 1;
  return true;
}

}  // namespace ecg::atrial
