/*
 * Fills the page of client options with one section for each group of preferences and rebuilds a
 * section whenever its group is announced. Applying commits the controls first and then the
 * groups, but a changed display is only previewed while a popup asks about it. The answer, or the
 * end of the page, settles that trial by keeping or reverting it, and only then is anything saved.
 */
#include "client/gameui/company/ClientOptionsPage.h"

#include "client/render/GraphicsOptions.h"
#include "client/services/CrashReporter.h"
#include "client/ui/UIScreenManager.h"
#include "core/config/OptionRow.h"

namespace {

// The order matters twice: OnGroupChanged finds a section by its index here, and Apply takes the
// first section for Rendering.
constexpr struct {
    const char* title;
    OptionGroup group;
} Groups[] = {
    {"ID_Rendering_RenderingSection", OptionGroup::Rendering},
    {"ID_Graphics_GraphicsSection", OptionGroup::Graphics},
    {"ID_Camera_CameraSection", OptionGroup::Camera},
    {"ID_Avatar_AvatarSection", OptionGroup::Avatar},
    {"ID_Input_InputSection", OptionGroup::Input},
    {"ID_FX_FXSection", OptionGroup::Effects},
    {"ID_Sound_SoundSection", OptionGroup::Sound},
    {"ID_Misc_MiscSection", OptionGroup::Misc},
};
constexpr auto Rendering = static_cast<uint32_t>(OptionGroup::Rendering);

// Gives null for a kind of option without a control, and for an option that its control refuses.
// Such options get no row.
std::unique_ptr<OptionControl> MakeControl(OptionsHost& page, const Option& option) {
    std::unique_ptr<OptionControl> control;
    switch (option.GetTypeId()) {
        case OptionType::Choice: control = std::make_unique<OptionDropDown>(page); break;
        case OptionType::Float: control = std::make_unique<OptionSlider>(page); break;
        case OptionType::Bool: control = std::make_unique<OptionCheckbox>(page); break;
        default: return nullptr;
    }
    return control->ApplyOption(option) ? std::move(control) : nullptr;
}

void Save() {
    // The preset is stored only if the preferences were saved. A failure is merely reported, and
    // the page goes on.
    const bool isSaved = Preferences::GetInstance()->SaveAll() && graphics_options::StorePreset();
    if (!isSaved) CrashReporter::DebugPrint("The preferences could not be saved");
}

}  // namespace

ClientOptionsPage::ClientOptionsPage(UIController& parent)
    : OptionsPage(parent, {UIName("ClientPage"), UIName("ClientList"), UIName("ClientTab")}) {
    // All sections are made before the first listener is registered, since a notice for a group
    // needs its section to exist.
    for (const auto& [title, group] : Groups)
        AddSection(title);
    for (const auto& [title, group] : Groups)
        Preferences::GetInstance()->AddGroupListener(static_cast<uint32_t>(group), this);
}

ClientOptionsPage::~ClientOptionsPage() {
    // A display that nobody has confirmed is reverted.
    if (trial) EndTrial(false);
    Recall();  // what he only tried ends with the page
    if (Preferences* const preferences = Preferences::GetInstance()) {
        for (const auto& [title, group] : Groups)
            preferences->RemoveGroupListener(static_cast<uint32_t>(group));
    }
}

// Options without a name are not for players.
void ClientOptionsPage::OnGroupChanged(uint32_t group, const OptionList& options) {
    for (size_t i = 0; i < std::size(Groups); i++) {
        if (static_cast<uint32_t>(Groups[i].group) != group) continue;
        OptionTree& section = *Sections()[i];
        // Rebuilding replaces all controls, so whether the section was open is remembered and
        // restored.
        const bool wasExpanded = section.IsExpanded();
        section.ClearChildren();
        for (const Option* const each : options) {
            if (each->GetNameToken() == 0) continue;
            if (std::unique_ptr<OptionControl> control = MakeControl(*this, *each)) section.Add(std::move(control));
        }
        section.Expand(wasExpanded);
        OnSectionToggled();
    }
    UpdateButtons();
}

void ClientOptionsPage::OnOptionAnnounced(const Option& option) {
    for (const auto& each : Sections())
        each->SetElementFromOption(option);
}

void ClientOptionsPage::Apply() {
    Preferences& preferences = *Preferences::GetInstance();
    // Asked before the sections commit, while their controls still count as modified.
    const bool isDisplayNew = Sections().front()->IsModified();
    for (const auto& each : Sections())
        each->Commit();
    for (const auto& [title, group] : Groups) {
        const auto id = static_cast<uint32_t>(group);
        id == Rendering ? preferences.PreviewGroup(id) : preferences.CommitGroup(id);
    }
    if (isDisplayNew) {
        // Saving waits for EndTrial, so an unconfirmed display is not written down.
        trial = Ask("ID_Option_RenderText", PopupKind::TimedConfirmation);
    } else {
        Save();
    }
    UpdateButtons();
}

void ClientOptionsPage::EndTrial(bool isSeen) {
    // Cleared first, so that the destructor does not end the same trial again.
    trial = 0;
    Preferences* const preferences = Preferences::GetInstance();
    if (!preferences) return;
    isSeen ? preferences->CommitGroup(Rendering) : preferences->RevertGroup(Rendering);
    Save();
}

void ClientOptionsPage::OnPopupAnswered(uint32_t popup, bool isYes) {
    // 0 stands for no trial and must not match. Answers to other popups go to the base class.
    if (popup == 0 || popup != trial) return OptionsPage::OnPopupAnswered(popup, isYes);
    EndTrial(isYes);
    Preferences::GetInstance()->NotifyGroupListener(Rendering);  // its controls show what holds now
}
