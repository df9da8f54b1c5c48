#pragma once

#include "tests/vexcore/life/Playing.h"

namespace life {

// What has to hold of the recordings of a camera. Whatever doesn't fails the test.

/// Plays all, and looks for what the ledger expects: each picture once, in its order and with its time.
std::vector<Played> auditAll(Camera& camera);
/// Whether searches tell the same as playing.
void auditSearch(Camera& camera, const std::vector<Played>& all);
/// Whether a part is played as it should be: from the last key picture before its begin, or across a gap from the next
/// recording, to its end.
void auditPart(Camera& camera, const std::vector<Played>& all, std::int64_t begin, std::int64_t end);

}  // namespace life
