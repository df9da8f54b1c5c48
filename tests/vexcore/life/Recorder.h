#pragma once

#include "tests/vexcore/life/Ledger.h"
#include "vexcore/recording/RecordedCameras.h"

namespace life {

/// The recorder under test, as RecordPolicyManager has it, but with files that fit small disks.
class Recorder : public vexcore::RecordedCameras {
public:
    Recorder();
    ~Recorder();

    /// Tells it the disks, or their new settings.
    void nameDrives();
    /// Records the camera by its policy, or by its new one.
    void open(const Camera& camera);
    void close(const std::shared_ptr<vexcore::RecordedCamera>& camera);
    void startAlarm(Camera& camera);
    void stopAlarm(Camera& camera);
};

/// The whole program with that number: records its cameras in the ledger until the ledger says that it must end.
/// Meanwhile somebody uses it, as Visitor.h tells.
void runRecorder(int number);

}  // namespace life
