#include "pelorus/searcher/DevicePane.h"

#include <QFormLayout>
#include <QHBoxLayout>
#include <QVBoxLayout>
#include <algorithm>

#include "pelorus/searcher/Notices.h"
#include "pelorus/searcher/UiText.h"

namespace pelorus {
namespace {

/// For a text that can be read and copied, but not changed.
QPalette greyed(QPalette colours) {
    colours.setBrush(QPalette::Base, colours.window());
    return colours;
}

}  // namespace

DevicePane::DevicePane(const SearcherToolConfigReader& config)
    : config_(config),
      proposed_(HostNetwork()
                    .setLocalSubnetMask(config.readSubnetMask())
                    .setGateway(config.readGateway())
                    .setPrimaryDNSIp(config.readPrimaryDNSIp())
                    .setSpareDNSIp(config.readSpareDNSIp())),
      fields_(new QWidget),
      deviceId_(new QLineEdit),
      automatic_(new QRadioButton(uiText(config, "radiobutton_AutoGetIp"))),
      fixed_(new QRadioButton(uiText(config, "radiobutton_UseIp"))),
      deviceIp_(new CheckedField),
      subnetMask_(new CheckedField),
      gateway_(new CheckedField),
      preferredDns_(new CheckedField),
      alternateDns_(new CheckedField),
      userName_(new QLineEdit(QString::fromStdString(config.readUserName()))),
      password_(new QLineEdit(QString::fromStdString(config.readPassword()))),
      motify_(new QPushButton(uiText(config, "button_Motify"))),
      busy_(new QProgressBar),
      note_(new QLabel),
      needed_{{deviceIp_, uiText(config, "msg_DeviceIPNull")},
              {subnetMask_, uiText(config, "msg_DeviceSubnetMaskNull")},
              {gateway_, uiText(config, "msg_DeviceGatewayNull")},
              {preferredDns_, uiText(config, "msg_PrimaryDNSIpNull")}} {
    deviceId_->setReadOnly(true);
    deviceId_->setFocusPolicy(Qt::ClickFocus);
    deviceId_->setPalette(greyed(deviceId_->palette()));
    password_->setEchoMode(QLineEdit::Password);
    motify_->setAutoDefault(true);
    note_->setTextFormat(Qt::PlainText);
    note_->setWordWrap(true);
    note_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);  // a long text makes the pane no wider
    note_->setAlignment(Qt::AlignTop);
    note_->setMinimumHeight(5 * note_->fontMetrics().lineSpacing());  // for the longest
    layOut(config);
    setBusy(false);
    fixed_->setChecked(true);
    showProposedNetwork();

    connect(fixed_, &QRadioButton::toggled, this, &DevicePane::chooseFixedAddress);
    connect(motify_, &QPushButton::clicked, this, &DevicePane::motifyClicked);
    for (CheckedField* field : fields_->findChildren<CheckedField*>()) {
        connect(field, &QLineEdit::returnPressed, this, &DevicePane::motifyClicked);
    }
    for (QLineEdit* field : {userName_, password_}) {
        connect(field, &QLineEdit::returnPressed, this, &DevicePane::accountEntered);
    }
}

