#include "pelorus/searcher/COstrevoDlg.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QScreen>

#include "base/Settings.h"
#include "pelorus/searcher/CUserInfoDlg.h"
#include "pelorus/searcher/Notices.h"

namespace pelorus {
namespace {

constexpr int missingKey = -663;
constexpr int stepMs = 200;

QString describe(NetworkSettings::Step step) {
    switch (step) {
        case NetworkSettings::Step::askingGroup:
            return "Telling the device its new settings ...";
        case NetworkSettings::Step::loggingIn:
            return "Logging in to the device ...";
        case NetworkSettings::Step::reading:
            return "Reading the settings of the device ...";
        case NetworkSettings::Step::writing:
            return "Writing the settings of the device ...";
        case NetworkSettings::Step::idle:
            break;
    }
    return "";
}

}  // namespace

COstrevoDlg::COstrevoDlg(const SearcherToolConfigReader& config, const QString& configPath)
    : config_(config),
      configPath_(configPath),
      listener_([this] { QMetaObject::invokeMethod(this, &COstrevoDlg::onDeviceMessage, Qt::QueuedConnection); }),
      tabs_(new QTabWidget),
      muticast_(new MuticastSearch1(listener_)),
      active_(new ActiveSearch2(listener_)),
      devices_(new DeviceList(config_)),
      clearAll_(new QPushButton(QString::fromStdString(config_.readUIText("button_ClearAll")))),
      logo_(new QLabel),
      pane_(new DevicePane(config_)) {
    setWindowTitle(QString::fromStdString(config_.readUIText("AppCaption")));
    listener_.setModelReplacement(config_.readReplacedModel(), config_.readShownModel());
    tabs_->addTab(muticast_, "&MuticastSearch");
    tabs_->addTab(active_, "&ActiveSearch");
    clearAll_->setAutoDefault(true);
    layOut();
    if (config_.readLogoSupport()) showLogo();
    resize(sizeHint().boundedTo(screen()->availableSize()));
    setBusy(false);

    const auto tellStartFailed = [this] {
        showMessage(this, QString::fromStdString(config_.readUIText("msg_searchStartFail")));
    };
    connect(muticast_, &MuticastSearch1::startFailed, this, tellStartFailed);
    connect(active_, &ActiveSearch2::startFailed, this, tellStartFailed);
    connect(tabs_, &QTabWidget::currentChanged, this, &COstrevoDlg::switchTab);
    connect(clearAll_, &QPushButton::clicked, this, &COstrevoDlg::clearAll);
    connect(devices_, &DeviceList::itemSelectionChanged, this, &COstrevoDlg::selectDevice);
    connect(devices_, &DeviceList::rowChosen, this, &COstrevoDlg::readDevice);
    connect(pane_, &DevicePane::motifyClicked, this, &COstrevoDlg::motify);
    connect(&steps_, &QTimer::timeout, this, &COstrevoDlg::showStep);
}

// The searches report to a member, and they are children, which go after the members.
COstrevoDlg::~COstrevoDlg() {
    active_->stop();
    muticast_->stop();
}

void COstrevoDlg::layOut() {
    auto* left = new QVBoxLayout;
    left->addWidget(tabs_);
    left->addWidget(devices_, 1);
    left->addWidget(clearAll_, 0, Qt::AlignLeft);
    auto* right = new QVBoxLayout;
    right->addWidget(logo_);
    logo_->hide();
    right->addWidget(pane_, 1);
    auto* layout = new QHBoxLayout(this);
    layout->addLayout(left, 1);
    layout->addLayout(right);
}

void COstrevoDlg::showLogo() {
    const QPixmap picture(QFileInfo(configPath_).path() + "/logo.bmp");
    if (picture.isNull()) return;
    const QSize room(pane_->sizeHint().width(), pane_->sizeHint().height() / 4);
    logo_->setPixmap(picture.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    logo_->show();
}

void COstrevoDlg::startSearch(const QString& first, const QString& last) {
    if (last.isEmpty()) return muticast_->start();
    tabs_->setCurrentWidget(active_);
    active_->addRange(first, last);
    active_->start();
}

void COstrevoDlg::switchTab() {
    muticast_->stop();
    active_->stop();
    active_->clearRanges();
    listener_.takeDevices();  // what has been found too late to be shown
    clearAll();
}

void COstrevoDlg::clearAll() {
    cancelReading();
    pane_->clearDetailFields();
    devices_->clearDeviceList();
}

void COstrevoDlg::onDeviceMessage() {
    for (const FoundDeviceInfo& device : listener_.takeDevices()) devices_->showDevice(device);
}

// The arrow keys come here alone, so that the pane never belongs to another device than the one that is marked.
void COstrevoDlg::selectDevice() {
    const int row = devices_->selectedRow();
    if (row == -1) return;
    cancelReading();
    selected_ = devices_->deviceAt(row);
    pane_->clearDetailFields();
    pane_->showDevice(selected_.getDeviceId(), selected_.getIp());
}

void COstrevoDlg::readDevice(int row) {
    const FoundDeviceInfo device = devices_->deviceAt(row);
    if (pane_->getAccount().getUserName().empty() || pane_->getAccount().getPassword().empty()) askUserInfo();
    selected_ = device;
    pane_->showDevice(device.getDeviceId(), device.getIp());
    settings_.read(device, pane_->getAccount(), begin(&COstrevoDlg::showDeviceNetwork));
}

void COstrevoDlg::askUserInfo() {
    CUserInfoDlg dialog(this);
    const User account = pane_->getAccount();
    dialog.setUserName(QString::fromStdString(account.getUserName()));
    dialog.setPassword(QString::fromStdString(account.getPassword()));
    if (dialog.exec() != QDialog::Accepted) return;
    pane_->setAccount(
        User().setUserName(dialog.getUserName().toStdString()).setPassword(dialog.getPassword().toStdString()));
}

void COstrevoDlg::showDeviceNetwork(const Outcome& outcome) {
    if (outcome.result == 0) return pane_->showNetwork(outcome.network);
    pane_->showDevice("", "");
    pane_->showProposedNetwork();
    showFailure(outcome.hint);
}

void COstrevoDlg::motify() {
    if (!pane_->validateDetailFields()) return;
    changing_ = true;
    settings_.change(selected_, pane_->getAccount(), pane_->fillHostNetworkFromPane(), begin(&COstrevoDlg::showChange));
}

void COstrevoDlg::showChange(const Outcome& outcome) {
    if (outcome.result != 0) return showFailure(outcome.hint);
    selected_ = outcome.device;
    if (outcome.overSession) devices_->updateRow(selected_);
    showMessage(this, QString::fromStdString(config_.readUIText("msg_motifySuccess")));
}

NetworkSettings::Done COstrevoDlg::begin(void (COstrevoDlg::*handler)(const Outcome&)) {
    setBusy(true);
    const int job = ++job_;
    return [this, job, handler](const Outcome& outcome) {
        const auto finish = [this, job, handler, outcome] {
            if (job != job_) return;
            setBusy(false);
            (this->*handler)(outcome);
        };
        QMetaObject::invokeMethod(this, finish, Qt::QueuedConnection);
    };
}

void COstrevoDlg::cancelReading() {
    if (changing_) return;
    ++job_;
    settings_.cancel();
    setBusy(false);
}

void COstrevoDlg::setBusy(bool busy) {
    QWidget* const focus = focusWidget();
    if (!busy) changing_ = false;
    pane_->setBusy(busy);
    devices_->setEnabled(!changing_);
    pane_->setNote(busy ? "" : idleNote());
    if (busy) {
        steps_.start(stepMs);
        focusBefore_ = focus;
        focusMeanwhile_ = focusWidget();
    } else {
        steps_.stop();
        if (focusBefore_ && focus == focusMeanwhile_) focusBefore_->setFocus();
        focusBefore_ = nullptr;
    }
}

void COstrevoDlg::showStep() { pane_->setNote(describe(settings_.getStep())); }

void COstrevoDlg::showFailure(const std::string& hint) {
    pane_->setNote(withConfigPath(hint));
    showMessage(this, withConfigPath(hint));
}

QString COstrevoDlg::idleNote() const {
    const bool hasKey = !quenor::Settings::instance().passwordFieldKey.empty();
    return hasKey ? "" : withConfigPath(NetworkSettings::hintFor(missingKey));
}

QString COstrevoDlg::withConfigPath(const std::string& hint) const {
    return QString::fromStdString(hint).replace("SearcherToolConfig.ini", configPath_);
}

}  // namespace pelorus
