#pragma once

// What scripts tell the interface of fellowships, crafts, allegiances and shops. These records are never packed:
// scripts fill them, and panels read them.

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
    // How many can be made at once, and what that takes. A band is a colour of the name, from 0 for what is easy to 6
    // for what is too hard.
    enum FirstWord : uint8_t {
        Least,
        Most,
        Usual,
        FillsItself,
        SlotCount,
        HasBand,
        Band,
        Difficulty,
        DifficultyGrows,
        Margin,
        HasMargin
    };
    // Before them stands the time of SetReadyTime.
    enum SecondWord : uint8_t { Icon = 2, Craft, Cost, CostGrows, IsLocked, Listed = 8 };

    uint32_t id = 0;
    StringInfo name;
    StringInfo secondText;
    uint32_t charges = 0xFFFFFFFF;  // how often it can still be used, for those that wear off
    std::array<uint32_t, 11> firstWords{};
    std::array<uint32_t, 9> secondWords{};

    // When it can be made again, in game time.
    double GetReadyTime() const {
        double time;
        std::memcpy(&time, secondWords.data(), sizeof(time));
        return time;
    }
    void SetReadyTime(double time) { std::memcpy(secondWords.data(), &time, sizeof(time)); }
    DataID GetIcon() const { return secondWords[Icon]; }
    uint32_t GetCraft() const { return secondWords[Craft]; }
    bool IsListed() const { return secondWords[Listed] != 0; }

    // Who lacks more of the skill than this cannot make it.
    void SetMargin(uint32_t margin) {
        firstWords[Margin] = margin;
        firstWords[HasMargin] = 1;
    }

    template <class Each>
    static void Members(Each each) {
        each("id", Never, &RecipeAdaptor::id);
        each("name", Never, &RecipeAdaptor::name);
        each("second_text", Never, &RecipeAdaptor::secondText);
        each("charges", Never, &RecipeAdaptor::charges);
        each("first_words", Never, &RecipeAdaptor::firstWords);
        each("second_words", Never, &RecipeAdaptor::secondWords);
    }
};

class IngredientAdaptor {
public:
    uint32_t slot = 0;  // from 1 on
    uint32_t word2 = 0;
    StringInfo name;
    uint32_t word3 = 0;

    template <class Each>
    static void Members(Each each) {
        each("slot", Never, &IngredientAdaptor::slot);
        each("word_2", Never, &IngredientAdaptor::word2);
        each("name", Never, &IngredientAdaptor::name);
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
