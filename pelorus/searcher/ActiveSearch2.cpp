#include "pelorus/searcher/ActiveSearch2.h"

#include <QGridLayout>
#include <QLabel>

#include "base/net/AddressRanges.h"
#include "pelorus/searcher/Notices.h"
#include "pelorus/searcher/UiText.h"

namespace pelorus {
namespace {

constexpr int progressMs = 200;

QLabel* labelFor(QWidget* control, const QString& text) {
    auto* label = new QLabel(text);
    label->setBuddy(control);
    return label;
}

}  // namespace

ActiveSearch2::ActiveSearch2(IDeviceSearcherListener& listener, const SearcherToolConfigReader& config)
    : config_(config),
      begin_(new CheckedField("192.168.0.1")),
      end_(new CheckedField("192.168.255.255")),
      port_(new CheckedField("30001", CheckedField::Kind::port)),
      add_(new QPushButton("A&dd")),
      delete_(new QPushButton("De&lete")),
      clear_(new QPushButton("&Clear")),
      ranges_(new ListCtrlEx({{"BeginIP", 20}, {"EndIP", 20}, {"Port", 10}}, 5)),
      buttons_(new SearchButtons) {
    searcher_.setDeviceSearcherListener(&listener);
    searcher_.setSearchCount(1);
    searcher_.setDeviceFilterFlag(true);
    layOut();

    for (QPushButton* button : {add_, delete_, clear_}) button->setAutoDefault(true);
    for (CheckedField* field : {begin_, end_, port_}) {
        connect(field, &QLineEdit::returnPressed, add_, &QPushButton::click);  // not while a search runs
    }
    connect(add_, &QPushButton::clicked, this, &ActiveSearch2::add);
    connect(delete_, &QPushButton::clicked, this, &ActiveSearch2::deleteSelected);
    connect(clear_, &QPushButton::clicked, this, &ActiveSearch2::clearRanges);
    connect(buttons_, &SearchButtons::startClicked, this, &ActiveSearch2::start);
    connect(buttons_, &SearchButtons::stopClicked, this, &ActiveSearch2::stop);
    connect(&progress_, &QTimer::timeout, this, &ActiveSearch2::showProgress);
}

void ActiveSearch2::layOut() {
    auto* changes = new QHBoxLayout;
    for (QPushButton* button : {add_, delete_, clear_}) changes->addWidget(button);
    auto* layout = new QGridLayout(this);
    layout->addWidget(labelFor(begin_, "&BeginIP"), 0, 0);
    layout->addWidget(begin_, 0, 1);
    layout->addWidget(labelFor(end_, "&EndIP"), 0, 2);
    layout->addWidget(end_, 0, 3);
    layout->addWidget(labelFor(port_, "&Port"), 1, 0);
    layout->addWidget(port_, 1, 1);
    layout->addLayout(changes, 1, 2, 1, 2);
    layout->addWidget(ranges_, 2, 0, 1, 4);
    layout->addWidget(buttons_, 3, 0, 1, 4);
    layout->setColumnStretch(1, 1);
    layout->setColumnStretch(3, 1);
}

void ActiveSearch2::addRange(const QString& begin, const QString& end) {
    begin_->setText(begin);
    end_->setText(end);
    add();
}

void ActiveSearch2::add() {
    const QString noAddress = uiText(config_, "msg_NoAddress");
    if (!begin_->check(noAddress) || !end_->check(noAddress) || !checkPort()) return;
    const QString begin = begin_->value(), end = end_->value();
    if (!quenor::AddressRanges().add(begin.toStdString(), end.toStdString())) {
        return showHint(end_, uiText(config_, "msg_RangeOrder"));
    }
    int row = findRange(begin, end);
    if (row == -1) row = ranges_->addRow({begin, end, port_->value()});
    ranges_->selectRow(row);
}

bool ActiveSearch2::checkPort() { return port_->check(uiText(config_, "msg_NoPort")); }

int ActiveSearch2::findRange(const QString& begin, const QString& end) const {
    for (int row = 0; row < ranges_->rowCount(); ++row) {
        if (ranges_->cellText(row, 0) == begin && ranges_->cellText(row, 1) == end) return row;
    }
    return -1;
}

void ActiveSearch2::deleteSelected() {
    if (ranges_->selectedRow() != -1) ranges_->removeRow(ranges_->selectedRow());
}

void ActiveSearch2::start() {
    if (ranges_->rowCount() == 0) return showHint(add_, uiText(config_, "msg_NoRange"));
    if (!checkPort()) return;
    searcher_.clearSearchDeviceIP();
    for (int row = 0; row < ranges_->rowCount(); ++row) {
        searcher_.addSearchDeviceIPRange(ranges_->cellText(row, 0).toStdString(),
                                         ranges_->cellText(row, 1).toStdString());
    }
    searcher_.setDevicePort(port_->value().toUShort());
    if (searcher_.start() != 0) {
        emit startFailed();
    } else {
        setSearching(true);
        progress_.start(progressMs);
    }
}

void ActiveSearch2::stop() {
    progress_.stop();
    searcher_.stop();
    setSearching(false);
}

void ActiveSearch2::setSearching(bool searching) {
    buttons_->setSearching(searching);
    for (QPushButton* button : {add_, delete_, clear_}) button->setEnabled(!searching);
}

void ActiveSearch2::showProgress() {
    if (!searcher_.isRunning()) {
        stop();
        if (!searcher_.hasAsked()) emit startFailed();
        return;
    }
    buttons_->setProgress(double(searcher_.getProbedCount()) / double(searcher_.getAddressCount()));
}

}  // namespace pelorus