void DevicePane::layOut(const SearcherToolConfigReader& config) {
    using Row = std::pair<const char*, QLineEdit*>;
    auto* all = new QVBoxLayout(fields_);
    all->setContentsMargins({});
    const auto addRows = [&](QWidget* frame, const std::initializer_list<Row>& rows) {
        auto* layout = new QFormLayout(frame);
        for (const auto& [key, field] : rows) layout->addRow(uiText(config, key), field);
        all->addWidget(frame);
    };
    const auto withoutFrame = [margins = QGroupBox().contentsMargins()] {
        auto* rows = new QWidget;
        rows->setContentsMargins(margins.left(), 0, margins.right(), 0);
        return rows;
    };
    addRows(withoutFrame(), {{"label_DeviceID", deviceId_}});
    all->addWidget(automatic_);
    all->addWidget(fixed_);
    addRows(new QGroupBox,
            {{"label_DeviceIP", deviceIp_}, {"label_SubnetMask", subnetMask_}, {"label_DefaultGateway", gateway_}});
    addRows(new QGroupBox(uiText(config, "groupbox_DNS")),
            {{"label_PreferredDNSServer", preferredDns_}, {"label_AlternateDNSServer", alternateDns_}});
    addRows(withoutFrame(), {{"label_UserName", userName_}, {"label_Password", password_}});

    // The fields of all frames stand below one another.
    int widest = 0;
    const auto labels = fields_->findChildren<QLabel*>();
    for (const QLabel* label : labels) widest = std::max(widest, label->sizeHint().width());
    for (QLabel* label : labels) label->setMinimumWidth(widest);

    auto* bottom = new QHBoxLayout;
    bottom->addWidget(motify_);
    bottom->addWidget(busy_, 1);
    QSizePolicy keepsItsPlace = busy_->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    busy_->setSizePolicy(keepsItsPlace);
    busy_->setRange(0, 0);
    busy_->setTextVisible(false);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fields_);
    layout->addLayout(bottom);
    layout->addWidget(note_, 1);
}

void DevicePane::showDevice(const ChosenDevice& device) {
    device_ = device;
    deviceId_->setText(QString::fromStdString(device.found.getDeviceId()));
    deviceIp_->setValue(device.found.getIp());
    showNetwork(device.network.value_or(HostNetwork()), false);
}

void DevicePane::showNetwork(const HostNetwork& network, bool isProposal) {
    subnetMask_->setValue(network.getLocalSubnetMask(), isProposal);
    gateway_->setValue(network.getGateway(), isProposal);
    preferredDns_->setValue(network.getPrimaryDNSIp(), isProposal);
    alternateDns_->setValue(network.getSpareDNSIp(), isProposal);
    (network.getDHCP() ? automatic_ : fixed_)->setChecked(true);
}

QStringList DevicePane::getProposals() const {
    QStringList lines;
    const auto labels = fields_->findChildren<QLabel*>();
    for (const QLabel* label : labels) {
        const auto* field = qobject_cast<CheckedField*>(label->buddy());
        if (field && field->isProposal()) lines << withoutKeys(label->text()) + ' ' + field->value();
    }
    return lines;
}

bool DevicePane::validateDetailFields() {
    if (fixed_->isChecked()) {
        for (const auto& [field, missing] : needed_) {
            if (!field->value().isEmpty()) continue;
            field->setFocus();
            showMessage(this, missing);
            return false;
        }
    }
    const auto fields = fields_->findChildren<CheckedField*>();
    return std::ranges::all_of(fields, [hint = uiText(config_, "msg_NoAddress")](CheckedField* field) {
        return !field->isEnabled() || field->value().isEmpty() || field->check(hint);
    });
}

HostNetwork DevicePane::fillHostNetworkFromPane() const {
    return device_.network.value_or(HostNetwork().setNetId(1))
        .setIPProtoVer(1)
        .setDHCP(!fixed_->isChecked())
        .setLocalIp(deviceIp_->value().toStdString())
        .setLocalSubnetMask(subnetMask_->value().toStdString())
        .setGateway(gateway_->value().toStdString())
        .setPrimaryDNSIp(preferredDns_->value().toStdString())
        .setSpareDNSIp(alternateDns_->value().toStdString());
}

User DevicePane::getAccount() const {
    return User().setUserName(userName_->text().toStdString()).setPassword(password_->text().toStdString());
}

void DevicePane::setAccount(const User& account) {
    userName_->setText(QString::fromStdString(account.getUserName()));
    password_->setText(QString::fromStdString(account.getPassword()));
}

void DevicePane::ask(QLineEdit* field) {
    field->setFocus();
    field->selectAll();
}

void DevicePane::setBusy(bool busy) {
    busy_->setVisible(busy);
    fields_->setEnabled(!busy);
    motify_->setEnabled(!busy);
}

void DevicePane::chooseFixedAddress(bool fixed) {
    for (CheckedField* field : {deviceIp_, subnetMask_, gateway_}) field->setEnabled(fixed);
}

}  // namespace pelorus
