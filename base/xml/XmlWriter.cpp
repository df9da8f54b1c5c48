#include "base/xml/XmlWriter.h"

#include "base/text/CharSet.h"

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

void XmlTextWriter::attribute(std::string_view name, std::string_view value) {
    text_.append(" ").append(name).append("=\"");
    if (texts_ == Texts::asTheyAre || isValidUtf8(value)) {
        appendEscaped(text_, value);
    } else {
        // One such byte could make the whole text unreadable. Old settings are kept in code page 936.
        appendEscaped(text_, dbcsToUtf8(value));
    }
    text_ += '"';
}

void XmlTextWriter::endStartTag() {
    if (inStartTag_) text_ += ">\n";
    inStartTag_ = false;
}

void XmlTextWriter::open(std::string_view name) {
    endStartTag();
    text_.append(open_.size(), '\t').append("<").append(name);
    open_.emplace_back(name);
    inStartTag_ = true;
}

void XmlTextWriter::close() {
    if (inStartTag_) {
        text_ += " />\n";
    } else {
        text_.append(open_.size() - 1, '\t').append("</").append(open_.back()).append(">\n");
    }
    inStartTag_ = false;
    open_.pop_back();
}

void XmlTreeWriter::attribute(std::string_view name, std::string_view value) {
    open_.back().setAttribute(std::string(name), std::string(value));
}

void XmlTreeWriter::open(std::string_view name) { open_.push_back(open_.back().addChild(std::string(name))); }

}  // namespace quenor
