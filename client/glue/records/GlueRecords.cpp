/*
 * Keeps weighted numbers in a binary tree laid out in an array, and draws from it without putting
 * back. The sum in an entry covers its own weight and all below it, so the root's sum is the range
 * of a draw, and a changed weight has to be carried up to the root. Pending entries cannot be
 * drawn until they are flushed into the tree.
 */
#include "client/glue/records/GlueRecords.h"

#include "core/Random.h"

void RandomSelectionTable_Int::AddToSums(size_t index, int32_t change) {
    tree[index].sum += change;
    while (index > 0) {
        index = (index - 1) / 2;
        tree[index].sum += change;
    }
}

void RandomSelectionTable_Int::Add(int32_t value, int32_t weight) {
    // Compared by subtraction, since adding first could overflow.
    if (weight <= 0 || weight > INT32_MAX - SumAt(0)) return;
    tree.push_back({value, weight, 0});
    AddToSums(tree.size() - 1, weight);
}

void RandomSelectionTable_Int::AddPending(int32_t value, int32_t weight) {
    if (weight > 0) pending.push_back({value, weight, 0});
}

void RandomSelectionTable_Int::FlushPending() {
    for (const Entry& each : pending)
        Add(each.value, each.weight);
    pending.clear();
}

void RandomSelectionTable_Int::Clear() {
    tree.clear();
    pending.clear();
}

bool RandomSelectionTable_Int::Take(int32_t& value) {
    if (tree.empty()) return false;
    // Each entry stands for as many numbers as it weighs: first itself, then what is on its left, then on its right.
    int32_t drawn = RandomInt(1, tree[0].sum);
    // With weights 5, 3 and 2, a drawn 7 leaves 2 behind the root, which is within the left sum of
    // 3, so the second entry is taken.
    size_t at = 0;
    while (drawn > tree[at].weight) {
        drawn -= tree[at].weight;
        at = 2 * at + 1;
        if (drawn <= SumAt(at)) continue;
        drawn -= SumAt(at);
        at++;
    }
    value = tree[at].value;

    // The last entry takes its place.
    const Entry last = tree.back();
    AddToSums(tree.size() - 1, -last.weight);
    tree.pop_back();
    if (at == tree.size()) return true;
    const int32_t change = last.weight - tree[at].weight;
    tree[at].value = last.value;
    tree[at].weight = last.weight;
    AddToSums(at, change);
    return true;
}

bool RandomSelectionTable_Int::Rebuild() {
    // Backwards, so that both sums below an entry are ready before its own.
    for (size_t i = tree.size(); i-- > 0;) {
        const int64_t sum = int64_t{tree[i].weight} + SumAt(2 * i + 1) + SumAt(2 * i + 2);
        if (tree[i].weight <= 0 || sum > INT32_MAX) return false;
        tree[i].sum = static_cast<int32_t>(sum);
    }
    return true;
}
