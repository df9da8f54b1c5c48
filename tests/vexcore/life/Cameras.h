#pragma once

#include "tests/vexcore/life/Ledger.h"
#include "vexcore/recording/RecordedCamera.h"

namespace life {

/// The camera sends its next picture, which tells its number.
void sendPicture(Camera& camera, vexcore::RecordedCamera& recorded);
/// Nobody has taken what it sent until now.
void skipPictures(Camera& camera);
/// The number of a picture of this camera; -1 for anything else.
int numberOf(const Camera& camera, vexcore::Bytes picture);

}  // namespace life
