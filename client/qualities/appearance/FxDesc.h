#pragma once

// What is played when an effect fires on an object: ids to choose from, colours, waveforms, something that appears, and
// many numbers, whose meaning lies with the code that plays them. Nearly all of them are usually at their defaults, so
// only the others are packed (core/PresentMembers.h).

#include <array>
#include <vector>

#include "client/data/properties/EntityDesc.h"
#include "client/qualities/appearance/IconDesc.h"
#include "core/FlatTable.h"
#include "core/math/Vector.h"
#include "core/math/Waveform.h"

struct FxColorBlock {
    ColorWord color;
    Vector vectorA;
    Vector vectorB{0, 1, 0};
    DataID id = 0;
    uint32_t wordA = 0;
    float floatA = 1;
    uint32_t wordB = 0;
    float floatB = 0.1f;
    float floatC = 1;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each);
};

struct FxWaveBlock {
    DataID id = 0;
    Vector vector;
    float number = 1;
    ColorWord color;
    std::array<Waveform, 3> waves;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each);
};

struct FxEntityBlock {
    EntityDesc entity;
    uint32_t word = 0;
    float number = 0.25f;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each) {
        each("entity", Always, &FxEntityBlock::entity);
        each("word", Always, &FxEntityBlock::word);
        each("number", Always, &FxEntityBlock::number);
    }
};

struct FxWordBlock {
    uint32_t word1 = 0;
    uint32_t word2 = 0;
    uint32_t word3 = 0;
    uint32_t word4 = 0;
    uint32_t word5 = 0;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each) {
        each("word_1", Always, &FxWordBlock::word1);
        each("word_2", Always, &FxWordBlock::word2);
        each("word_3", Always, &FxWordBlock::word3);
        each("word_5", Always, &FxWordBlock::word5);
        each("word_4", Always, &FxWordBlock::word4);
    }
};

class FxDesc : public PackObj {
public:
    using IdList = std::vector<DataID>;

    uint32_t switchA = 1;
    uint32_t switchB = 1;
    uint32_t wordC = 0;
    FlatTable<uint32_t, uint32_t> keys{32};
    float floatD = 0;
    IdList listA;
    IdList listB;
    uint32_t wordE = 0;
    uint32_t wordF = 0;
    // Each block means something when the word behind it is not 0.
    FxColorBlock colors;
    uint32_t wordG = 0;
    FxWaveBlock waves;
    uint32_t wordH = 0;
    FxEntityBlock entity;
    uint32_t wordI = 0;
    FxWordBlock words;
    uint32_t wordJ = 0;
    DataID idK = 0;
    DataID idL = 0;
    DataID idM = 0;
    std::array<uint32_t, 2> pairN{};
    uint32_t wordO = 0;
    float floatP = 1;
    uint32_t wordQ = 0;
    uint32_t wordR = 0;
    std::array<float, 4> floatsS{1, 1, 1, 1};  // of word R
    float floatT = 0;
    uint32_t wordU = 0;
    IdList listC;
    uint32_t wordV = 0;
    uint32_t wordW = 0;
    Vector vectorX;
    uint32_t wordY1 = 0;
    uint32_t wordY2 = 0;
    uint32_t wordY3 = 0;
    DataID idZ = 0;
    float extra1 = 15;
    uint32_t extra2 = 0;
    uint32_t extra3 = 0;
    uint32_t extra4 = 0;
    uint32_t extra5 = 0;
    uint32_t extra6 = 0;
    uint32_t extra7 = 0;
    uint32_t extra8 = 0;
    uint32_t extra9 = 0;

    template <class Each>
    static void Members(Each each);

    void Reset() { *this = FxDesc(); }
    uint64_t PresenceMask() const;
    // One of the ids by chance; 0 when there is none.
    DataID PickFromListA() const { return PickFrom(listA); }
    DataID PickFromListC() const { return PickFrom(listC); }
    void CollectDataIds(QualifiedDataIDSet& out) const;
    // Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;

private:
    static DataID PickFrom(const IdList& list);
};

