/*
 * Packs and unpacks the tree of a layout: elements hold states, and states hold further elements.
 * PackNested and the Serialize methods call each other down the tree, with a number of levels that
 * shrinks at each step from a state to its children. FinishLoad then gives the elements their
 * owner, which Resolve needs to follow a reference to another element of the layout. Lookups
 * search their lists from the front, so the first match counts.
 */
#include "client/ui/layout/UILayout.h"

#include <algorithm>

#include "client/data/DataNames.h"
#include "client/ui/layout/UIName.h"

namespace {

const DataClass uiLayout(UILayout::Type, NewDataObject<UILayout>);

constexpr uint32_t MostLevels = 64;  // of elements in elements
constexpr uint32_t Stateless = UIName("stateless"), Reference = UIName("reference"), Referent = UIName("referent");

// Records that are told how deep they lie. Of two with one id the first counts.
template <class Record>
bool PackNested(PackCursor& cursor, std::vector<Record>& records, uint32_t count, uint32_t levels) {
    if (!cursor.IsUnPacking()) {
        return std::ranges::all_of(records, [&](Record& each) { return each.Serialize(cursor, levels); });
    }
    records.clear();
    for (; count > 0; count--) {
        Record record;
        if (!record.Serialize(cursor, levels)) return false;
        // A repeated id is dropped after it has been read in full, so that the cursor stands at
        // the next record.
        if (std::ranges::find(records, record.id, &Record::id) == records.end()) records.push_back(std::move(record));
    }
    return true;
}

// The pointer is weak because the copy holds these elements itself: a shared one would keep the
// copy alive for ever.
void MarkAsPartOf(const std::shared_ptr<UIElementDesc>& copy, UIElementDesc& element) {
    element.copy = copy;
    for (UIStateDesc& state : element.states) {
        for (UIElementDesc& child : state.children)
            MarkAsPartOf(copy, child);
    }
}

void CollectDataIDs(const std::vector<UIElementDesc>& elements, QualifiedDataIDSet& out) {
    for (const UIElementDesc& element : elements) {
        for (const UIStateDesc& state : element.states) {
            CollectDataIDs(state.children, out);
            for (const UIPropertyRecord& property : state.properties) {
                if (property.kind == UIPropertyRecord::Kind::DataId) out.Add(property.value);
            }
            for (const UIMedia& media : state.media)
                media.CollectDataIDs(out);
        }
    }
}

}  // namespace

bool UIPropertyRecord::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, name, kind)) return false;
    cursor.Align();
    // A record of an unknown kind, such as 8, is taken as name and kind without a value, and
    // reading goes on.
    const bool isKnown = kind >= Kind::Id && kind <= Kind::DataId;
    const bool isRead = kind == Kind::Text ? PackField(cursor, text) : !isKnown || PackField(cursor, value);
    cursor.Align();
    return isRead;
}

bool UITransition::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, kind, trigger, otherState)) return false;
    const auto number = static_cast<uint32_t>(kind);
    // Indexed by kind. A Fade, 3, has two values and a Rotation, 4, has three, followed by
    // duration and flags; 0 and numbers from 5 on end after otherState.
    constexpr uint32_t valueCounts[] = {0, 4, 4, 2, 3};
    if (number == 0 || number >= std::size(valueCounts)) return true;  // nothing more is stored
    for (uint32_t i = 0; i < valueCounts[number]; i++) {
        if (!PackField(cursor, values[i])) return false;
    }
    return PackFields(cursor, duration, flags);
}

const UIPropertyRecord* UIStateDesc::FindProperty(uint32_t name) const {
    const auto found = std::ranges::find(properties, name, &UIPropertyRecord::name);
    return found == properties.end() ? nullptr : &*found;
}

