#include <algorithm>
#include <cstdlib>

#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_limits.h"

namespace ecg::atrial::lead_search {
namespace {

/// `difference` is that between the flanks. The higher a wave is, the more alike they have to be.
bool IsLopsided(int smaller_flank, int difference) {
  return 0.2 * difference > smaller_flank || (0.3 * difference > smaller_flank && difference >= 5) ||
         (0.8 * difference > smaller_flank && difference >= 10) ||
         (difference > 0.55 * smaller_flank && difference > 20);
}

/// Goes back from the QRS. The further away a wave lies, the better its reasons have to be to become a candidate.
class CandidateRanking : SearchedLead {
 public:
  explicit CandidateRanking(const SearchedLead& searched) : SearchedLead(searched) {}

  MainWaveCandidates Run() {
    for (int number = 1; number <= segment_wave_count && waves[number].WaveOnsetDistance <= Dur500; ++number) {
      if (DurationOf(waves[number]) <= 0) continue;
      const float steepness = DescribeShape(number);
      if (MayBePWave(waves[number], steepness)) Rank(number, steepness);
    }
    return ranked_;
  }

 private:
  /// The larger one of the best positive and the best negative wave.
  struct Favourite {
    int wave = 0;
    int size = 0;
    float steepness = 0;
  };

  // ---- Shape

  /// Sets WaveHeight and WaveIrregularFlag, and returns the mean slope of the flanks.
  float DescribeShape(int number) {
    LeadWave& wave = waves[number];
    const int up = std::abs(Rise(wave));
    const int down = std::abs(Fall(wave));
    const int duration = DurationOf(wave);
    const auto steepness = static_cast<float>(SteepnessOf(up + down, duration));
    const bool is_spiky = (steepness > 1.8 && duration < Dur100) || (steepness > 1.0F && duration < Dur60);
    wave.WaveHeight = std::min(up, down);
    wave.WaveIrregularFlag = IsLopsided(wave.WaveHeight, std::abs(down - up)) || (is_spiky && IsInOscillation(number));
    return steepness;
  }

  bool IsInOscillation(int number) const {
    const auto is_near = [&](int other) { return std::abs(waves[number].WavePeak - waves[other].WavePeak) <= Dur100; };
    return (number > 2 && is_near(number - 2)) || (number <= segment_wave_count - 2 && is_near(number + 2));
  }

  // ---- Acceptance

  bool MayBePWave(const LeadWave& wave, float steepness) const {
    if (wave.WaveOnsetDistance <= Dur200 || wave.WaveOnsetDistance <= MaxReferencePQ + Dur60) return true;
    const bool lacks_good_candidate = favourite_.wave == 0 || last_is_irregular_;
    if (lacks_good_candidate && steepness > 0.25F && IsNoPartOfRepolarization(wave, steepness)) return true;
    if (favourite_.wave == 0) return false;
    return BeatsLateFavourite(wave, steepness) || OutgrowsFavourite(wave, steepness) || AloneHasSinusSize(wave) ||
           LevelsBestPositiveWave(wave);
  }

  bool IsNoPartOfRepolarization(const LeadWave& wave, float steepness) const {
    if (wave.WaveOnsetDistance <= Dur300 || wave.WaveOnset - SegmentStart > Dur80) return true;

    const FormRecord& form = FormTable[CurrentForm];
    const int u_duration = form.SetC[lead][kUElement];
    if (u_duration > Dur60 && SegmentStart + u_duration < wave.WavePeak) return true;

    const LeadElements& beat = CurrentComplex().SetA[lead];
    const bool exceeds_u_wave = wave.WaveAmplitude > 1.5 * form.SetA[lead][kUElement];
    const bool exceeds_half_of_t_wave =
        2 * std::abs(wave.WaveAmplitude) > std::max(std::abs(beat[kFirstTElement]), std::abs(beat[kSecondTElement]));
    return wave.WavePeak > SegmentStart + Dur50 && steepness > 0.4 && (exceeds_u_wave || exceeds_half_of_t_wave);
  }

  /// The favourite begins too near to the QRS for a P wave that is conducted.
  bool BeatsLateFavourite(const LeadWave& wave, float steepness) const {
    const int favourite_pq = waves[favourite_.wave].WaveOnsetDistance;
    return (favourite_pq <= Dur60 && wave.WaveAmplitude > 0.5 * favourite_.size) ||
           (favourite_pq <= Dur90 && wave.WaveAmplitude > 1.5 * favourite_.size && steepness > 0.3);
  }

