#pragma once

#include <utility>
#include <vector>

#include "pelorus/domain/BaseDomain.h"

namespace pelorus {

/// A list of messages of one type, itself a message.
class DomainContainer : public BaseDomain {
public:
    static const quenor::Form form;
    const quenor::Form& getForm() const override { return form; }

    std::int32_t getElementDomainId() const { return getElementForm().number; }
    virtual const quenor::Form& getElementForm() const = 0;

    // The list itself, for the code that reads and writes it without knowing its type.
    virtual const quenor::ListAccess& getAccess() const = 0;
    virtual const void* getList() const = 0;
    virtual void* getList() = 0;
    /// Takes the items of another list of the same type.
    virtual void takeItems(DomainContainer& other) = 0;
};

template <class Record>
class DomainVectorContainer final : public DomainContainer {
public:
    DomainVectorContainer() = default;
    explicit DomainVectorContainer(std::vector<Record> items) : items_(std::move(items)) {}

    const std::vector<Record>& getItems() const { return items_; }
    void setItems(std::vector<Record> items) { items_ = std::move(items); }
    bool operator==(const DomainVectorContainer& other) const { return items_ == other.items_; }

    const quenor::Form& getElementForm() const override { return Record::form; }
    const quenor::ListAccess& getAccess() const override { return quenor::listAccess<Record>; }
    const void* getList() const override { return &items_; }
    void* getList() override { return &items_; }
    void takeItems(DomainContainer& other) override {
        items_ = std::move(static_cast<DomainVectorContainer&>(other).items_);
    }

private:
    std::vector<Record> items_;
};

}  // namespace pelorus
