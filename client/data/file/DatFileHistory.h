#pragma once

// The numbers of the changes that a data file has had from outside, stored in the file itself.
//
// Packed, they are sorted and distinct. The count comes first; then a word with the top bit clear is a value of 31 bits
// with its sign, and a word -n is a run of n values, the first of which follows.

#include <vector>

#include "core/PackObj.h"

class DatFileHistory : public PackObj {
public:
    static constexpr uint32_t MostValues = 100000;

    // A full one stays as it is.
    void Add(int32_t value);
    void Normalize();
    const std::vector<int32_t>& Values() const { return values; }

    bool Serialize(PackCursor& cursor) override;

private:
    void PackRuns(PackCursor& cursor);
    bool UnPackRuns(PackCursor& cursor);

    std::vector<int32_t> values;
    bool isSorted = true;
};
