#pragma once

#include <QWidget>

#include "pelorus/searcher/SearchButtons.h"
#include "pelorus/searcher/engine/DeviceDiscoveryService.h"

namespace pelorus {

/// The page that finds every device of the attached networks by itself.
class MuticastSearch1 : public QWidget {
    Q_OBJECT
public:
    /// The listener must live until stop().
    explicit MuticastSearch1(IDeviceDiscoveryListener& listener);

    void start();
    void stop();

signals:
    void startFailed();

private:
    DeviceDiscoveryService service_;
    SearchButtons* const buttons_;
};

}  // namespace pelorus
