#pragma once

namespace ecg::right_side {

/// Corrects a complex that the walk to the J point took too long or too short. `vertex` is where that walk stopped; it
/// moves on over the slow fall of a second R.
void CorrectQrsEnd(int& vertex, int lead, int cycle);

}  // namespace ecg::right_side
