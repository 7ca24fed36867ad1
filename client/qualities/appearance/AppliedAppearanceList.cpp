/*
 * Gathers the changes of appearance levels into one list and settles conflicts as each change
 * comes in. MergeLevel walks a level and hands its changes to the merge for their type. Scalars,
 * references and sets go by weight, modifications by weight, target and slot, while descriptions
 * and tinted keys compare no weights. The order in which levels are merged therefore matters.
 */
#include "client/qualities/appearance/AppliedAppearanceList.h"

namespace {

template <class T, class Test>
auto FindNode(const List<T>& list, Test&& test) {
    auto* node = list.First();
    while (node && !test(node->value))
        node = node->next;
    return node;
}

// The one that is there gives way to one that weighs as much or more.
template <class T, class Test>
bool MergeByWeight(List<T>& list, const T& added, Test&& isSame) {
    auto* const node = FindNode(list, isSame);
    if (!node) {
        list.Append(added);
    } else if (added.weight >= node->value.weight) {
        node->value = added;
    }
    return true;
}

}  // namespace

void AppliedAppearanceList::Assign(const AppliedAppearanceList& other) {
    *this = other;
    // Written as a negation so that NaN, which fails both comparisons, is dropped too: 0.5 stays,
    // 1.5 becomes NoThreshold.
    if (!(threshold >= 0 && threshold <= 1)) threshold = NoThreshold;
}

bool AppliedAppearanceList::MergeLevel(const AppliedAppearanceList& level, float keyValue, bool setsOnly) {
    if (setsOnly) {
        for (const WeightedAppearanceSet& set : level.sets)
            MergeSet(set);
        return true;
    }
    for (const AppearanceModification& modification : level.modifications) {
        // What was merged before stays in the list; the scalars and all that follow are not
        // reached.
        if (!MergeModification(modification)) return false;
    }
    // A copy, so that ValueOfKey gives way to this key's value while the level keeps its
    // placeholder for later merges.
    for (AppearanceScalar scalar : level.scalars) {
        if (scalar.value == AppearanceScalar::ValueOfKey) scalar.value = keyValue;
        MergeScalar(scalar);
    }
    for (const AppearanceReference& reference : level.references)
        MergeKeyedReference(reference);
    for (const auto& [ids, array] : level.descriptions)
        MergeDescription(ids, array);
    for (const TintedKey& key : level.tintedKeys) {
        if (!MergeTintedKey(key)) return false;
    }
    return true;
}

// Weight 2 for AnySlot removes weight 1 for slot 3 of the same target, and hides it if it comes
// later. Equal weights do not dominate each other, so two that differ in anything else both stay.
bool AppliedAppearanceList::MergeModification(const AppearanceModification& added) {
    if (FindNode(modifications, [&](const auto& each) { return each.Dominates(added); })) return true;
    // One newcomer can displace several, so the search starts afresh after each removal.
    while (auto* const node = FindNode(modifications, [&](const auto& each) { return added.Dominates(each); }))
        modifications.Remove(node);
    if (FindNode(modifications, [&](const auto& each) { return each == added; })) return false;
    modifications.Append(added);
    return true;
}

// There is one at most.
bool AppliedAppearanceList::MergeScalar(const AppearanceScalar& added) {
    return MergeByWeight(scalars, added, [](const auto&) { return true; });
}

bool AppliedAppearanceList::MergeKeyedReference(const AppearanceReference& added) {
    return MergeByWeight(references, added, [&](const auto& each) { return each.key == added.key; });
}

bool AppliedAppearanceList::MergeSet(const WeightedAppearanceSet& added) {
    return MergeByWeight(sets, added, [&](const auto& each) { return each.set.id == added.set.id; });
}

bool AppliedAppearanceList::MergeDescription(const std::vector<uint32_t>& ids, const FxEntryArray& array) {
    // Keys count as equal when their first ids are, so {5, 7} removes the entry under {5, 9}.
    // Without this, emplace would keep the old array, as it does for empty ids.
    if (!ids.empty()) descriptions.erase(ids);
    descriptions.emplace(ids, array);
    return true;
}

// A key takes the place of one of its kind: with or without data, with or without a colour.
bool AppliedAppearanceList::MergeTintedKey(const TintedKey& added) {
    // Both sides of each comparison are a yes or no, so one id can have up to four kinds side by
    // side.
    const auto isOfKind = [&](const TintedKey& each) {
        return each.id == added.id && !each.data == !added.data &&
               each.color.IsEqual(TintedKey::NoColor) == added.color.IsEqual(TintedKey::NoColor);
    };
    if (auto* old = FindNode(tintedKeys, isOfKind)) {
        for (auto* node = old->next; node; node = node->next) {
            if (node->value.IsEqual(old->value)) old = node;  // the last of those that are equal
        }
        tintedKeys.Remove(old);
    }
    if (FindNode(tintedKeys, [&](const TintedKey& each) { return each.IsEqual(added); })) return false;
    tintedKeys.Append(added);
    return true;
}

void AppliedAppearanceList::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const AppearanceModification& each : modifications) {
        out.Add(each.first);
        out.Add(each.second);
    }
    for (const AppearanceReference& each : references)
        out.Add(each.data);
    for (const WeightedAppearanceSet& each : sets)
        each.set.CollectDependencies(requestKind, out);
    if (requestKind != data_type::AnimData) {
        for (const auto& [ids, array] : descriptions) {
            for (const FxEntry& entry : array)
                entry.CollectDataIds(out);
        }
    }
    for (const TintedKey& each : tintedKeys)
        out.Add(each.data);
}
