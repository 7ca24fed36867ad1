#pragma once

// What scripts tell the interface of fellowships, crafts, allegiances and shops. These records are never packed:
// scripts fill them, and panels read them.

#include <algorithm>
#include <array>
#include <vector>

#include "client/qualities/ObjectRecords.h"
#include "client/qualities/records/RecordMembers.h"
#include "core/HashTable.h"
#include "core/List.h"

class FellowAdaptor {
public:
    StringInfo name;
    uint32_t level = 0;
    // What others have done to him counts for itself.
    uint32_t health = 0, healthLoss = 0, mostHealth = 0;
    uint32_t vigor = 0, vigorLoss = 0, mostVigor = 0;
    uint32_t cell = 0;

    template <class Each>
    static void Members(Each each) {
        each("name", Never, &FellowAdaptor::name);
        each("level", Never, &FellowAdaptor::level);
        each("health", Never, &FellowAdaptor::health);
        each("health_loss", Never, &FellowAdaptor::healthLoss);
        each("most_health", Never, &FellowAdaptor::mostHealth);
        each("vigor", Never, &FellowAdaptor::vigor);
        each("vigor_loss", Never, &FellowAdaptor::vigorLoss);
        each("most_vigor", Never, &FellowAdaptor::mostVigor);
        each("cell", Never, &FellowAdaptor::cell);
    }
};

class FellowshipAdaptor {
public:
    HashTable<InstanceID, FellowAdaptor> fellows{32};
    wpstring name;
    InstanceID leader = InstanceID::Null;
    uint32_t sharesExperience = 0;
    uint32_t looting = 0;

    // False, and nothing changes, when he is there already.
    bool AddFellow(InstanceID id, const FellowAdaptor& fellow) { return fellows.Insert(id, fellow); }

    template <class Each>
    static void Members(Each each) {
        each("fellows", Never, &FellowshipAdaptor::fellows);
        each("name", Never, &FellowshipAdaptor::name);
        each("leader", Never, &FellowshipAdaptor::leader);
        each("shares_experience", Never, &FellowshipAdaptor::sharesExperience);
        each("looting", Never, &FellowshipAdaptor::looting);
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
    DataID icon = 0;
    uint32_t craft = 0;
    uint32_t isListed = 0;
    uint32_t isLocked = 0;
    uint32_t charges = 0xFFFFFFFF;  // how often it can still be used, for those that wear off
    double readyTime = 0;           // when it can be made again, in game time

    // How many can be made at once, and what that takes.
    int32_t least = 0, most = 0, usual = 0;
    int32_t slotCount = 0;
    uint32_t fillsItself = 0;
    uint32_t cost = 0, costGrows = 0;
    uint32_t difficulty = 0, difficultyGrows = 0;
    uint32_t hasBand = 0, band = 0;  // a colour of the name, from 0 for what is easy to 6 for what is too hard
    uint32_t hasMargin = 0;
    int32_t margin = 0;    // who lacks more of the skill than this cannot make it
    uint32_t field17 = 0;  // for scripts

    void SetMargin(int32_t newMargin) {
        margin = newMargin;
        hasMargin = 1;
    }

    template <class Each>
    static void Members(Each each) {
        each("id", Never, &RecipeAdaptor::id);
        each("name", Never, &RecipeAdaptor::name);
        each("second_text", Never, &RecipeAdaptor::secondText);
        each("icon", Never, &RecipeAdaptor::icon);
        each("craft", Never, &RecipeAdaptor::craft);
        each("is_listed", Never, &RecipeAdaptor::isListed);
        each("is_locked", Never, &RecipeAdaptor::isLocked);
        each("charges", Never, &RecipeAdaptor::charges);
        each("ready_time", Never, &RecipeAdaptor::readyTime);
        each("least", Never, &RecipeAdaptor::least);
        each("most", Never, &RecipeAdaptor::most);
        each("usual", Never, &RecipeAdaptor::usual);
        each("slot_count", Never, &RecipeAdaptor::slotCount);
        each("fills_itself", Never, &RecipeAdaptor::fillsItself);
        each("cost", Never, &RecipeAdaptor::cost);
        each("cost_grows", Never, &RecipeAdaptor::costGrows);
        each("difficulty", Never, &RecipeAdaptor::difficulty);
        each("difficulty_grows", Never, &RecipeAdaptor::difficultyGrows);
        each("has_band", Never, &RecipeAdaptor::hasBand);
        each("band", Never, &RecipeAdaptor::band);
        each("has_margin", Never, &RecipeAdaptor::hasMargin);
        each("margin", Never, &RecipeAdaptor::margin);
        each("field17", Never, &RecipeAdaptor::field17);
    }
};

class IngredientAdaptor {
public:
    uint32_t slot = 0;    // from 1 on
    uint32_t field2 = 0;  // for scripts, like the switch
    StringInfo name;
    uint32_t isOn = 0;

