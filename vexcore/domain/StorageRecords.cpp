#include "vexcore/NasStorageParam.h"

namespace vexcore {

void NasStorageParam::reset() { *this = NasStorageParam(); }

}  // namespace vexcore
