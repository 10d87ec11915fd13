/*
 * Fills ConclusionLines from row 1 upwards and refuses a phrase once they are full.
 */
#include "recording/answer_state.h"

namespace ecg {

bool AddConclusionPhrase(std::string_view phrase) {
  if (ConclusionLineCount >= ConclusionPhraseCap) return false;
  ++ConclusionLineCount;
  ConclusionLines[ConclusionLineCount] = phrase;
  return true;
}

}  // namespace ecg
