#pragma once

namespace pelorus {

/// Whatever works with one device, whichever protocol it speaks.
class IDeviceController {
public:
    explicit IDeviceController(int kind) : kind_(kind) {}
    virtual ~IDeviceController() = default;

    int getKind() const { return kind_; }

private:
    const int kind_;
};

}  // namespace pelorus