template <class Each>
void FxColorBlock::Members(Each each) {
    each("color", Always, &FxColorBlock::color);
    each("vector_a", Always, &FxColorBlock::vectorA);
    each("vector_b", Always, &FxColorBlock::vectorB);
    each("id", Always, &FxColorBlock::id);
    each("word_a", Always, &FxColorBlock::wordA);
    each("float_a", Always, &FxColorBlock::floatA);
    each("word_b", Always, &FxColorBlock::wordB);
    each("float_b", Always, &FxColorBlock::floatB);
    each("float_c", Always, &FxColorBlock::floatC);
}

template <class Each>
void FxWaveBlock::Members(Each each) {
    each("color", Always, &FxWaveBlock::color);
    each("id", Always, &FxWaveBlock::id);
    each("vector", Always, &FxWaveBlock::vector);
    each("number", Always, &FxWaveBlock::number);
    each("waves", Always, &FxWaveBlock::waves);
}

template <class Each>
void FxDesc::Members(Each each) {
    constexpr uint64_t High = uint64_t{1} << 32;
    each("list_a", 0x1, &FxDesc::listA);
    each("list_b", High * 0x80, &FxDesc::listB);
    each("list_c", 0x2, &FxDesc::listC);
    each("id_l", 0x4, &FxDesc::idL);
    each("id_m", 0x8, &FxDesc::idM);
    each("pair_n", 0x10, &FxDesc::pairN);
    each("float_d", 0x20, &FxDesc::floatD);
    each("float_p", 0x40, &FxDesc::floatP);
    each("word_v", 0x80, &FxDesc::wordV);
    each("word_w", 0x100, &FxDesc::wordW);
    each("vector_x", 0x200, &FxDesc::vectorX);
    each("word_g", 0x400, &FxDesc::wordG);
    each("colors", 0x400, &FxDesc::colors, Accompanies());
    each("word_e", 0x800, &FxDesc::wordE);
    each("word_f", 0x1000, &FxDesc::wordF);
    each("word_o", 0x2000, &FxDesc::wordO);
    each("word_q", 0x4000, &FxDesc::wordQ);
    each("word_r", 0x8000, &FxDesc::wordR);
    each("floats_s", 0x8000, &FxDesc::floatsS, Accompanies());
    each("word_u", 0x10000, &FxDesc::wordU);
    each("id_z", 0x20000, &FxDesc::idZ);
    each("extra_1", 0x40000, &FxDesc::extra1);
    each("float_t", High * 0x20, &FxDesc::floatT);
    each("extra_2", 0x80000, &FxDesc::extra2);
    each("extra_3", 0x100000, &FxDesc::extra3);
    each("extra_4", 0x200000, &FxDesc::extra4);
    each("extra_5", 0x400000, &FxDesc::extra5);
    each("extra_8", 0x800000, &FxDesc::extra8);
    each("extra_7", High * 0x8, &FxDesc::extra7);
    each("extra_9", 0x1000000, &FxDesc::extra9);
    each("switch_a", 0x2000000, &FxDesc::switchA);
    each("switch_b", 0x4000000, &FxDesc::switchB);
    each("keys", 0x8000000, &FxDesc::keys);
    each("word_y2", 0x10000000, &FxDesc::wordY2);
    each("word_y1", 0x20000000, &FxDesc::wordY1);
    each("extra_6", 0x40000000, &FxDesc::extra6);
    each("word_h", 0x80000000, &FxDesc::wordH);
    each("waves", 0x80000000, &FxDesc::waves, Accompanies());
    each("word_j", High * 0x2, &FxDesc::wordJ);
    each("words", High * 0x2, &FxDesc::words, Accompanies());
    each("word_i", High * 0x1, &FxDesc::wordI);
    each("entity", High * 0x1, &FxDesc::entity, Accompanies());
    each("word_c", High * 0x4, &FxDesc::wordC);
    each("id_k", High * 0x10, &FxDesc::idK);
    each("word_y3", High * 0x40, &FxDesc::wordY3);
}
