#include "launcher/app/pages/LCharacterList.h"

#include "launcher/app/pages/Texts.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/Text.h"

namespace launcher {

void LCharacterList::OnSetup() {
    InsertColumn(0, TextOf(App().Module(), CharactersTab));
}

bool LCharacterList::OnSize(int32_t width, int32_t, platform::SizeKind) {
    if (ColumnCount() == 1) SetColumnWidth(0, width);
    return false;
}

void LCharacterList::Fill(std::vector<LCharacterCandidate> characters) {
    const LCharacterCandidate* const selected = Selected();
    const LCharacterCandidate before = selected ? *selected : LCharacterCandidate();
    const auto add = [&] {
        shown = std::move(characters);
        for (size_t i = 0; i < shown.size(); ++i)
            InsertItem(shown[i].GetLabel(), platform::header::Item::NoImage, 0, i);
    };
    Refill(add, [&] { return SelectByWorldAndCharacter(before.world.name, before.name) != NoRow; });
}

int32_t LCharacterList::SelectByWorldAndCharacter(const std::u16string& world, const std::u16string& character) {
    const auto isSame = [](const std::u16string& a, const std::u16string& b) {
        return platform::CompareNoCase(a.c_str(), b.c_str()) == 0;
    };
    return SelectWhere([&](int32_t row) {
        const LCharacterCandidate* const each = Find(shown, row);
        return each && isSame(each->world.name, world) && isSame(each->name, character);
    });
}

const LWorldCandidate* LCharacterList::WorldOf(int32_t row) const {
    const LCharacterCandidate* const character = Find(shown, row);
    return character ? &character->world : nullptr;
}

bool LCharacterList::ApplySelection(LAgent& agent) const {
    const LCharacterCandidate* const character = Selected();
    if (!character) return false;
    agent.SetProperty(property::World, LValue::OfText(character->world.name));
    agent.SetProperty(property::Character, LValue::OfText(character->name));
    return true;
}

platform::Shortcut LCharacterList::DescribeShortcut() const {
    const LCharacterCandidate* const character = Selected();
    if (!character) return {};
    const std::string name = platform::ToUtf8(character->name);
    return {.name = "_" + name + "_" + platform::ToUtf8(character->GetLabel()),
            .program = {},
            .arguments = {{'-', property::World.letter},
                          platform::ToUtf8(character->world.name),
                          {'-', property::Character.letter},
                          name}};
}

}  // namespace launcher