bool UIStateDesc::Serialize(PackCursor& cursor, uint32_t levels) {
    if (!PackFields(cursor, id, flags, rect)) return false;
    cursor.Align();
    constexpr uint32_t SmallestElement = 28;
    auto count = static_cast<uint32_t>(children.size());
    // Elements of the layout start with 64 levels and each generation has one less, so an element
    // with 0 left may have no children. There levels - 1 wraps round, but no child is left to
    // receive it.
    const bool isWhole = PackFields(cursor, properties, media, transitions) &&
                         PackCount(cursor, count, SmallestElement) && (count == 0 || levels > 0) &&
                         PackNested(cursor, children, count, levels - 1);
    cursor.Align();
    return isWhole;
}

const UIStateDesc* UIElementDesc::FindState(uint32_t state) const {
    const auto found = std::ranges::find(states, state, &UIStateDesc::id);
    return found == states.end() ? nullptr : &*found;
}

const UIStateDesc* UIElementDesc::FindStateOrStateless(uint32_t state) const {
    const UIStateDesc* const own = FindState(state);
    return own ? own : FindState(Stateless);
}

// The copied elements keep their owner, so references in the copy still resolve in the same
// layout.
std::shared_ptr<UIElementDesc> UIElementDesc::MakeCopy() const {
    auto made = std::make_shared<UIElementDesc>(*this);
    MarkAsPartOf(made, *made);
    return made;
}

const UIElementDesc* UIElementDesc::Resolve() const {
    const UIElementDesc* found = this;
    // As many steps as there are descriptions lead round a ring.
    for (size_t steps = owner ? owner->elements.size() + 1 : 0; found && found->type == Reference; steps--) {
        const UIStateDesc* const always = found->FindState(Stateless);
        // With two elements steps starts at 3, so a ring of A and B ends here in null after three
        // moves. Without an owner it starts at 0, and a reference ends here before owner is used.
        if (!always || steps == 0) return nullptr;
        // The kind is tested too, so a property of the same name but another kind is passed over.
        const auto isReferent = [](const UIPropertyRecord& each) {
            return each.name == Referent && each.kind == UIPropertyRecord::Kind::Id;
        };
        const auto referent = std::ranges::find_if(always->properties, isReferent);
        found = referent == always->properties.end() ? nullptr : owner->FindElement(referent->value);
    }
    return found;
}

bool UIElementDesc::Serialize(PackCursor& cursor, uint32_t levels) {
    if (!PackFields(cursor, id, type, initialState, rect, left, top, right, bottom)) return false;
    auto count = static_cast<uint16_t>(states.size());
    if (!PackField(cursor, count)) return false;
    cursor.Align();
    // States take the same number of levels, as they are no step down themselves.
    const bool isWhole = PackNested(cursor, states, count, levels);
    cursor.Align();
    return isWhole;
}

void UIElementDesc::SetOwner(UILayout& layout) {
    owner = &layout;
    for (UIStateDesc& state : states) {
        for (UIElementDesc& child : state.children)
            child.SetOwner(layout);
    }
}

bool UILayout::Serialize(PackCursor& cursor) {
    auto count = static_cast<uint16_t>(elements.size());
    if (!DataObject::Serialize(cursor) ||
        !PackFields(cursor, dependencies, stringTable, designWidth, designHeight, count)) {
        return false;
    }
    cursor.Align();
    return PackNested(cursor, elements, count, MostLevels);
}

void UILayout::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DataID each : dependencies)
        out.Add(each);
    CollectDataIDs(elements, out);
}

bool UILayout::FinishLoad() {
    for (UIElementDesc& each : elements)
        each.SetOwner(*this);
    return true;
}

void UILayout::Reset() {
    dependencies.clear();
    elements.clear();
}

PString UILayout::LogNameOf(DataID id) {
    PString name = GetDataIDNameOfType(id, Type);
    // Padded to eight digits: 0x1A reads 0000001a.
    if (name.IsEmpty()) name.Format("%08x", id);
    return name;
}

const UIElementDesc* UILayout::FindElement(uint32_t id) const {
    // Searches the top of the tree alone; elements inside states are not found.
    const auto found = std::ranges::find(elements, id, &UIElementDesc::id);
    return found == elements.end() ? nullptr : &*found;
}
