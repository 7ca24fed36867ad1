#include "launcher/app/agent/WorldCategories.h"

#include <algorithm>
#include <tuple>

#include "platform/Text.h"

namespace launcher {

namespace {

// The first categories have the hints of their order.
enum Category : uint8_t { Players, Kingdoms, German, French, Test, CategoryCount };

struct Known {
    const char16_t* world;
    Category category;
};
constexpr Known Worlds[] = {
    {u"Cold Anvil", Players},    {u"Anvil Trial", Players}, {u"Hammer Trial", Players},  {u"Nine Stones", Kingdoms},
    {u"Stones Trial", Kingdoms}, {u"Birkholt", German},     {u"Birkholt Trial", German}, {u"Gannet Bay", French},
    {u"Gannet Trial", French},   {u"Shadow", Test},         {u"Anvil Trial", Test},      {u"Hammer Trial", Test},
    {u"Stones Trial", Test},
};

bool IsOf(Category category, const std::u16string& world) {
    return std::ranges::any_of(Worlds, [&](const Known& each) {
        return each.category == category && platform::CompareNoCase(each.world, world.c_str()) == 0;
    });
}

bool IsHostile(const std::u16string& world) {
    return IsOf(Players, world) || IsOf(Kingdoms, world);
}

}  // namespace

bool IsWorldOf(Continent continent, const std::u16string& world) {
    const bool isEuropean = IsOf(German, world) || IsOf(French, world), isTest = IsOf(Test, world);
    switch (continent) {
        case Continent::America: return !isEuropean && !isTest;
        case Continent::Europe: return isEuropean;
        case Continent::Test: return isTest;
    }
    return false;
}

void DecorateWorlds(std::vector<LWorldCandidate>& worlds, Continent continent, const std::u16string (&hints)[4]) {
    std::erase_if(worlds,
                  [&](const LWorldCandidate& each) { return each.name.empty() || !IsWorldOf(continent, each.name); });
    for (LWorldCandidate& each : worlds) {
        each.isHostile = IsHostile(each.name);
        for (uint8_t i = Players; i <= French && each.description.empty(); ++i) {
            if (IsOf(static_cast<Category>(i), each.name)) each.description = hints[i];
        }
    }
    std::ranges::stable_sort(worlds, [](const LWorldCandidate& a, const LWorldCandidate& b) {
        if (a.isHostile != b.isHostile) return b.isHostile;
        return platform::CompareNoCase(a.name.c_str(), b.name.c_str()) < 0;
    });
}

}  // namespace launcher
