#include "client/gameui/company/ChatOptionsPage.h"

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/gameui/company/ChatChannels.h"
#include "client/glue/calls/OptionCalls.h"

namespace {

constexpr const char* WindowNames[] = {"ID_Option_Chat1", "ID_Option_Chat2", "ID_Option_Chat3", "ID_Option_Chat4"};
constexpr std::pair<const char*, uint32_t> Sizes[] = {{"ID_Option_ChatSmallerFont", 3},
                                                      {"ID_Option_ChatSmallFont", 0},
                                                      {"ID_Option_ChatMediumFont", 1},
                                                      {"ID_Option_ChatLargeFont", 2}};
constexpr const char* Colors[] = {"ID_Option_ChatColor1", "ID_Option_ChatColor2", "ID_Option_ChatColor3",
                                  "ID_Option_ChatColor4", "ID_Option_ChatColor5", "ID_Option_ChatColor6",
                                  "ID_Option_ChatColor7", "ID_Option_ChatColor8", "ID_Option_ChatColor9",
                                  "ID_Option_ChatColor10"};
constexpr uint32_t AlwaysKept = 0x84;  // channels that no box stands for

// Sizes are listed from the smallest on, whatever their numbers are.
uint32_t PlaceOfSize(uint32_t size) {
    const auto* const found = std::ranges::find(Sizes, size, [](const auto& each) { return each.second; });
    return found == std::end(Sizes) ? 1 : static_cast<uint32_t>(found - std::begin(Sizes));
}

// Where one can speak.
bool IsPlaceToSpeak(const ChatChannel& channel) {
    return channel.bit == chat_channel::Say || channel.command;
}

uint32_t RowOf(const ChatChannel& channel) {
    return static_cast<uint32_t>(&channel - chat_channel::All);
}

}  // namespace

ChatOptionsPage::ChatOptionsPage(UIController& parent)
    : OptionsPage(parent, {UIName("ChatPage"), UIName("ChatOptionsList"), UIName("ChatTab")}, true) {
    for (const ChatChannel& each : chat_channel::All) {
        if (each.isHidden) continue;
        each.bit == chat_channel::DevotedWindows ? AddDevotedWindows(each) : AddRow(each);
    }
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::ChatSettingsChanged, *this);
    }
    Reload();
}

void ChatOptionsPage::AddDevotedWindows(const ChatChannel& channel) {
    OptionTree& section = AddSection(channel.label);
    for (size_t i = 0; i < Windows; i++) {
        devoted[i] = &section.Add(std::make_unique<OptionDropDown>(*this));
        devoted[i]->SetLabelToken(WindowNames[i]);
        for (const ChatChannel& each : chat_channel::All) {
            if (IsPlaceToSpeak(each)) devoted[i]->AddChoice(RowOf(each), each.label);
        }
    }
}

void ChatOptionsPage::AddRow(const ChatChannel& channel) {
    const bool isEntry = channel.bit == chat_channel::Entry;
    OptionTree& section = AddSection(channel.label);
    Row& row = rows.emplace_back(Row{channel});
    row.size = &section.Add(std::make_unique<OptionDropDown>(*this));
    row.size->SetLabelToken("ID_Option_ChatFontSize");
    // What is written has to fit into its line.
    for (uint32_t i = 0; i < std::size(Sizes) - isEntry; i++)
        row.size->AddChoice(i, Sizes[i].first);
    row.color = &section.Add(std::make_unique<OptionDropDown>(*this));
    row.color->SetLabelToken("ID_Option_ChatFontColor");
    for (uint32_t i = 0; i < std::size(Colors); i++)
        row.color->AddChoice(i, Colors[i]);
    if (isEntry) return;
    for (size_t i = 0; i < Windows; i++) {
        row.shown[i] = &section.Add(std::make_unique<OptionCheckbox>(*this));
        row.shown[i]->SetLabelToken(WindowNames[i]);
    }
    row.popsUp = &section.Add(std::make_unique<OptionCheckbox>(*this));
    row.popsUp->SetLabelToken("ID_Option_ChatPopup");
}

void ChatOptionsPage::Reload() {
    GameplayOptionsProfile profile;
    const GameplayOptionsProfile usual;
    if (!MayReload() || !weenie_call::GetOptions(PlayerWeenie(), profile)) return;
    // What is usual is what a button brings back.
    const auto show = [](auto* control, auto stored, auto start) {
        if (!control) return;
        control->SetDefault(start);
        control->SetStored(stored);
    };
    for (const Row& row : rows) {
        const uint32_t bit = row.channel.bit;
        show(row.size, PlaceOfSize(profile.GetChannelFontSize(bit)), PlaceOfSize(usual.GetChannelFontSize(bit)));
        show(row.color, profile.GetChannelColor(bit), usual.GetChannelColor(bit));
        show(row.popsUp, profile.GetChannelPopup(bit), usual.GetChannelPopup(bit));
        for (uint32_t i = 0; i < Windows; i++)
            show(row.shown[i], (profile.GetFilterMask(i + 1) & bit) != 0, (usual.GetFilterMask(i + 1) & bit) != 0);
    }
    const auto placeOf = [](const GameplayOptionsProfile& of, uint32_t window) {
        const auto* const found = std::ranges::find(chat_channel::All, of.GetKeyedValue16(window), &ChatChannel::bit);
        const bool isOffered = found != std::end(chat_channel::All) && IsPlaceToSpeak(*found);
        return RowOf(isOffered ? *found : *std::ranges::find(chat_channel::All, chat_channel::Say, &ChatChannel::bit));
    };
    for (uint32_t i = 0; i < Windows; i++)
        show(devoted[i], placeOf(profile, i + 1), placeOf(usual, i + 1));
    UpdateButtons();
}

void ChatOptionsPage::Apply() {
    WeenieObject* const player = PlayerWeenie();
    GameplayOptionsProfile profile;
    if (!weenie_call::GetOptions(player, profile)) return;
    isApplying = true;
    uint32_t filters[Windows];
    for (uint32_t i = 0; i < Windows; i++)
        filters[i] = profile.GetFilterMask(i + 1) & AlwaysKept;
    for (const Row& row : rows) {
        const uint32_t bit = row.channel.bit;
        // What he did not change may be something that no control can show.
        if (row.size->IsModified()) weenie_call::SetChannelFontSize(player, bit, Sizes[row.size->GetShown()].second);
        if (row.color->IsModified()) weenie_call::SetChannelColor(player, bit, row.color->GetShown());
        if (row.popsUp && row.popsUp->IsModified()) weenie_call::SetChannelPopup(player, bit, row.popsUp->GetShown());
        for (size_t i = 0; i < Windows; i++) {
            if (row.shown[i]) filters[i] = row.shown[i]->GetShown() ? filters[i] | bit : filters[i] & ~bit;
        }
    }
    for (uint32_t i = 0; i < Windows; i++) {
        if (devoted[i]->IsModified())
            weenie_call::SetWindowChannel(player, i + 1, chat_channel::All[devoted[i]->GetShown()].bit);
        weenie_call::SetChannelFilter(player, i + 1, filters[i]);
    }
    isApplying = false;
    player->Events().Fire(game_event::ChatSettingsChanged, *player);  // this page hears it, too
    weenie_call::KeepChatOptions(player);
}
