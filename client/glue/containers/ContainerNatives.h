#pragma once

// What the natives of all script containers share: tables of functions that many types number each in its own way, and
// iterators.

#include <algorithm>
#include <string_view>

#include "client/script/NativeCall.h"
#include "core/RefCounted.h"

struct NamedFunction {
    const char* name;
    NativeFunction function;
};

// Functions by the numbers of one type: `names` lists them from number 1 on, with "" for a number that none has.
template <const auto& functions, const auto& names>
constexpr auto NumberedMethods() {
    constexpr auto isFunction = [](std::string_view name) { return !name.empty(); };
    std::array<NativeMethod, std::ranges::count_if(names, isFunction)> methods{};
    size_t next = 0;
    for (size_t i = 0; i < std::size(names); i++) {
        if (!isFunction(names[i])) continue;
        const auto* const found = std::ranges::find_if(
            functions, [&](const NamedFunction& each) { return std::string_view(each.name) == names[i]; });
        methods[next++] = {static_cast<uint16_t>(i + 1), found->name, found->function};
    }
    return methods;
}

// A place in a container, as an object of its own. It keeps the container's handle alive, and packs as that handle and
// the number of entries before its own.
//
// Containers forget entries, and put them in another order, while iterators stand on them. So a container gives each
// place the means to find its entry again; an entry that is gone leaves an iterator that designates nothing.
//
//     class Container : public LocallyCounted<Container> {
//         struct Place;                             // made anew, it designates nothing
//         Entry* At(Place& place);                  // null when it designates nothing
//         void Next(Place& place);                  // from an entry, or from nothing
//         void Erase(Place& place);                 // from an entry, which goes, to the one that followed it
//         uint32_t PositionOf(Place& place);        // the number of entries when it designates nothing
//         Place AtPosition(uint32_t position);      // as packed: asked only before anything else is done to it
template <class Container>
class ContainerIterator {
public:
    using Place = typename Container::Place;

    ContainerIterator() = default;
    ContainerIterator(const OrnHeld<Container>& of, const Place& at)
        : container(RefHandle<Container>::Share(of.object)), owner(of.handle), place(at) {}

    // Null when it designates nothing.
    auto* Get() { return container ? container->At(place) : nullptr; }
    bool IsOf(const Container& one) const { return container.Get() == &one; }
    Container* Of() const { return container.Get(); }
    Place& At() { return place; }

    void Next() {
        if (container) container->Next(place);
    }
    bool Erase() {
        if (!Get()) return false;
        container->Erase(place);
        return true;
    }
    // Both designate the same entry, or neither any.
    bool Equals(ContainerIterator& other) { return Get() == other.Get(); }

    void EnumerateHandles(HandleList& handles) const { handles.Add(owner); }
    void RemapHandles(const HandleMap& map, OrnObjectTable& objects) {
        owner = NewHandle(map, owner);
        const OrnObjectRecord* const record = objects.EntryObject(owner);
        container = RefHandle<Container>::Share(record ? NativeClass<Container>::From(*record) : nullptr);
        if (container) place = container->AtPosition(position);
    }
    bool Serialize(PackCursor& cursor) {
        if (cursor.Mode() == PackMode::Pack) position = container ? container->PositionOf(place) : 0;
        return PackFields(cursor, owner, position);
    }

private:
    RefHandle<Container> container;
    OrnHandle owner = NullHandle;
    uint32_t position = 0;  // only while it is packed and unpacked
    Place place{};
};

// What iterators can do. Not every one has all of it.
template <class Container, class Iterator = ContainerIterator<Container>>
struct IteratorFunctions {
    static constexpr NamedFunction Next{"Next", Native<[](Iterator& iterator) { iterator.Next(); }>};
    static constexpr NamedFunction Key{"Key", Native<[](Iterator& iterator) {
                                           const auto* const entry = iterator.Get();
                                           return entry ? Container::KeyOf(*entry)
                                                        : decltype(Container::KeyOf(*entry))();
                                       }>};
    static constexpr NamedFunction Value{"Value", Native<[](Iterator& iterator) {
                                             const auto* const entry = iterator.Get();
                                             return entry ? Container::ValueOf(*entry)
                                                          : decltype(Container::ValueOf(*entry))();
                                         }>};
    static constexpr NamedFunction Equals{"Equals", Native<[](Iterator& a, Iterator& b) { return a.Equals(b); }>};
    static constexpr NamedFunction IsValid{"IsValid", Native<[](Iterator& it) { return it.Get() != nullptr; }>};
    static constexpr NamedFunction Erase{"Erase", Native<[](Iterator& iterator) { iterator.Erase(); }>};
};

// A container and its iterator, whose number is the next one, with all that scripts can do with them.
template <class Container, const auto& functions, const auto& names, const auto& walkFunctions, const auto& walkNames>
class ContainerType {
public:
    ContainerType(uint32_t id, const char* name, const char* iteratorName)
        : type(id, name), natives(Methods), iteratorType(id + 1u, iteratorName), iteratorNatives(WalkMethods) {}

private:
    static constexpr auto Methods = NumberedMethods<functions, names>();
    static constexpr auto WalkMethods = NumberedMethods<walkFunctions, walkNames>();

    const GlueType<Container> type;
    const NativesOf<Container> natives;
    const GlueType<ContainerIterator<Container>> iteratorType;
    const NativesOf<ContainerIterator<Container>> iteratorNatives;
};
