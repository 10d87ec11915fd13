/*
 * Clears the results of the migration analysis and fills them pass by pass; the marks of all leads
 * of a pass must be set before its leads are counted and its cycles graded.
 */
#include "record_analysis/p_waves/pacemaker_migration.h"

#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/migration_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"

namespace ecg {

void AnalyzeMigration() {
  Amig = 0;
  Amig2 = 0;
  IzmPq = PqChange::kNone;
  PChangeMarks.Fill(PChange::kNone);
  Mig10.Fill(0);
  wes_m.Fill(0);
  wes_a.Fill(0);
  for (const int lead : LeadsOfRecord()) {
    // Leads without a characteristic P wave are compared with their result instead.
    if (CharacteristicLeadFlag(lead)) continue;
    Ap1_har[lead] = PWaveOfResult(lead).positive;
    Ap2_har[lead] = PWaveOfResult(lead).negative;
  }

  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) p_waves::MarkPChanges(pass, lead);
    p_waves::CountStableLeads(pass);
    p_waves::GradePChanges(pass);
    p_waves::ClassifyPqChange(pass);
  }
}

}  // namespace ecg
