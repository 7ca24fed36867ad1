/*
 * Declares the objects that carry a world list to the host: an enumerator that owns one item for
 * each world, and items that own a copy of their entry, so both outlive the message they came
 * from.
 */
#pragma once

// The worlds of an answer, as hosts see them.

#include <vector>

#include "online/InterfaceObject.h"
#include "sornclient/ISornClient.h"
#include "sornclient/MessageBody.h"

namespace online {

class WorldItem final : public InterfaceObject<IWorldItem> {
public:
    explicit WorldItem(const WorldEntry& itemsEntry) : entry(itemsEntry) {}

    // The texts belong to the item, so the pointers hold only as long as somebody keeps a
    // reference to it.
    const char16_t* GetName() override { return entry.name.CString(); }
    const char* GetText() override { return entry.text.CString(); }
    int32_t GetValue() override { return entry.value; }

private:
    const WorldEntry entry;
};

class WorldEnumerator final : public InterfaceObject<IWorldEnumerator> {
public:
    explicit WorldEnumerator(const std::vector<WorldEntry>& worlds);

    Result Next(uint32_t count, IWorldItem** out, uint32_t* fetched) override;
    Result Skip(uint32_t count) override;
    Result Reset() override;
    // Counts all items, wherever the position is.
    uint32_t GetCount() override { return static_cast<uint32_t>(items.size()); }

private:
    std::vector<Ref<WorldItem>> items;
    // Index of the item that Next gives first; never beyond items.size().
    size_t next = 0;
};

}  // namespace online
