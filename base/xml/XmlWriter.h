#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/xml/XmlElement.h"

namespace quenor {

/// Takes XML in the order in which it is read: an element's attributes first, then its children.
class XmlWriter {
public:
    virtual ~XmlWriter() = default;
    virtual void attribute(std::string_view name, std::string_view value) = 0;
    virtual void open(std::string_view name) = 0;
    virtual void close() = 0;
};

/// Writes text as printXml gives it, without building a tree first.
class XmlTextWriter : public XmlWriter {
public:
    enum class Texts { toUtf8, asTheyAre };

    /// Texts in code page 936 become UTF-8, unless the reader is told the character set by other means.
    explicit XmlTextWriter(Texts texts = Texts::toUtf8) : texts_(texts) {}

    void attribute(std::string_view name, std::string_view value) override { attribute(name, value, '"'); }
    void attribute(std::string_view name, std::string_view value, char quote);
    void open(std::string_view name) override;
    void close() override;
    /// What else an element can hold: text, and markup that stands on a line of its own.
    void content(std::string_view value);
    void line(std::string_view markup);

    const std::string& text() const { return text_; }

private:
    void startLine();
    void append(std::string_view value);

    const Texts texts_;
    std::string text_;
    std::vector<std::string> open_;
    bool inStartTag_ = false;
    bool behindContent_ = false;
};

/// Writes below an element of a tree.
class XmlTreeWriter : public XmlWriter {
public:
    explicit XmlTreeWriter(XmlElement element) : open_{element} {}
    void attribute(std::string_view name, std::string_view value) override;
    void open(std::string_view name) override;
    void close() override { open_.pop_back(); }

private:
    std::vector<XmlElement> open_;
};

}  // namespace quenor
