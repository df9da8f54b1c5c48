#include "pelorus/searcher/CheckedField.h"

#include <QToolTip>

#include "pelorus/searcher/Notices.h"
#include "platform/NetAddress.h"

namespace pelorus {

CheckedField::CheckedField(const QString& text, Kind kind) : QLineEdit(text), kind_(kind) {
    setMinimumWidth(fontMetrics().horizontalAdvance("255.255.255.255MM"));
    connect(this, &QLineEdit::textChanged, this, &CheckedField::colour);
    connect(this, &QLineEdit::textEdited, &QToolTip::hideText);  // the hint about what stood there
    connect(this, &QLineEdit::textEdited, this, [this] { markProposal(false); });
}

void CheckedField::setValue(const std::string& value, bool isProposal) {
    setText(QString::fromStdString(value));
    markProposal(isProposal && !value.empty());
}

void CheckedField::markProposal(bool isProposal) {
    isProposal_ = isProposal;
    QFont letters = font();
    letters.setItalic(isProposal);
    setFont(letters);
}

bool CheckedField::check(const QString& hint) {
    if (isReadable()) return true;
    selectAll();
    showHint(this, hint);
    return false;
}

bool CheckedField::isReadable() const {
    if (kind_ == Kind::port) return value().toUShort() != 0;
    return quenor::NetAddress::parse(value().toStdString(), 0, quenor::IPVersion::v4).has_value();
}

void CheckedField::colour() {
    QPalette colours;
    if (!value().isEmpty() && !isReadable()) colours.setColor(QPalette::Active, QPalette::Text, Qt::red);
    setPalette(colours);
}

}  // namespace pelorus
