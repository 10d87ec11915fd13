// From the points of the search to WaveSearchResult. Element e of its sets measures the wave at point e.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"

namespace ecg::wave_search {
namespace {

void StorePoints(const WaveSearchState& qrs, WavePointTable& points) {
  points.Fill(kNoPosition);
  points[kOnsetPoint] = qrs.Onset;
  points[kQPoint] = qrs.Q;
  points[kRPoint] = qrs.R;
  points[kSPoint] = qrs.S;
  points[kSecondRPoint] = qrs.SecondR;
  points[kSecondSPoint] = qrs.SecondS;
  points[kQrsEndPoint] = qrs.QrsEnd;
  points[kFirstTPoint] = qrs.TPeak;
  points[kTEndPoint] = qrs.TEnd;
  points[kTopPoint] = qrs.Top;
  points[kBottomPoint] = qrs.Bottom;
  points[kNotchPoint] = qrs.Notch;
}

/// A wave ends where the signal crosses the onset level on its way to the next one; the last one ends with the QRS.
int EndOfWave(const WaveSearchState& qrs, const WavePointTable& points, int wave, int polarity) {
  for (int next = wave + 1; next <= kSecondSPoint; ++next) {
    int end = points[next];
    if (!IsPosition(end)) continue;
    while (end > points[wave] + 1 && polarity * qrs.Height(end) < 0) --end;
    return end;
  }
  return qrs.QrsEnd;
}

int WidthAtHalfAmplitude(const WaveSearchState& qrs, int begin, int tip, int end, int polarity) {
  const int half = RoundHalfEven(0.5 * (polarity * qrs.Height(tip)));
  while (begin + 1 < tip && polarity * qrs.Rise(begin + 1, tip) > half) ++begin;
  while (end - 1 > tip && polarity * qrs.Rise(end - 1, tip) > half) --end;
  return end - begin;
}

void MeasureWaves(const WaveSearchState& qrs, WaveSearchRecord& result) {
  int begin = qrs.Onset;
  for (int wave = kQElement; wave <= kSecondSElement; ++wave) {
    const int tip = result.Points[wave];
    if (!IsPosition(tip)) continue;
    const int polarity = wave == kRElement || wave == kSecondRElement ? kUpwards : kDownwards;
    const int end = EndOfWave(qrs, result.Points, wave, polarity);
    result.SetA[wave] = polarity * qrs.Height(tip);
    result.SetB[wave] = end - begin;
    result.SetC[wave] = WidthAtHalfAmplitude(qrs, begin, tip, end, polarity);
    begin = end;
  }
}

void MeasureLandmarks(const WaveSearchState& qrs, WaveSearchRecord& result) {
  for (const int element : {kQrsEndElement, kTEndElement, kTopElement, kBottomElement, kNotchElement}) {
    const int position = result.Points[element];
    if (!IsPosition(position)) continue;
    result.SetA[element] = element == kBottomElement ? qrs.Depth(position) : qrs.Height(position);
    result.SetB[element] = position - qrs.Onset;
  }
  result.SetC[kTopElement] = result.SetC[qrs.Top == qrs.R ? kRElement : kSecondRElement];
  result.SetC[kBottomElement] = result.SetC[qrs.Bottom == qrs.S ? kSElement : kSecondSElement];
  result.SetC[kNotchElement] = qrs.ExcursionWidth;

  result.SetA[kSwingElement] = qrs.MainSwing;
  result.SetC[kSwingElement] = qrs.SwingDuration;
  if (qrs.SwingDuration > 0) {
    result.SetB[kSwingElement] = RoundHalfEven(static_cast<double>(qrs.MainSwing) / qrs.SwingDuration * RateFactor);
  }
}

/// A depressed ST segment doesn't make S deeper: the last trough is then measured from the QRS end.
void AllowForStDepression(const WaveSearchState& qrs, WaveSearchRecord& result) {
  const int last = IsPosition(qrs.SecondS) ? kSecondSElement : kSElement;
  const int trough = result.Points[last];
  if (qrs.Height(qrs.QrsEnd) >= 0 || !IsPosition(trough)) return;
  result.SetA[last] = std::max(0, qrs.Rise(trough, qrs.QrsEnd));
  if (trough == qrs.Bottom) result.SetA[kBottomElement] = result.SetA[last];
}

/// A wave needs a size in its own direction and a width; a landmark only has to lie behind the onset.
void ClearDegenerateElements(WaveSearchRecord& result) {
  for (int element = kQElement; element <= kNotchElement; ++element) {
    const bool is_landmark = element == kQrsEndElement || element == kTEndElement || element == kNotchElement;
    if (result.SetB[element] > 0 && (is_landmark || (result.SetA[element] > 0 && result.SetC[element] > 0))) continue;
    result.SetA[element] = 0;
    result.SetB[element] = 0;
    result.SetC[element] = 0;
  }
}

}  // namespace

Phase WaveSearch::AssembleResult() {
  if (IsPosition(SecondR) && IsPosition(S)) MergeNotchedWaves();
  if ((Top != R && Top != SecondR) || (Bottom != S && Bottom != SecondS)) {
    CapGrade(kDoubtfulLead);
    Top = R;
    Bottom = S;
  }

  WaveSearchRecord& result = WaveSearchResult;
  StorePoints(*this, result.Points);
  result.SetA.Fill(0);
  result.SetB.Fill(0);
  result.SetC.Fill(0);
  MeasureWaves(*this, result);
  MeasureLandmarks(*this, result);
  AllowForStDepression(*this, result);
  ClearDegenerateElements(result);
  return Phase::kDone;
}

/// Two peaks, or two troughs, are one notched wave unless the signal crosses the onset level between them.
void WaveSearch::MergeNotchedWaves() {
  if (Height(S) >= 0) {
    const bool is_second_higher = Rise(R, SecondR) > 0;
    Notch = is_second_higher ? R : SecondR;
    ExcursionWidth = (is_second_higher ? S - R : SecondR - S) + 2;
    if (is_second_higher) R = SecondR;
    S = SecondS;
  } else if (IsPosition(SecondS) && Height(SecondR) <= 0) {
    const bool is_second_deeper = Fall(S, SecondS) > 0;
    Notch = SecondR;
    ExcursionWidth = (is_second_deeper ? SecondR - S : SecondS - SecondR) + 2;
    if (is_second_deeper) S = SecondS;
  } else {
    return;
  }
  DropSecondPair();
  Top = R;
  Bottom = S;
}

}  // namespace ecg::wave_search
