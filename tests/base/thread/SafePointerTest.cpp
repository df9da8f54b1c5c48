#include "base/thread/SafePointer.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cstddef>
#include <cstring>
#include <memory>
#include <thread>
#include <vector>

#include "base/thread/SafePointerRegistry.h"

namespace quenor {
namespace {

using testing::ThrowsMessage;

struct Counted {
    explicit Counted(std::atomic<int>& living) : living_(living) { ++living_; }
    ~Counted() { --living_; }
    std::atomic<int>& living_;
};

/// A safe pointer copied byte by byte, as a stale one somewhere in memory.
template <class T>
struct Stale {
    explicit Stale(const SafePointer<T>& original) {
        std::memcpy(static_cast<void*>(bytes), static_cast<const void*>(&original), sizeof bytes);
    }
    SafePointer<T>& operator*() { return *reinterpret_cast<SafePointer<T>*>(bytes); }
    alignas(SafePointer<T>) std::byte bytes[sizeof(SafePointer<T>)];
};

TEST(SafePointer, LastCopyDeletesTheObjectOnce) {
    std::atomic<int> living = 0;
    SafePointer<Counted> first(new Counted(living));
    {
        const SafePointer<Counted> second = first;
        first = SafePointer<Counted>(new Counted(living));
        EXPECT_EQ(living, 2);
        EXPECT_NE(&*first, &*second);
    }
    EXPECT_EQ(living, 1);
}

TEST(SafePointer, MisuseOfAnEmptyPointerIsReportedWithItsType) {
    const auto reports = [](const char* message) {
        return ThrowsMessage<QNRuntimeError>(
            "SafePointer Report:class std::__cxx11::basic_string<char, "
            "std::char_traits<char>, std::allocator<char> > " +
            std::string(message));
    };
    using Text = SafePointer<std::string>;
    const Text empty;
    Text full(new std::string("kept"));
    EXPECT_THAT([] { Text(static_cast<std::string*>(nullptr)); }, reports("Construct from NULL original pointer"));
    EXPECT_THAT([&] { Text copy(empty); }, reports("Construct from NULL <T>pointer"));
    EXPECT_THAT([&] { full = empty; }, reports("Assigned NULL <T>pointer"));
    EXPECT_THAT([&] { empty->size(); }, reports("Use NULL pointer ->"));
    EXPECT_THAT([&] { (*empty).size(); }, reports("Use NULL pointer *"));
    EXPECT_EQ(*full, "kept");

    Text self;
    const Text& same = self;
    self = same;
    EXPECT_TRUE(self.isNull());
}

TEST(SafePointer, StalePointerIsRefusedAfterTheRelease) {
    auto owner = std::make_unique<SafePointer<int>>(new int(1));
    Stale<int> stale(*owner);
    owner.reset();
    EXPECT_THAT([&] { SafePointer<int> copy(*stale); },
                ThrowsMessage<QNRuntimeError>("not valid pointer in inc_reference "));

    const SafePointer<std::string> reusesTheRecord(new std::string("other"));
    EXPECT_THAT([&] { SafePointer<int> copy(*stale); },
                ThrowsMessage<QNRuntimeError>("not valid pointer in inc_reference "));
    const SafePointer<int> fresh(new int(2));
    EXPECT_THAT([&] { *stale = fresh; }, ThrowsMessage<QNRuntimeError>("not valid pointer in dec_reference"));
    EXPECT_EQ(*reusesTheRecord, "other");
}

struct CopiesItselfAtItsEnd {
    ~CopiesItselfAtItsEnd() {
        try {
            SafePointer<CopiesItselfAtItsEnd> copy(**self);
        } catch (const QNRuntimeError& error) {
            *report = error.what();
        }
    }
    Stale<CopiesItselfAtItsEnd>* self = nullptr;
    std::string* report = nullptr;
};

TEST(SafePointer, ObjectCannotBeTakenBackWhileItIsDeleted) {
    std::string report;
    auto owner = std::make_unique<SafePointer<CopiesItselfAtItsEnd>>(new CopiesItselfAtItsEnd);
    Stale<CopiesItselfAtItsEnd> stale(*owner);
    (*owner)->self = &stale;
    (*owner)->report = &report;
    owner.reset();
    EXPECT_THAT(report, testing::EndsWith(" Already destructed 3"));
}

struct Named {
    std::string name = "shared";
};
struct Both : Counted, Named {
    using Counted::Counted;
};

TEST(SafePointer, PointerToABaseSharesTheObject) {
    std::atomic<int> living = 0;
    SafePointer<Named> named;
    EXPECT_EQ(named.get(), nullptr);
    {
        const SafePointer<Both> both(new Both(living));
        named = both;  // lies behind the other base, and has no virtual destructor
        EXPECT_EQ(named.get(), both.get());
    }
    EXPECT_EQ(living, 1);
    EXPECT_EQ(named->name, "shared");
    named = SafePointer<Named>(new Named);
    EXPECT_EQ(living, 0);
    EXPECT_THAT([] { SafePointer<Named> copy{SafePointer<Both>()}; },
                ThrowsMessage<QNRuntimeError>(testing::EndsWith("Named Construct from NULL <U>pointer")));
}

TEST(SafePointer, ListsOfThemMayHoldEmptyOnes) {
    std::vector<SafePointer<int>> list(3);
    list[1] = SafePointer<int>(new int(7));
    list.resize(1000);  // moves to a larger room
    EXPECT_EQ(*list[1], 7);
    EXPECT_TRUE(list[0].isNull());
}

struct Node {
    SafePointer<Node> next;
};

TEST(SafePointer, AssignmentTakesTheSourceBeforeItDropsTheTarget) {
    SafePointer<Node> head(new Node);
    head->next = SafePointer<Node>(new Node);
    head->next->next = SafePointer<Node>(new Node);
    const Node* second = &*head->next;
    head = head->next;  // the source lies in the object that the target lets go
    EXPECT_EQ(&*head, second);
    EXPECT_FALSE(head->next.isNull());
}

TEST(SafePointer, ThreadsCopyAndReleaseOneObject) {
    std::atomic<int> living = 0;
    std::vector<std::thread> threads;
    for (int round = 0; round < 20; ++round) {
        SafePointer<Counted> shared(new Counted(living));
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([copy = shared, &living] {
                SafePointer<Counted> mine = copy;
                for (int turn = 0; turn < 500; ++turn) {
                    const SafePointer<Counted> other = mine;
                    mine = turn % 50 ? other : SafePointer<Counted>(new Counted(living));
                }
            });
        }
    }
    for (std::thread& thread : threads) thread.join();
    threads.clear();
    EXPECT_EQ(living, 0);
}

TEST(SafePointerRegistry, TakesTheLowestFreeRecordNearTheLastReleased) {
    SafePointerRegistry registry;
    const int object = 0;
    const auto add = [&]() -> ReferenceRecord& { return registry.addReference(&object, nullptr); };
    std::vector<ReferenceRecord*> records;
    for (int i = 0; i < 100; ++i) records.push_back(&add());
    EXPECT_EQ(records[0]->getIndex(), 0);
    EXPECT_EQ(records[99]->getIndex(), 99);
    for (const int slot : {5, 70, 66}) registry.removeReference(*records[slot]);
    EXPECT_EQ(add().getIndex(), 66);
    EXPECT_EQ(add().getIndex(), 70);
    EXPECT_EQ(add().getIndex(), 100);
    for (int i = 101; i < 128; ++i) add();
    EXPECT_EQ(add().getIndex(), 5);
    EXPECT_EQ(add().getIndex(), 128);
}

TEST(SafePointerRegistry, RefusesTooManyObjectsAndSecondReleases) {
    SafePointerRegistry registry;
    const int object = 0;
    ReferenceRecord* last = nullptr;
    for (int i = 0; i < 20'096; ++i) last = &registry.addReference(&object, nullptr);
    EXPECT_THAT([&] { registry.addReference(&object, nullptr); },
                ThrowsMessage<QNRuntimeError>("too much safe poniter"));
    registry.removeReference(*last);
    EXPECT_THAT([&] { registry.removeReference(*last); },
                ThrowsMessage<QNRuntimeError>("double free poniter(0x00000000)"));
    EXPECT_EQ(&registry.addReference(&object, nullptr), last);
}

}  // namespace
}  // namespace quenor