  bool OutgrowsFavourite(const LeadWave& wave, float steepness) const {
    if (steepness <= 0.4 && steepness <= favourite_.steepness) return false;

    const PReference& reference = CurrentPReference();
    const auto is_weak = [&](int size, int usual) { return size < favourite_.size || size < 0.5 * usual; };
    const bool candidates_are_weak = is_weak(ranked_.BestPositiveAmplitude, reference.RefPositive[lead]) &&
                                     is_weak(-ranked_.BestNegativeAmplitude, reference.RefNegative[lead]);
    if (wave.WaveAmplitude > 1.5 * favourite_.size && candidates_are_weak) return true;

    const bool is_next_to_favourite = wave.WaveOnsetDistance - waves[favourite_.wave].WaveOnsetDistance < Dur125;
    return is_next_to_favourite && wave.WaveOnset - SegmentStart > Dur80 && wave.WaveAmplitude > 1.3 * favourite_.size;
  }

  bool AloneHasSinusSize(const LeadWave& wave) const {
    const int sinus = PReferenceTable[kSinusP].RefPositive[lead];
    const bool favourite_is_too_small = ranked_.BestPositiveAmplitude < 10 &&
                                        -ranked_.BestNegativeAmplitude < favourite_.size &&
                                        ranked_.BestPositiveAmplitude < 0.4 * sinus;
    return favourite_is_too_small && sinus > 10 && wave.WaveAmplitude > 0.75 * sinus;
  }

  /// The only candidate so far ends far from the level at which it begins, and together with this wave it would not:
  /// the two may be the phases of one P wave.
  bool LevelsBestPositiveWave(const LeadWave& wave) const {
    if (ranked_.SecondPositiveWave != 0 || ranked_.BestNegativeWave != 0) return false;
    const LeadWave& best = waves[ranked_.BestPositiveWave];
    if (best.WavePeak - wave.WaveOnset >= Dur150) return false;

    const float slope = signal.Slope(best.WaveOnset, best.WaveEnd);
    const bool is_tilted =
        slope > AmplitudeLimit4 || slope < -1.5F || (slope < -AmplitudeLimit4 && best.WaveOnset - SegmentStart > Dur25);
    return is_tilted && std::abs(ChordSlope(wave.WaveOnset, best.WaveEnd)) < std::abs(slope);
  }

  // ---- Ranking

  bool IsIrregular(int number) const { return waves[number].WaveIrregularFlag > 0; }

  /// Tells whether a wave takes a place from its holder (0 = none). An irregular wave never ousts a regular one.
  bool Ousts(int number, int holder, int holder_amplitude) const {
    return waves[number].WaveAmplitude >= holder_amplitude &&
           (holder == 0 || !IsIrregular(number) || IsIrregular(holder));
  }

  void Rank(int number, float steepness) {
    const LeadWave& wave = waves[number];
    const int best = ranked_.BestPositiveWave;
    const bool has_better_shape = best > 0 && IsIrregular(best) && !IsIrregular(number) && wave.WaveAmplitude > 0 &&
                                  2 * wave.WaveHeight > waves[best].WaveHeight;

    if (has_better_shape || Ousts(number, best, ranked_.BestPositiveAmplitude)) {
      if (best > 0 && !IsIrregular(best)) SetSecondPositive(best);
      ranked_.BestPositiveWave = number;
      ranked_.BestPositiveAmplitude = wave.WaveAmplitude;
      OfferAsFavourite(number, steepness, -ranked_.BestNegativeAmplitude);
    } else if (Ousts(number, ranked_.SecondPositiveWave, ranked_.SecondPositiveAmplitude)) {
      SetSecondPositive(number);
    } else if (wave.WaveAmplitude < ranked_.BestNegativeAmplitude) {
      ranked_.BestNegativeWave = number;
      ranked_.BestNegativeAmplitude = wave.WaveAmplitude;
      OfferAsFavourite(number, steepness, ranked_.BestPositiveAmplitude);
    }
    if (IsAmong(number, ranked_)) last_is_irregular_ = IsIrregular(number);
  }

  void SetSecondPositive(int number) {
    ranked_.SecondPositiveWave = number;
    ranked_.SecondPositiveAmplitude = waves[number].WaveAmplitude;
  }

  /// `opposite_size` is that of the best wave of the other direction.
  void OfferAsFavourite(int number, float steepness, int opposite_size) {
    const int size = std::abs(waves[number].WaveAmplitude);
    if (size >= opposite_size) favourite_ = {number, size, steepness};
  }

  MainWaveCandidates ranked_;
  Favourite favourite_;
  /// Of the wave that last became a candidate.
  bool last_is_irregular_ = false;
};

}  // namespace

MainWaveCandidates RankCandidates(const SearchedLead& searched) { return CandidateRanking(searched).Run(); }

}  // namespace ecg::atrial::lead_search
