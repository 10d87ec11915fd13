#include <chrono>
#include <cmath>
#include <string>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/report_lines.h"
#include "conclusions/report_messages.h"
#include "recording/text_tables.h"

namespace ecg::conclusion {
namespace {

/// "dd.mm.yyyy" of so many days since 30 December 1899; empty when that is no date.
std::string ShortDate(double days_since_1899) {
  using namespace std::chrono;
  if (!(std::abs(days_since_1899) < 3e6)) return {};
  const year_month_day date(sys_days(1899y / December / 30) + days(static_cast<int>(days_since_1899)));
  const auto two_digits = [](unsigned number) { return std::to_string(number / 10) + std::to_string(number % 10); };
  return two_digits(unsigned{date.day()}) + "." + two_digits(unsigned{date.month()}) + "." +
         std::to_string(int{date.year()});
}

/// The width is that of the number without its sign.
void WriteChange(const std::string& label, int parameter, int width, int decimals) {
  const float change = ValueChange(kRecordRow, parameter);
  if (change == 0) return;
  ReportText(label);
  if (change > 0) ReportText("+");
  ReportText(FloatToPaddedStr(change > 0 ? width : width + 1, decimals, change));
}

bool MeasuredInBoth(int parameter) {
  return ValueNow(kRecordRow, parameter) > 0 && ValueBefore(kRecordRow, parameter) > 0;
}

}  // namespace

void ReportIntervalChanges() {
  ReportLine("8");
  ReportLine("3");
  ReportLine(std::string(12, ' ') + TextOf(AnalysisMessages, kComparedWithMessage) +
             IntToPaddedStr(PreviousEcgNumber, 0) + "  от " + ShortDate(PreviousEcgDate));
  TConclLogger::ConclMarkZero(ONEECG);

  if (MeasuredInBoth(EcgParameter::kPq)) {
    WriteChange("PQ ", EcgParameter::kPq, 4, 2);
    if (MeasuredInBoth(EcgParameter::kPDuration)) WriteChange("   P ", EcgParameter::kPDuration, 4, 2);
  }
  WriteChange("   QRS ", EcgParameter::kQrs, 4, 2);
  WriteChange("   QT ", EcgParameter::kQt, 4, 2);
  WriteChange("   QTc ", EcgParameter::kQtc, 0, 3);
  WriteChange("   " + TextOf(AnalysisMessages, kHeartRateMessage) + " ", EcgParameter::kHeartRate, 2, 0);
  if (std::abs(ValueChange(kRecordRow, EcgParameter::kAxis)) > 2) {
    WriteChange(TextOf(AnalysisMessages, kAxisMessage), EcgParameter::kAxis, 2, 0);
  }
  ReportLine();
  TConclLogger::ConclMarkOne(ONEECG);
}

}  // namespace ecg::conclusion
