#pragma once

#include <QLineEdit>

namespace pelorus {

/// A line for an IPv4 address or a port. What can't be read as one turns red.
class CheckedField : public QLineEdit {
    Q_OBJECT
public:
    enum class Kind { address, port };
    explicit CheckedField(const QString& text = {}, Kind kind = Kind::address);

    /// Without the blanks that a pasted text may have around it.
    QString value() const { return text().trimmed(); }

    /// False, with a hint beside the field, when it can't be read.
    bool check();

private:
    bool isReadable() const;
    void colour();

    const Kind kind_;
};

}  // namespace pelorus
