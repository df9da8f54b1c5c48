#pragma once

#include "tests/vexcore/life/Recorder.h"

namespace life {

/// Somebody who uses the recorder: searches and plays, locks and deletes, raises alarms and changes settings, and finds
/// out each time whether what he finds is what the ledger expects.
class Visitor {
public:
    Visitor(Recorder& recorder, int number) : recorder_(recorder), number_(number) {}
    /// Until the recorder has to end.
    void stay();

private:
    void act(Camera& camera);

    Recorder& recorder_;
    const int number_;  // of its program
};

}  // namespace life
