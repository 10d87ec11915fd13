/*
 * Checks that clearing a form empties every store that holds something about it: its record,
 * histograms, saved descriptor, conduction link and waveform. UseForm first puts a value that
 * differs from the cleared state into each of them. The resets are then tried on all forms, with
 * and without sparing the main forms and the P references.
 */
#include "monitoring/forms/form_table.h"

#include <gtest/gtest.h>

#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/monitoring_result.h"

namespace ecg {
namespace {

void UseForm(int form) {
  FormTable[form].ComplexCount = 3;
  FormTable[form].SetA[1][kRElement] = 120;
  FormTable[form].HistogramsA[1][kRElement].Width = 7;
  SavedFormDescriptors[0][form].SetA[1][kRElement] = 60;
  // The link and the waveform are filled for forms from 1 upwards; the main forms, numbered below
  // 1, have none set here.
  if (form < 1) return;
  FormConductionLink[form] = 0;
  MonitoringResult.FormWaveforms[form][12][156] = 5;
}

TEST(FormTable, ClearsOneForm) {
  ResetRecordedData();
  UseForm(4);
  UseForm(5);

  ClearForm(5);

  EXPECT_EQ(FormTable[5].ComplexCount, 0);
  EXPECT_EQ(FormTable[5].SetA[1][kRElement], 0);
  EXPECT_EQ(FormTable[5].HistogramsA[1][kRElement].Width, 1);
  EXPECT_EQ(SavedFormDescriptors[0][5].SetA[1][kRElement], 0);
  EXPECT_EQ(FormConductionLink[5], 1);
  EXPECT_EQ(MonitoringResult.FormWaveforms[5][12][156], 0);
  EXPECT_EQ(FormTable[4].ComplexCount, 3);
  EXPECT_EQ(FormConductionLink[4], 0);
  EXPECT_EQ(MonitoringResult.FormWaveforms[4][12][156], 5);
}

TEST(FormTable, ResetEmptiesEverythingThatFormsAreComparedWith) {
  ResetRecordedData();
  for (int form = kFirstForm; form <= kLastForm; ++form) UseForm(form);
  PReferenceTable[kSinusP].RefPQ = 40;
  PTemplates.PTemplatePosition[2] = 5;

  ResetForms();

  for (const FormRecord& form : FormTable) EXPECT_EQ(form.ComplexCount, 0);
  EXPECT_EQ(PReferenceTable[kSinusP].RefPQ, 0);
  EXPECT_EQ(PTemplates.PTemplatePosition[2], 0);
}

TEST(FormTable, ResetCanSpareTheMainForms) {
  ResetRecordedData();
  for (int form = kFirstForm; form <= kLastForm; ++form) UseForm(form);
  PReferenceTable[kSinusP].RefPQ = 40;
  PReferenceCopy[kSinusP].RefPQ = 35;
  PTemplates.PTemplatePosition[2] = 5;

  ResetForms(FormReset::kFurtherForms);
  for (int form = kFirstForm; form <= kLastForm; ++form) EXPECT_EQ(FormTable[form].ComplexCount, form < 1 ? 3 : 0);
  EXPECT_EQ(PReferenceTable[kSinusP].RefPQ, 40);

  // This reset brings the P reference back from its copy, 35 instead of 40, and leaves the
  // template position at 5. The reset before it left the reference alone.
  ResetForms(FormReset::kFurtherFormsAndPTypes);
  EXPECT_EQ(FormTable[0].ComplexCount, 3);
  EXPECT_EQ(PReferenceTable[kSinusP].RefPQ, 35);
  EXPECT_EQ(PTemplates.PTemplatePosition[2], 5);
}

// A negative value counted without its sign is taken as 0, so Min tells the two kinds apart: -7
// for elements 6 to 11 of set A, -9 for element 6 of set C, and 0 elsewhere. A Count of 1 shows
// that the value in set B was still counted and not dropped.
TEST(FormTable, OnlyLevelsAndTheStSlopeAreCountedWithTheirSign) {
  ResetRecordedData();
  const FormRecord& form = FormTable[2];
  for (int element = 0; element <= kNotchElement; ++element) {
    AddToFormHistograms(2, 3, element, -7, -8, -9);
    EXPECT_EQ(form.HistogramsA[3][element].Min, element >= 6 && element <= 11 ? -7 : 0) << element;
    EXPECT_EQ(form.HistogramsB[3][element].Min, 0) << element;
    EXPECT_EQ(form.HistogramsB[3][element].Count, 1) << element;
    EXPECT_EQ(form.HistogramsC[3][element].Min, element == 6 ? -9 : 0) << element;
  }
}

}  // namespace
}  // namespace ecg
