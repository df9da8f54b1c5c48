#include "pelorus/searcher/COstrevoDlg.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QScreen>

#include "base/Settings.h"
#include "base/text/PasswordField.h"
#include "pelorus/searcher/CUserInfoDlg.h"
#include "pelorus/searcher/Notices.h"
#include "pelorus/searcher/engine/AddressDoubts.h"

namespace pelorus {
namespace {

constexpr int stepMs = 200;

/// The key of the text that says what goes on.
std::string keyOf(NetworkSettings::Step step) {
    switch (step) {
        case NetworkSettings::Step::askingGroup:
            return "msg_AskingGroup";
        case NetworkSettings::Step::loggingIn:
            return "msg_LoggingIn";
        case NetworkSettings::Step::reading:
            return "msg_Reading";
        case NetworkSettings::Step::writing:
            return "msg_Writing";
        case NetworkSettings::Step::idle:
            break;
    }
    return "";
}

}  // namespace

COstrevoDlg::COstrevoDlg(const QString& configPath)
    : chosenConfig_(configPath),
      config_(this->configPath().toStdString()),
      listener_([this] { QMetaObject::invokeMethod(this, &COstrevoDlg::onDeviceMessage, Qt::QueuedConnection); }),
      tabs_(new QTabWidget),
      muticast_(new MuticastSearch1(listener_)),
      active_(new ActiveSearch2(listener_, config_)),
      devices_(new DeviceList(config_)),
      clearAll_(new QPushButton(text("button_ClearAll"))),
      count_(new QLabel),
      logo_(new QLabel),
      pane_(new DevicePane(config_)) {
    takeCipherKey(config_);
    setWindowTitle(text("AppCaption"));
    listener_.setModelReplacement(config_.readReplacedModel(), config_.readShownModel());
    tabs_->addTab(muticast_, "&MuticastSearch");
    tabs_->addTab(active_, "&ActiveSearch");
    clearAll_->setAutoDefault(true);
    layOut();
    if (config_.readLogoSupport()) showLogo();
    resize(sizeHint().boundedTo(screen()->availableSize()));
    setBusy(false);
    showCount();

    const auto tellStartFailed = [this] { showMessage(this, text("msg_searchStartFail")); };
    connect(muticast_, &MuticastSearch1::startFailed, this, tellStartFailed);
    connect(active_, &ActiveSearch2::startFailed, this, tellStartFailed);
    connect(tabs_, &QTabWidget::currentChanged, this, &COstrevoDlg::switchTab);
    connect(clearAll_, &QPushButton::clicked, this, &COstrevoDlg::clearAll);
    connect(devices_, &DeviceList::itemSelectionChanged, this, &COstrevoDlg::selectDevice);
    connect(devices_, &DeviceList::rowChosen, this, &COstrevoDlg::readDevice);
    connect(devices_->model(), &QAbstractItemModel::rowsInserted, this, &COstrevoDlg::showCount);
    connect(devices_->model(), &QAbstractItemModel::rowsRemoved, this, &COstrevoDlg::showCount);
    connect(pane_, &DevicePane::motifyClicked, this, &COstrevoDlg::motify);
    connect(pane_, &DevicePane::accountEntered, this, &COstrevoDlg::tryAgain);
    connect(&steps_, &QTimer::timeout, this, &COstrevoDlg::showStep);
}

// The searches report to a member, and they are children, which go after the members.
COstrevoDlg::~COstrevoDlg() {
    active_->stop();
    muticast_->stop();
}

void COstrevoDlg::layOut() {
    fitTabs();
    auto* left = new QVBoxLayout;
    left->addWidget(tabs_);
    left->addWidget(devices_, 1);
    auto* below = new QHBoxLayout;
    below->addWidget(clearAll_);
    below->addStretch();
    below->addWidget(count_);
    left->addLayout(below);
    auto* right = new QVBoxLayout;
    right->addWidget(logo_);
    logo_->hide();
    right->addWidget(pane_, 1);
    auto* layout = new QHBoxLayout(this);
    layout->addLayout(left, 1);
    layout->addLayout(right);
}

void COstrevoDlg::showLogo() {
    const QPixmap picture(QFileInfo(configPath()).path() + "/logo.bmp");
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

// Each page has the room that it needs, and the list the rest.
void COstrevoDlg::fitTabs() {
    for (QWidget* page : {static_cast<QWidget*>(muticast_), static_cast<QWidget*>(active_)}) {
        const bool isShown = page == tabs_->currentWidget();
        page->setSizePolicy(QSizePolicy::Preferred, isShown ? QSizePolicy::Preferred : QSizePolicy::Ignored);
    }
    const QWidget* page = tabs_->currentWidget();
    const int around = tabs_->minimumSizeHint().height() - page->minimumSizeHint().height();
    tabs_->setMaximumHeight(page->sizeHint().height() + around);
}

void COstrevoDlg::switchTab() {
    fitTabs();
    muticast_->stop();
    active_->stop();
    active_->clearRanges();
    listener_.takeDevices();  // what has been found too late to be shown
    clearAll();
}

void COstrevoDlg::clearAll() {
    devices_->clearDeviceList();
    selectDevice();
}

void COstrevoDlg::showCount() { count_->setText(text("label_DeviceCount", {QString::number(devices_->rowCount())})); }

void COstrevoDlg::onDeviceMessage() {
    for (const FoundDeviceInfo& device : listener_.takeDevices()) devices_->showDevice(device);
}

// The arrow keys come here alone, so that the pane never belongs to another device than the one that is marked.
void COstrevoDlg::selectDevice() {
    const int row = devices_->selectedRow();
    cancelReading();
    refused_ = nullptr;
    pane_->showDevice(row == -1 ? ChosenDevice() : ChosenDevice{devices_->deviceAt(row)});
}

void COstrevoDlg::readDevice(int row) {
    pane_->showDevice({devices_->deviceAt(row)});
    if (pane_->getAccount().getUserName().empty() || pane_->getAccount().getPassword().empty()) askUserInfo();
    refused_ = nullptr;
    settings_.read(accessToDevice(), begin(&COstrevoDlg::showDeviceNetwork));
}

// With the key that stands in the file by now. No job may be on while it changes.
NetworkSettings::Access COstrevoDlg::accessToDevice() {
    settings_.cancel();
    takeCipherKey(SearcherToolConfigReader(configPath().toStdString()));
    const ChosenDevice& device = pane_->getDevice();
    const std::string &address = device.found.getIp(), &id = device.found.getDeviceId();
    return {.device = device,
            .account = pane_->getAccount(),
            .isAlone = !devices_->findOwner(address, id),
            .wasShared = devices_->hadOwner(address, id)};
}

void COstrevoDlg::askUserInfo() {
    CUserInfoDlg dialog(this, config_);
    const User account = pane_->getAccount();
    dialog.setUserName(QString::fromStdString(account.getUserName()));
    dialog.setPassword(QString::fromStdString(account.getPassword()));
    if (dialog.exec() != QDialog::Accepted) return;
    pane_->setAccount(
        User().setUserName(dialog.getUserName().toStdString()).setPassword(dialog.getPassword().toStdString()));
}

void COstrevoDlg::showDeviceNetwork(const Outcome& outcome) {
    if (outcome.result == 0) return pane_->showDevice(outcome.device);
    pane_->showProposedNetwork();
    if (outcome.hint == "msg_ReadOtherNetwork" || outcome.hint == "msg_ReadAnotherDevice") pane_->askAddress();
    if (outcome.wrongLogin) {
        refused_ = &COstrevoDlg::readMarked;
        pane_->askPassword();
    }
    showFailure(explain(outcome.hint, outcome.result), pane_->getProposals().isEmpty() ? "" : text("msg_Proposals"));
}

void COstrevoDlg::motify() {
    if (pane_->getDevice().found.getIp().empty()) return showMessage(this, text("msg_NoDevice"));
    if (!pane_->validateDetailFields()) return;
    const QStringList doubts = findDoubts();
    if (doubts.isEmpty()) return change();
    askQuestion(this, doubts.join("\n\n") + "\n\n" + text("msg_ChangeAnyway"), text("button_Yes"), text("button_No"),
                [this] { change(); });
}

QStringList COstrevoDlg::findDoubts() const {
    QStringList doubts;
    const QStringList proposals = pane_->getProposals();
    if (!proposals.isEmpty()) doubts << text("msg_SendsProposals") + '\n' + proposals.join('\n');
    const HostNetwork wanted = pane_->fillHostNetworkFromPane();
    if (wanted.getDHCP()) return doubts;
    for (const auto& [key, value] : findAddressDoubts(wanted)) doubts << text(key, {QString::fromStdString(value)});
    const ChosenDevice& device = pane_->getDevice();
    const std::string& address = wanted.getLocalIp();
    if (address == device.found.getIp()) {
        const std::string& now = devices_->deviceAt(devices_->selectedRow()).getIp();
        if (device.hasMovedTo(now)) doubts << text("msg_MovedIP", {QString::fromStdString(now)});
        return doubts;  // several new devices may have one address, which each keeps until it gets its own
    }
    const auto owner = devices_->findOwner(address, device.found.getDeviceId());
    if (owner) doubts << text("msg_TakenIP", {QString::fromStdString(address), QString::fromStdString(*owner)});
    return doubts;
}

void COstrevoDlg::change() {
    const NetworkSettings::Access access = accessToDevice();
    changing_ = true;
    settings_.change(access, pane_->fillHostNetworkFromPane(), begin(&COstrevoDlg::showChange));
}

void COstrevoDlg::showChange(const Outcome& outcome) {
    refused_ = outcome.wrongLogin ? &COstrevoDlg::motify : nullptr;
    if (outcome.wrongLogin) pane_->askPassword();
    if (outcome.hint == "msg_NotConfirmed") return showFailure(text(outcome.hint));
    if (outcome.result != 0) return showFailure(text("msg_motifyFail") + ' ' + explain(outcome.hint, outcome.result));
    const FoundDeviceInfo &before = pane_->getDevice().found, &now = outcome.device.found;
    // Changed through the group, a device announces itself there, but that is heard only by a search of the group.
    if (outcome.overSession || tabs_->currentWidget() == active_) devices_->updateRow(now);
    const bool isChosen = !before.getIp().empty() && before.getDeviceId() == now.getDeviceId();
    if (isChosen) {  // the list may have been cleared meanwhile
        devices_->rememberMove(before, now.getIp());
        pane_->showDevice(outcome.device);
    }
    showMessage(this, text("msg_motifySuccess"));
}

// Otherwise Enter behind a password does nothing: reading would undo what has been typed above it.
void COstrevoDlg::tryAgain() {
    if (refused_ && devices_->selectedRow() != -1) (this->*refused_)();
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

void COstrevoDlg::showStep() { pane_->setNote(text(keyOf(settings_.getStep()))); }

void COstrevoDlg::showFailure(const QString& reason, const QString& advice) {
    pane_->setNote(reason);
    showMessage(this, advice.isEmpty() ? reason : reason + "\n\n" + advice);
}

QString COstrevoDlg::idleNote() const {
    if (!config_.isReadable()) return text("msg_ConfigUnreadable", {configPath()});
    if (config_.isEmpty()) return text("msg_ConfigEmpty", {configPath()});
    return quenor::hasPasswordFieldKey() ? "" : explain("msg_KeyLength");
}

QString COstrevoDlg::explain(const std::string& hint, int result) const {
    if (hint != "msg_KeyLength") return text(hint, {QString::number(result)});
    const auto length = quenor::Settings::instance().passwordFieldKey.size();
    return text(hint, {configPath(), QString::number(length)});
}

// Whoever can't write the installed file may have copied it by now.
QString COstrevoDlg::configPath() const {
    return chosenConfig_.isEmpty() ? QString::fromStdString(SearcherToolConfigReader::getConfigFilePath())
                                   : chosenConfig_;
}

// A file that has just become unreadable leaves the key as it was. No job may be on, for it reads the key.
void COstrevoDlg::takeCipherKey(const SearcherToolConfigReader& config) {
    if (config.isEmpty()) return;
    const std::string key = config.readCipherKey();
    quenor::Settings::instance().passwordFieldKey = key.empty() ? quenor::Settings().passwordFieldKey : key;
}

}  // namespace pelorus
