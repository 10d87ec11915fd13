/*
 * Checks when IsStimulusArtefact takes a complex for the trace of a stimulus and not for a
 * heartbeat. Each case starts from StartDoubtfulComplex, which passes as a heartbeat, and then
 * alters the width, the intervals, the movement of the leads or the stimulus history. Many cases
 * lie just on either side of a limit, so a shifted threshold shows up in one of them.
 */
#include "monitoring/pacing/paced_window.h"

namespace ecg::pacing {
namespace {

// A lead counts as moving from a swing of 30 on, while 29 is too little.
void Swing(int lead, int size) { PortionSignalWindow[lead][CurrentComplex().WavePoints[lead][kSPoint]] = -size; }
void SetWidth(int width) { CurrentComplex().QrsEnd = 1400 + width, CurrentComplex().Measures[kQrsMeasure] = width; }
// A complex is early in comparison with the interval after it: 174 before 200 is early, 175 is
// not.
void SetIntervals(int own, int next) { CurrentComplex().RR = own, LatestComplex().RR = next; }
void SetLeadWidths(int first, int second, int third) {
  SetIntervals(150, 200);
  int lead = 0;
  // Leads are numbered from 1, hence the increment before the use.
  for (const int width : {first, second, third}) CurrentComplex().SetB[++lead][kQrsEndElement] = width;
}

/// A complex of no known form. Only its first lead moves behind the stimulus.
void StartDoubtfulComplex() {
  StartPacemakerWindow(3);
  driver::MakeFormless(kCurrentComplex);
  Swing(1, 30);
}

TEST(StimulusArtefact, SpikeOrHeartbeat) {
  // The onset lies at 1400. A last stimulus at 1200 is 200 samples back and makes the narrow
  // complex an artefact, while one at 1175 is 225 back and leaves it a heartbeat. With an open
  // pacing list, even a complex without movement is kept.
  ExpectCases<bool>(
      StartDoubtfulComplex, [] { return IsStimulusArtefact(kCurrentComplex); },
      {
          {"wide and on time", [] {}, false},
          {"no lead moves", [] { Swing(1, 29); }, true},
          {"but it has the main form", [] { Swing(1, 0), CurrentComplex().MatchStatus = kCurrentFormMatch; }, false},
          {"it ends with the known spike",
           [] { CurrentComplex().WavePoints[1][kQrsEndPoint] = 1415, PTemplates.PTemplateWidths[1][2] = 8; }, true},
          {"brief", [] { SetWidth(11); }, true},
          {"brief, but most leads move", [] { SetWidth(11), Swing(2, 30); }, false},
          {"brief, but no lead can tell", [] { SetWidth(11), CurrentComplex().LeadCodes.Fill(kUnsteadyLead); }, false},
          {"narrow and early", [] { SetWidth(15), SetIntervals(174, 200); }, true},
          {"narrow", [] { SetWidth(15), SetIntervals(175, 200); }, false},
          {"early with the atrial shape",
           [] { SetWidth(17), SetIntervals(174, 200), CurrentComplex().PTemplateChoice[2] = kAtrialSpike; }, true},
          {"the next begins within it", [] { LatestComplex().Onset = 1421; }, true},
          {"due within an ordinary interval", [] { SetWidth(15), SetIntervals(180, 30), LastStimulusPosition = 1200; },
           true},
          {"not due", [] { SetWidth(15), SetIntervals(180, 30), LastStimulusPosition = 1175; }, false},
          {"two narrow leads", [] { SetLeadWidths(16, 9, 9); }, true},
          {"and a wide one", [] { SetLeadWidths(17, 9, 9); }, false},
          {"and a dead one", [] { SetLeadWidths(16, 9, 9), LatestComplex().DroppedLeadCount = 1; }, false},
          {"before the pacemaker is due", [] { SetLeadWidths(16, 9, 9), LastStimulusPosition = 1225; }, false},
          {"one narrow lead", [] { SetLeadWidths(16, 9, 10); }, false},
          {"and a missing one", [] { SetLeadWidths(16, 9, 10), CurrentComplex().LeadCodes[3] = kMissingLead; }, true},
          {"not in the recorder's list", [] { Swing(1, 0), PacingFileOpen = 1; }, false},
      });
}

}  // namespace
}  // namespace ecg::pacing
