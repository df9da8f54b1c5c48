#include "base/xml/XmlWriter.h"

#include "base/text/Encoding.h"

namespace quenor {
namespace {

void appendEscaped(std::string& text, std::string_view value) {
    for (const char c : value) {
        switch (c) {
            case '&':
                text += "&amp;";
                break;
            case '<':
                text += "&lt;";
                break;
            case '>':
                text += "&gt;";
                break;
            case '"':
                text += "&quot;";
                break;
            case '\'':
                text += "&apos;";
                break;
            default:
                if (static_cast<unsigned char>(c) >= ' ') {
                    text += c;
                } else {
                    constexpr char digits[] = "0123456789ABCDEF";
                    text.append("&#x").append({digits[c >> 4], digits[c & 15], ';'});
                }
        }
    }
}

}  // namespace

void XmlTextWriter::append(std::string_view value) {
    // One byte that is no UTF-8 could make the whole text unreadable. Old settings are kept in code page 936.
    if (texts_ == Texts::asTheyAre || isValidUtf8(value)) return appendEscaped(text_, value);
    appendEscaped(text_, dbcsToUtf8(value));
}

void XmlTextWriter::attribute(std::string_view name, std::string_view value, char quote) {
    text_.append(" ").append(name).append("=") += quote;
    append(value);
    text_ += quote;
}

void XmlTextWriter::startLine() {
    if (inStartTag_) text_ += '>';
    if (inStartTag_ || behindContent_) text_ += '\n';
    inStartTag_ = behindContent_ = false;
    text_.append(open_.size(), '\t');
}

void XmlTextWriter::open(std::string_view name) {
    startLine();
    text_.append("<").append(name);
    open_.emplace_back(name);
    inStartTag_ = true;
}

void XmlTextWriter::content(std::string_view value) {
    if (inStartTag_) {
        text_ += '>';
        inStartTag_ = false;
    } else {
        startLine();
    }
    append(value);
    behindContent_ = true;
}

void XmlTextWriter::line(std::string_view markup) {
    startLine();
    text_.append(markup).append("\n");
}

void XmlTextWriter::close() {
    if (inStartTag_) {
        text_ += " />\n";
    } else {
        if (!behindContent_) text_.append(open_.size() - 1, '\t');
        text_.append("</").append(open_.back()).append(">\n");
    }
    inStartTag_ = behindContent_ = false;
    open_.pop_back();
}

void XmlTreeWriter::attribute(std::string_view name, std::string_view value) {
    open_.back().setAttribute(std::string(name), std::string(value));
}

void XmlTreeWriter::open(std::string_view name) { open_.push_back(open_.back().addChild(std::string(name))); }

}  // namespace quenor
