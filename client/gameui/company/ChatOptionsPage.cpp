/*
 * Lets the player set the font size, color, windows and popup of the chat channels that are not
 * hidden, and the channel in which each window speaks. The constructor builds the controls from
 * the channel table, fills in the defaults from a fresh profile and then loads the player's own
 * values; both go through Show. Apply takes the opposite way, writing to the player, firing the
 * change and having the options kept. Windows count from 0 in the arrays here but from 1 in the
 * profile and the calls, hence each i + 1.
 */
#include "client/gameui/company/ChatOptionsPage.h"

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/gameui/company/ChatChannels.h"
#include "client/glue/calls/OptionCalls.h"

namespace {

constexpr const char* WindowNames[] = {"ID_Option_Chat1", "ID_Option_Chat2", "ID_Option_Chat3", "ID_Option_Chat4"};
// The drop-down works with the place in this list, the profile with the number beside the name:
// the smallest font is place 0 but is stored as 3.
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
    // A stored 2 gives place 3. A number that is not listed gives place 1, the small font.
    return found == std::end(Sizes) ? 1 : static_cast<uint32_t>(found - std::begin(Sizes));
}

// Where one can speak.
bool IsPlaceToSpeak(const ChatChannel& channel) {
    return channel.bit == chat_channel::Say || channel.command;
}

// Works by the distance between addresses, so the channel must be an element of All itself and not
// a copy of one.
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
    // What is usual is what a button brings back. Trade talk stands beside the general one, or would be seen nowhere.
    constexpr uint32_t GeneralWindow = 2;
    GameplayOptionsProfile usual;
    usual.SetFilterMask(GeneralWindow, usual.GetFilterMask(GeneralWindow) | chat_channel::Trade);
    Show(usual, true);
    // If the player's options cannot be had, this returns before it shows anything, and the
    // controls have their defaults only.
    Reload();
}

// The choices are numbered by the channel's place in All, with gaps where nobody can speak: Say is
// 4 and the fellowship is 8. Apply finds the bit again by the same place, so the numbers must not
// be closed up.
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
    // Also used as a number below: true counts as 1, so the entry line is offered three of the
    // four sizes and goes without the large one, which is last.
    const bool isEntry = channel.bit == chat_channel::Entry;
    OptionTree& section = AddSection(channel.label);
    // The row only refers to its channel. That holds because the channels passed in are elements
    // of All, which lasts as long as the program.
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
    // The entry line belongs to no window, so its shown and popsUp stay null. Show and Apply test
    // for that before they use them.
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
    if (!weenie_call::GetOptions(PlayerWeenie(), profile)) return;
    Show(profile, false);
    UpdateButtons();
}

void ChatOptionsPage::Show(const GameplayOptionsProfile& profile, bool isUsual) {
    // Defaults and stored values take the same way from profile to control and differ only in this
    // last step.
    const auto show = [isUsual](auto& control, auto value) {
        isUsual ? control.SetDefault(value) : control.SetStored(value);
    };
    for (const Row& row : rows) {
        const uint32_t bit = row.channel.bit;
        show(*row.size, PlaceOfSize(profile.GetChannelFontSize(bit)));
        show(*row.color, profile.GetChannelColor(bit));
        if (row.popsUp) show(*row.popsUp, profile.GetChannelPopup(bit));
        for (uint32_t i = 0; i < Windows && row.shown[i]; i++)
            show(*row.shown[i], (profile.GetFilterMask(i + 1) & bit) != 0);
    }
    for (uint32_t i = 0; i < Windows; i++) {
        const auto* const found =
            std::ranges::find(chat_channel::All, profile.GetKeyedValue16(i + 1), &ChatChannel::bit);
        // A window may be set to a number that is no channel, or to a channel where nobody can
        // speak. The drop-down has no choice for that, so Say is shown instead.
        const bool isOffered = found != std::end(chat_channel::All) && IsPlaceToSpeak(*found);
        show(*devoted[i],
             RowOf(isOffered ? *found : *std::ranges::find(chat_channel::All, chat_channel::Say, &ChatChannel::bit)));
    }
}

void ChatOptionsPage::Apply() {
    WeenieObject* const player = PlayerWeenie();
    GameplayOptionsProfile profile;
    if (!weenie_call::GetOptions(player, profile)) return;
    // Each new filter starts with only the kept bits of the old one, and the rest comes from the
    // boxes. So 0x4, whose channel is hidden and has no row, survives, while a bit that has
    // neither a box nor a place in AlwaysKept is dropped.
    uint32_t filters[Windows];
    for (uint32_t i = 0; i < Windows; i++)
        filters[i] = profile.GetFilterMask(i + 1) & AlwaysKept;
    // What he did not change may be something that no control can show.
    for (const Row& row : rows) {
        const uint32_t bit = row.channel.bit;
        for (size_t i = 0; i < Windows && row.shown[i]; i++) {
            // A window's filter is a single number, so the boxes are gathered here by what they
            // show, changed or not, and sent in one piece below. With 0x4 kept, a checked box for
            // 0x20 makes it 0x24.
            filters[i] = row.shown[i]->GetShown() ? filters[i] | bit : filters[i] & ~bit;
            row.shown[i]->Commit();
        }
        // The control hands over a place in Sizes, which is turned back into the stored number,
        // the reverse of PlaceOfSize.
        row.size->Store([=](uint32_t size) { weenie_call::SetChannelFontSize(player, bit, Sizes[size].second); });
        row.color->Store([=](uint32_t color) { weenie_call::SetChannelColor(player, bit, color); });
        if (row.popsUp) row.popsUp->Store([=](bool on) { weenie_call::SetChannelPopup(player, bit, on); });
    }
    for (uint32_t i = 0; i < Windows; i++) {
        devoted[i]->Store(
            [=](uint32_t row) { weenie_call::SetWindowChannel(player, i + 1, chat_channel::All[row].bit); });
        weenie_call::SetChannelFilter(player, i + 1, filters[i]);
    }
    // This has to follow all the writing above: Reload answers it by reading the profile again,
    // and would otherwise put old values back into the controls.
    player->Events().Fire(game_event::ChatSettingsChanged, *player);  // this page hears it, too
    weenie_call::KeepChatOptions(player);
}
