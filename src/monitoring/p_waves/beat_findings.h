#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg::atrial {

// What the phases of AnalyzeComplexPWaves (analysis_phases.h) hand on to each other. It lives for one call; what the
// wave search or a later call needs too is in lead_waves.h, and the units are the same as there.

inline constexpr int kMaxExtraCandidates = 3;

/// A wave like a P wave, long before the lead's own one: perhaps an atrial beat that was not conducted.
struct ExtraCandidate {
  /// Without a sign; 0 = the wave doesn't stand out enough and was dropped.
  int Amplitude = 0;
  /// Largest change within 20 ms, and the smaller of its flanks.
  int Steepness = 0;
  int SmallerSide = 0;
  int Start = 0;
  int End = 0;
  /// Its number in the lead's list.
  int Wave = 0;
  /// It points down in a lead with an upright sinus P wave.
  bool Inverted = false;
  /// The candidates of other leads at the same time: their number, their summed amplitude, and which leads have one.
  int MatchCount = 0;
  int MatchAmplitudeSum = 0;
  Table<bool, 1, kMaxLeads> CandidateCoincidence{};
};

struct BeatFindings {
  // ---- From the P types and the recent beats

  /// How well the lead tells the P types apart; 1 on average.
  Table<float, 1, kMaxLeads> LeadRowDistanceRatio{};
  /// Size of the largest P wave that the lead is known to have.
  Table<int, 1, kMaxLeads> LeadRefPAmplitude{};
  /// Noise between the beats of the last three seconds.
  Table<int, 1, kMaxLeads> LeadRecentWaveActivity{};

  // ---- PQ

  /// The beat's PQ doesn't rest on a clean group of leads.
  bool PQDoubtful = false;
  /// P duration of the lead that matches the current P type best; 0 = none.
  int BestLeadPDuration = 0;

  // ---- The other atrial waves

  /// Summed amplitude of the strongest regular train of three waves or more in any lead.
  int AtrialTrainMax = 0;
  /// Mean distance between the lead's atrial waves; 0 = none.
  Table<int, 1, kMaxLeads> LeadAtrialInterval{};
  /// [lead][slot], backwards in time.
  Table<ExtraCandidate, 1, kMaxLeads, 1, kMaxExtraCandidates> ExtraCandidates{};
  Table<int, 1, kMaxLeads> ExtraCandidateCount{};
  /// The candidate that most leads confirm, and its lead. Without one the lead is 0, and so is all of the candidate.
  ExtraCandidate BestCandidate;
  int BestCandidateLead = 0;

  // ---- The leads that agree on the P wave

  /// The part of AgreeingPAmplitudeSum from leads whose P wave clearly exceeds their other waves.
  int ClearPAmplitude = 0;
  /// A group of leads agrees on PQ, and their P waves have no unusual notches.
  bool PQGroupNotNotched = false;
  /// LeadRowDistanceRatio summed over the valid leads, and LeadPAmplitude over those of them that have a PQ.
  float PLeadWeight = 0;
  int PAmplitudeTotal = 0;
};

}  // namespace ecg::atrial
