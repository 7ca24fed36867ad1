#pragma once

// What scripts tell the interface of fellowships, crafts, allegiances and shops. These records are never packed: scripts
// fill them, and panels read them.

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "client/qualities/ObjectRecords.h"
#include "client/qualities/records/RecordMembers.h"
#include "core/HashTable.h"
#include "core/List.h"

class FellowAdaptor {
public:
    // What others have done to him counts for itself.
    enum Word : uint8_t { Level, Health, MostHealth, Vigor, MostVigor, HealthLoss, VigorLoss, Cell };

    StringInfo name;
    std::array<uint32_t, 8> words{};

    template <class Each>
    static void Members(Each each) {
        each("name", Never, &FellowAdaptor::name);
        each("words", Never, &FellowAdaptor::words);
    }
};

class FellowshipAdaptor {
public:
    enum Word : uint8_t { SharesExperience, Looting };

    HashTable<InstanceID, FellowAdaptor> fellows{32};
    wpstring name;
    InstanceID object = InstanceID::Null;  // who leads
    std::array<uint32_t, 2> words{};

    // False, and nothing changes, when he is there already.
    bool AddFellow(InstanceID id, const FellowAdaptor& fellow) { return fellows.Insert(id, fellow); }

    template <class Each>
    static void Members(Each each) {
        each("fellows", Never, &FellowshipAdaptor::fellows);
        each("name", Never, &FellowshipAdaptor::name);
        each("object", Never, &FellowshipAdaptor::object);
        each("words", Never, &FellowshipAdaptor::words);
    }
};

class CraftSkillAdaptor {
public:
    uint32_t id = 0;
    StringInfo name;
    StringInfo secondText;
    DataID icon = 0;
    uint32_t baseRating = 0;
    uint64_t raiseCost = 0;
    uint32_t rating = 0;  // with all that lies on the player
    float share = 1;      // below 1 he has not learned all of it

    template <class Each>
    static void Members(Each each) {
        each("id", Never, &CraftSkillAdaptor::id);
        each("name", Never, &CraftSkillAdaptor::name);
        each("second_text", Never, &CraftSkillAdaptor::secondText);
        each("icon", Never, &CraftSkillAdaptor::icon);
        each("base_rating", Never, &CraftSkillAdaptor::baseRating);
        each("raise_cost", Never, &CraftSkillAdaptor::raiseCost);
        each("rating", Never, &CraftSkillAdaptor::rating);
        each("share", Never, &CraftSkillAdaptor::share);
    }
};

class RecipeAdaptor {
public:
    uint32_t id = 0;
    StringInfo name;
    StringInfo secondText;
    uint32_t word2 = 0xFFFFFFFF;
    std::array<uint32_t, 11> firstWords{};  // the last two: the source, and whether there is one
    std::array<uint32_t, 9> secondWords{};

    // When it can be made again, in game time.
    double GetReadyTime() const {
        double time;
        std::memcpy(&time, secondWords.data(), sizeof(time));
        return time;
    }
    void SetReadyTime(double time) { std::memcpy(secondWords.data(), &time, sizeof(time)); }
    DataID GetIcon() const { return secondWords[2]; }
    uint32_t GetCraft() const { return secondWords[3]; }
    bool IsListed() const { return secondWords[8] != 0; }

    void SetSource(uint32_t source) {
        firstWords[9] = source;
        firstWords[10] = 1;
    }

    template <class Each>
    static void Members(Each each) {
        each("id", Never, &RecipeAdaptor::id);
        each("name", Never, &RecipeAdaptor::name);
        each("second_text", Never, &RecipeAdaptor::secondText);
        each("word_2", Never, &RecipeAdaptor::word2);
        each("first_words", Never, &RecipeAdaptor::firstWords);
        each("second_words", Never, &RecipeAdaptor::secondWords);
    }
};

class IngredientAdaptor {
public:
    uint32_t word1 = 0;
    uint32_t word2 = 0;
    StringInfo text;
    uint32_t word3 = 0;

    template <class Each>
    static void Members(Each each) {
        each("word_1", Never, &IngredientAdaptor::word1);
        each("word_2", Never, &IngredientAdaptor::word2);
        each("text", Never, &IngredientAdaptor::text);
        each("word_3", Never, &IngredientAdaptor::word3);
    }
};

// An entry of the lists in the panels of crafts. Two with one id are the same.
struct IdAndText {
    uint32_t id = 0;
    StringInfo text;

    friend bool operator==(const IdAndText& a, const IdAndText& b) { return a.id == b.id; }
};

class AllegianceDataAdaptor {
public:
    // The first two words are one number: what he has learned for his patron.
    enum Word : uint8_t { Level = 2, Race, Sex };

    InstanceID object = InstanceID::Null;
    StringInfo firstText;
    StringInfo secondText;
    std::array<uint32_t, 7> words{};
    Uncopied<uint32_t> word8;

    uint64_t GetExperience() const { return uint64_t{words[1]} << 32 | words[0]; }

    template <class Each>
    static void Members(Each each) {
        each("object", Never, &AllegianceDataAdaptor::object);
        each("first_text", Never, &AllegianceDataAdaptor::firstText);
        each("second_text", Never, &AllegianceDataAdaptor::secondText);
        each("words", Never, &AllegianceDataAdaptor::words);
        each("word_8", Never, &AllegianceDataAdaptor::word8);
    }
};

class AllegianceProfileAdaptor {
public:
    enum Entry : uint8_t { Viewed, Patron, Monarch };

    std::array<AllegianceDataAdaptor, 3> entries;
    Uncopied<std::array<uint32_t, 3>> entryFlags;
    List<AllegianceDataAdaptor> list;
    std::vector<uint32_t> listFlags;  // one for each in the list
    uint32_t word4 = 0;
    StringInfo firstText;
    StringInfo secondText;
    uint32_t word5 = 0;
    std::vector<InstanceID> ids;

    // Once.
    void AddId(InstanceID id) {
        if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
    }
    // The first entry that has an object; false, and nothing changes, when none has.
    bool GetFirstSetEntry(AllegianceDataAdaptor& out) const;

    template <class Each>
    static void Members(Each each) {
        each("entries", Never, &AllegianceProfileAdaptor::entries);
        each("entry_flags", Never, &AllegianceProfileAdaptor::entryFlags);
        each("list", Never, &AllegianceProfileAdaptor::list);
        each("list_flags", Never, &AllegianceProfileAdaptor::listFlags);
        each("word_4", Never, &AllegianceProfileAdaptor::word4);
        each("first_text", Never, &AllegianceProfileAdaptor::firstText);
        each("second_text", Never, &AllegianceProfileAdaptor::secondText);
        each("word_5", Never, &AllegianceProfileAdaptor::word5);
        each("ids", Never, &AllegianceProfileAdaptor::ids);
    }
};

class UIShop {
public:
    uint32_t word1 = 0;
    std::array<StringInfo, 3> texts;
    uint32_t word2 = 0;
    List<UIShopSale> sales;
    uint32_t word3 = 0;
    uint32_t word4 = 0;

    // The first with this id; false, and nothing changes, when there is none.
    bool FindSale(uint32_t saleId, UIShopSale& out) const;

    template <class Each>
    static void Members(Each each) {
        each("word_1", Never, &UIShop::word1);
        each("texts", Never, &UIShop::texts);
        each("word_2", Never, &UIShop::word2);
        each("sales", Never, &UIShop::sales);
        each("word_3", Never, &UIShop::word3);
        each("word_4", Never, &UIShop::word4);
    }
};
