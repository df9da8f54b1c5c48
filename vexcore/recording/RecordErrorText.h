#pragma once

namespace vexcore {

/// What the recorder's log says of a record code. Applications get their texts from ErrorInfoHelper.
const char* recordErrorText(int code);

}  // namespace vexcore
