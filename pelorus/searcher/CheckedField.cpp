#include "pelorus/searcher/CheckedField.h"

#include <QToolTip>

#include "pelorus/searcher/Notices.h"
#include "platform/NetAddress.h"

namespace pelorus {

CheckedField::CheckedField(const QString& text, Kind kind) : QLineEdit(text), kind_(kind) {
    setMinimumWidth(fontMetrics().horizontalAdvance("255.255.255.255MM"));
    connect(this, &QLineEdit::textChanged, this, &CheckedField::colour);
    connect(this, &QLineEdit::textEdited, &QToolTip::hideText);  // the hint about what stood there
}

bool CheckedField::check() {
    if (isReadable()) return true;
    selectAll();
    showHint(this, kind_ == Kind::port ? "A port is a number from 1 to 65535." : "This is no IPv4 address.");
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
