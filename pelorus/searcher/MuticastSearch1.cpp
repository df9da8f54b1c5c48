#include "pelorus/searcher/MuticastSearch1.h"

#include <QVBoxLayout>

#include "base/net/NetInterfaceTool.h"

namespace pelorus {

MuticastSearch1::MuticastSearch1(IDeviceDiscoveryListener& listener) : buttons_(new SearchButtons) {
    service_.setDeviceDiscoveryListener(&listener);
    auto* layout = new QVBoxLayout(this);
    layout->addStretch();
    layout->addWidget(buttons_);
    layout->addStretch();
    connect(buttons_, &SearchButtons::startClicked, this, &MuticastSearch1::start);
    connect(buttons_, &SearchButtons::stopClicked, this, &MuticastSearch1::stop);
}

void MuticastSearch1::start() {
    service_.setAdapterNames(quenor::NetInterfaceTool::getAdapterNames());
    if (service_.start() != 0) {
        emit startFailed();
    } else {
        buttons_->setSearching(true);
    }
}

void MuticastSearch1::stop() {
    service_.stop();
    buttons_->setSearching(false);
}

}  // namespace pelorus
