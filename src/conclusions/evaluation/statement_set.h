#pragma once

namespace ecg {

// One statement can say what another one says, and more. Statements are given by number, 1..127; whether they are part
// of the conclusion is for the caller to ask.

/// Drops a statement in favour of its heir, which gets the status `level`, or with level 0 the higher of the two. The
/// heir takes over the regions that it lacks, and TakeoverList keeps what had shown the finding there.
void AddStatement(int absorbed, int heir, int level);

/// Takes from a statement the regions that a stronger one holds too, and drops it when it has none left.
void SupersedeStatementGroups(int stronger, int weaker);

/// The entry of a statement in TakeoverList; 0 = none.
int TakeoverEntry(int statement);

}  // namespace ecg
