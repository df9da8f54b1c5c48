#include "vexcore/domain/AlarmEventXml.h"

#include <utility>

#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "base/xml/XmlDocument.h"
#include "dictionary/engine/RecordMemory.h"
#include "dictionary/engine/XmlForm.h"

namespace vexcore {
namespace {

/// The interval of a sensor may have been read as 0, which its setter takes for the usual one.
PIRAlarmEvent inOrder(PIRAlarmEvent event) {
    event.setAlarmInterval(event.getAlarmInterval());
    return event;
}
const MotionDetectionEventV2& inOrder(const MotionDetectionEventV2& event) { return event; }

/// Puts one more attribute behind those of an element that has children.
class AttributeBehind : public quenor::XmlWriter {
public:
    AttributeBehind(XmlWriter& out, const char* name, const char* value) : out_(out), name_(name), value_(value) {}

    void attribute(std::string_view name, std::string_view value) override { out_.attribute(name, value); }
    void open(std::string_view name) override {
        if (name_) out_.attribute(std::exchange(name_, nullptr), value_);
        out_.open(name);
    }
    void close() override { out_.close(); }

private:
    XmlWriter& out_;
    const char* name_;
    const char* value_;
};

template <class Event>
std::string toXml(const std::vector<Event>& events, const char* flagName, bool (Event::*getFlag)() const) {
    quenor::XmlTextWriter out(quenor::XmlTextWriter::Texts::asTheyAre);
    for (const Event& event : events) {
        const Event& ordered = inOrder(event);
        out.open(Event::form.name);
        out.attribute(std::string(Event::form.name) + "LEN", std::to_string(events.size()));
        AttributeBehind withFlag(out, flagName, (event.*getFlag)() ? "1" : "0");
        quenor::writeXml(&ordered, Event::form, withFlag);
        out.close();
    }
    return out.text();
}

bool isSet(const std::string& text) { return quenor::leadingInt(text) != 0 || quenor::equalsIgnoreCase(text, "true"); }

template <class Event>
bool fromXml(const std::string& text, std::vector<Event>& events, const char* flagName, bool (Event::*setFlag)(bool)) {
    quenor::XmlDocument document;
    if (text.empty()) {
        events.clear();
        return true;
    }
    if (!document.parse(text, quenor::XmlDocument::Origin::answer)) return false;
    const quenor::XmlElement root = document.root(), inside = root.child(Event::form.name);
    if (!inside && root.name() != Event::form.name && root.name() != Event::form.listName) return false;
    const quenor::RecordMemory memory;
    constexpr std::size_t growing = 2;  // a list that grows has room for more
    std::vector<Event> read;
    for (quenor::XmlElement item = inside ? inside : root; item; item = item.next()) {
        if (item.name() != Event::form.name) continue;
        Event event;
        const bool fits = quenor::RecordMemory::take(growing, sizeof event);
        if (!fits || !quenor::readXml(item, Event::form, &event)) return false;
        if (const quenor::XmlAttribute flag = item.attribute(flagName)) (event.*setFlag)(isSet(flag.value()));
        read.push_back(inOrder(event));
    }
    events = std::move(read);
    return true;
}

}  // namespace

std::string alarmEventsToXml(const std::vector<MotionDetectionEventV2>& events) {
    return toXml(events, "MotionDetectionEnableFlag", &MotionDetectionEventV2::getMotionDetectionEnableFlag);
}

std::string alarmEventsToXml(const std::vector<PIRAlarmEvent>& events) {
    return toXml(events, "PIRAlarmEnableFlag", &PIRAlarmEvent::getPIRAlarmEnableFlag);
}

bool alarmEventsFromXml(const std::string& text, std::vector<MotionDetectionEventV2>& events) {
    return fromXml(text, events, "MotionDetectionEnableFlag", &MotionDetectionEventV2::setMotionDetectionEnableFlag);
}

bool alarmEventsFromXml(const std::string& text, std::vector<PIRAlarmEvent>& events) {
    return fromXml(text, events, "PIRAlarmEnableFlag", &PIRAlarmEvent::setPIRAlarmEnableFlag);
}

}  // namespace vexcore
