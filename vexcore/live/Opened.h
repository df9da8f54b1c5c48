#pragma once

#include <memory>
#include <mutex>
#include <new>
#include <system_error>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/Results.h"
#include "vexcore/session/SecuritySession.h"

namespace vexcore {

/// What an object has while it is open. Any thread may close it: whoever waits there returns at once, an open that is
/// under way too. T has a close() of that kind.
template <class T>
class Opened {
public:
    /// Opens what `make` gives, by `enter`; Result::Busy while there is one already, Result::CannotMakeSocket when the
    /// system has no descriptor to give, Result::NoRoom when memory runs out.
    template <class Make, class Enter>
    int open(Make make, Enter enter) try {
        std::shared_ptr<T> fresh;
        {
            const std::lock_guard guard(mutex_);
            if (!isAllowed_) return Result::NotOpen;
            if (present_) return Result::Busy;
            fresh = present_ = make();
        }
        const int result = quenor::withinMemory("an opening", [&] { return enter(*fresh); });
        const std::lock_guard guard(mutex_);
        if (present_ != fresh) return result == 0 ? Result::NotOpen : result;  // closed meanwhile
        isOpen_ = result == 0;
        if (!isOpen_) present_ = nullptr;
        return result;
    } catch (const std::system_error&) {  // make()'s, as the next one
        return Result::CannotMakeSocket;
    } catch (const std::bad_alloc&) {
        return Result::NoRoom;
    }

    /// For whoever opens it by himself, again and again. Not allowed, it closes and stays closed, whoever is
    /// about to open it.
    void allow(bool on) {
        {
            const std::lock_guard guard(mutex_);
            isAllowed_ = on;
            wish_ = SecuritySession::Wish::repeated;
        }
        if (!on) close();
    }

    /// Whose wish an opening is.
    SecuritySession::Wish getWish() const {
        const std::lock_guard guard(mutex_);
        return wish_;
    }

    void close() {
        std::shared_ptr<T> last;
        {
            const std::lock_guard guard(mutex_);
            last = std::exchange(present_, nullptr);
            isOpen_ = false;
        }
        if (last) last->close();
    }

    /// Null unless it is open.
    std::shared_ptr<T> get() const {
        const std::lock_guard guard(mutex_);
        return isOpen_ ? present_ : nullptr;
    }

private:
    mutable std::mutex mutex_;
    std::shared_ptr<T> present_;
    bool isOpen_ = false;
    bool isAllowed_ = true;
    SecuritySession::Wish wish_ = SecuritySession::Wish::ofApplication;
};

}  // namespace vexcore
