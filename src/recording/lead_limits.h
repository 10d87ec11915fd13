#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// Limits for counts of leads and for sums over all leads. They follow the recorder's number of leads, so that a rule
// asks the same of 3 leads as of 12, and stay as they are when some unusable leads are taken out. Where most are taken
// out, or all but one, they follow the number of those that are left.
//
// The number in a name is the value with 12 leads. From 3 to 11 leads the limits grow evenly with each lead, and most
// do so up to 12. One and two leads have values of their own.

// ---- How many leads have to agree

/// A few leads: one with 6 leads or more, else none.
RECORDED(SmallInt) LeadQuorumMin;
/// A third of the leads, but 3 of 12; none with 1 or 2 leads.
RECORDED(SmallInt) LeadQuorum;
/// The same, but at least one.
RECORDED(SmallInt) RescanQuorum;
/// Two thirds of the leads. Here and in ClassQuorum it is half of a single lead, which has to be able to exceed it.
RECORDED(Single) LeadQuorumMajor;
/// As LeadQuorumMin and LeadQuorum, for the classification of beats; but one of 2 leads, and 4 of 12.
RECORDED(SmallInt) ClassQuorumMin;
RECORDED(Single) ClassQuorum;
/// Two thirds of the leads as a fraction, for scores that grow with every lead.
RECORDED(Single) WeakLeadScoreLimit;
/// The number of leads, but 10 with 12 leads.
RECORDED(Single) LeadFactor10;

// ---- Sums over the leads

/// How far the waves of a beat have changed (classifier/beat_evidence.h).
RECORDED(SmallInt) ClassLimit16;
RECORDED(SmallInt) ClassLimit20;
RECORDED(SmallInt) ClassLimit24;
RECORDED(SmallInt) ClassLimit36;
RECORDED(SmallInt) ClassLimit48;
RECORDED(SmallInt) ClassLimit60;

/// Amplitudes and noise in signal units, and scores of a comparison.
RECORDED(SmallInt) ScaledLimit80;
RECORDED(SmallInt) ScaledLimit100;
RECORDED(SmallInt) ScaledLimit120;
RECORDED(SmallInt) ScaledLimit160;
RECORDED(SmallInt) ScaledLimit320;
RECORDED(SmallInt) ScaledLimit400;
RECORDED(SmallInt) ScaledLimit480;
RECORDED(SmallInt) ScaledLimit640;
RECORDED(SmallInt) ScaledLimit800;
/// Noise of a complex: 100 for each lead.
RECORDED(SmallInt) NoiseLimit;
/// Activity between two beats.
RECORDED(SmallInt) ActivityLimit;
RECORDED(SmallInt) ScaledLimit3200;

// ---- P waves

/// Weight of the leads in which a P wave was found.
RECORDED(Single) PWaveFactor;
/// Heights of the P wave's phases, and by how much they differ from a P type: sums over the leads in signal units. With
/// 12 leads they are those of 9.
RECORDED(SmallInt) PWaveLimit27;
RECORDED(SmallInt) PWaveLimit30;
RECORDED(SmallInt) PWaveLimit36;
RECORDED(SmallInt) PWaveLimit45;
RECORDED(SmallInt) PWaveLimit60;
RECORDED(SmallInt) PWaveLimit75;

// ---- Atrial waves

/// Heights of P waves and of other atrial waves, likewise.
RECORDED(SmallInt) BlockLimit18;
RECORDED(SmallInt) BlockLimit24;
RECORDED(SmallInt) BlockLimit30;
RECORDED(SmallInt) BlockLimit60;

// ---- Comparison of QRS complexes and forms

/// Scores of a comparison. With 12 leads they are about those of 9 or 10.
RECORDED(SmallInt) RecentMatchLimit230;
RECORDED(SmallInt) RecentMatchLimit450;
RECORDED(SmallInt) PatternLimit165;
RECORDED(SmallInt) PatternLimit230;
RECORDED(SmallInt) FormMatchLimit330;

/// Scores that grow by only a twentieth with each lead above 3.
RECORDED(SmallInt) MatchLimit29;
RECORDED(SmallInt) MatchLimit58;
RECORDED(SmallInt) MatchLimit116;
RECORDED(SmallInt) MatchLimit145;
RECORDED(SmallInt) MatchLimit174;
RECORDED(SmallInt) MatchLimit232;
RECORDED(SmallInt) MatchLimit290;
/// By how much one score has to exceed another; 435 with 12 leads.
RECORDED(SmallInt) MatchScoreMargin;
RECORDED(SmallInt) MatchLimit580;

// ---- Slopes

/// Slopes of the baseline before a QRS complex, in signal units per 5 ms, up to which it still counts as flat enough
/// for a P wave. They depend on the description's amplitude class (VHFlag), not on the leads. The rules use only the
/// two widest.
RECORDED(Single) AmplitudeLimit1;
RECORDED(Single) AmplitudeLimit2;
RECORDED(Single) AmplitudeLimit3;
RECORDED(Single) AmplitudeLimit4;

/// Sets all of them for a number of leads and an amplitude class. For a number outside 1..12 the limits of the leads
/// stay as they are.
void SetLeadLimits(int lead_count, int amplitude_class);

}  // namespace ecg
