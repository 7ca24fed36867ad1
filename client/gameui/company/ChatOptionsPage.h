#pragma once

// What is shown in which of the chat windows, how it looks, and where each window speaks.

#include <array>

#include "client/gameui/company/OptionsPage.h"

struct ChatChannel;
class GameplayOptionsProfile;

class ChatOptionsPage final : public OptionsPage {
public:
    explicit ChatOptionsPage(UIController& parent);
    void Apply() override;

private:
    static constexpr size_t Windows = 4;

    // The controls of one channel. Some have not all of them.
    struct Row {
        const ChatChannel& channel;
        OptionDropDown* size = nullptr;
        OptionDropDown* color = nullptr;
        OptionCheckbox* popsUp = nullptr;
        std::array<OptionCheckbox*, Windows> shown{};
    };

    void AddRow(const ChatChannel& channel);
    void AddDevotedWindows(const ChatChannel& channel);
    void Reload();
    void Show(const GameplayOptionsProfile& profile, bool isUsual);
    void OnOptionsLoaded(WeenieObject&) override { Reload(); }
    void OnChatSettingsChanged(WeenieObject&) override { Reload(); }

    std::vector<Row> rows;
    std::array<OptionDropDown*, Windows> devoted{};
};
