#pragma once

#include <QLineEdit>
#include <string>

namespace pelorus {

/// A line for an IPv4 address or a port. What can't be read as one turns red, and what is only proposed is in italics
/// until the user types.
class CheckedField : public QLineEdit {
    Q_OBJECT
public:
    enum class Kind { address, port };
    explicit CheckedField(const QString& text = {}, Kind kind = Kind::address);

    /// Without the blanks that a pasted text may have around it.
    QString value() const { return text().trimmed(); }
    void setValue(const std::string& value, bool isProposal = false);
    bool isProposal() const { return isProposal_; }

    /// False, with this hint beside the field, when it can't be read.
    bool check(const QString& hint);

private:
    bool isReadable() const;
    void colour();
    void markProposal(bool isProposal);

    const Kind kind_;
    bool isProposal_ = false;
};

}  // namespace pelorus