    template <class Each>
    static void Members(Each each) {
        each("slot", Never, &IngredientAdaptor::slot);
        each("field2", Never, &IngredientAdaptor::field2);
        each("name", Never, &IngredientAdaptor::name);
        each("is_on", Never, &IngredientAdaptor::isOn);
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
    InstanceID object = InstanceID::Null;
    StringInfo name;
    StringInfo title;
    uint64_t experience = 0;  // what he has learned for his patron
    uint32_t level = 0;
    uint32_t race = 0, sex = 0;
    uint32_t isOn = 0;  // for scripts, like the next two
    uint32_t field4 = 0;
    Uncopied<uint32_t> field5;

    template <class Each>
    static void Members(Each each) {
        each("object", Never, &AllegianceDataAdaptor::object);
        each("name", Never, &AllegianceDataAdaptor::name);
        each("title", Never, &AllegianceDataAdaptor::title);
        each("experience", Never, &AllegianceDataAdaptor::experience);
        each("level", Never, &AllegianceDataAdaptor::level);
        each("race", Never, &AllegianceDataAdaptor::race);
        each("sex", Never, &AllegianceDataAdaptor::sex);
        each("is_on", Never, &AllegianceDataAdaptor::isOn);
        each("field4", Never, &AllegianceDataAdaptor::field4);
        each("field5", Never, &AllegianceDataAdaptor::field5);
    }
};

class AllegianceProfileAdaptor {
public:
    enum Entry : uint8_t { Viewed, Patron, Monarch };

    std::array<AllegianceDataAdaptor, 3> entries;
    Uncopied<std::array<uint32_t, 3>> entryFlags;
    List<AllegianceDataAdaptor> list;
    std::vector<uint32_t> listFlags;  // one for each in the list
    uint32_t size = 0;
    StringInfo name;
    StringInfo message;
    uint32_t field2 = 0;  // for scripts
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
        each("size", Never, &AllegianceProfileAdaptor::size);
        each("name", Never, &AllegianceProfileAdaptor::name);
        each("message", Never, &AllegianceProfileAdaptor::message);
        each("field2", Never, &AllegianceProfileAdaptor::field2);
        each("ids", Never, &AllegianceProfileAdaptor::ids);
    }
};

class UIShop {
public:
    uint32_t id = 0;
    StringInfo name;
    StringInfo description;
    StringInfo sortLabel;
    DataID picture = 0;
    List<UIShopSale> sales;  // one page of them
    uint32_t firstSale = 0;
    uint32_t saleCount = 0;  // on all pages

    // The first with this id; false, and nothing changes, when there is none.
    bool FindSale(uint32_t saleId, UIShopSale& out) const;

    template <class Each>
    static void Members(Each each) {
        each("id", Never, &UIShop::id);
        each("name", Never, &UIShop::name);
        each("description", Never, &UIShop::description);
        each("sort_label", Never, &UIShop::sortLabel);
        each("picture", Never, &UIShop::picture);
        each("sales", Never, &UIShop::sales);
        each("first_sale", Never, &UIShop::firstSale);
        each("sale_count", Never, &UIShop::saleCount);
    }
};
