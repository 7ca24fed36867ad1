/*
 * Works out the names the launcher goes by, mostly from the settings, with fallbacks from the
 * resources or from constants. Nothing but the user agent is kept, so a changed setting or
 * property shows at the next call. PatchProduct builds on SornProduct, and a change to the one
 * reaches the other.
 */
#include "launcher/app/pages/ZR2LauncherStrings.h"

#include "launcher/app/agent/LSettings.h"
#include "launcher/app/agent/ModuleVersion.h"
#include "launcher/app/pages/Texts.h"
#include "platform/CodePage.h"

namespace launcher {

namespace {

constexpr std::u16string_view UsualPatchServer = u"patch.brasken.example";

std::u16string FirstOf(const std::u16string& text, std::u16string_view otherwise) {
    return text.empty() ? std::u16string(otherwise) : text;
}

}  // namespace

// The blank at the end lets options be strung together, and an option left out leaves no gap.
std::u16string OptionText(std::u16string_view name, const std::u16string& value) {
    if (value.empty() || value.find(u'"') != value.npos) return {};
    const bool hasBlank = value.find(u' ') != value.npos;
    return std::u16string(name) + u' ' + (hasBlank ? u'"' + value + u'"' : value) + u' ';
}

// Asks the setting first, then the resources; "ZR1" is used only if both are empty.
std::u16string ZR2LauncherStrings::SornProduct() const {
    return FirstOf(FirstOf(LSettings::GetText("SornName"), TextOf(resources, UsualProduct)), u"ZR1");
}

std::u16string ZR2LauncherStrings::PatchProduct() const {
    const LValue* const continent = agent.GetProperty(property::LXFauxDataCenter);
    // With continent 2, "ZR2" becomes "ZR2Test", but a PatchName in the settings overrides both.
    const bool isTest = continent && continent->GetInt64() == 2;
    return FirstOf(LSettings::GetText("PatchName"), SornProduct() + (isTest ? u"Test" : u""));
}

std::u16string ZR2LauncherStrings::GetLanguageID() const {
    return FirstOf(FirstOf(LSettings::GetText("LanguageID"), TextOf(resources, UsualLanguage)), u"English");
}

std::string ZR2LauncherStrings::UserAgent() const {
    // Made at the first call and kept until the program ends.
    static const std::string name = MakeUserAgent();
    return name;
}

std::string ZR2LauncherStrings::FallbackPatchServer() const {
    return platform::ToUtf8(FirstOf(LSettings::GetText("FallbackPatchServer"), UsualPatchServer));
}

std::string ZR2LauncherStrings::LauncherMutexName() const {
    return platform::ToUtf8(LSettings::GetText("LauncherMutexLockName", u"Tovar 2 Launcher"));
}

std::string ZR2LauncherStrings::PatcherMutexName() const {
    return platform::ToUtf8(LSettings::GetText("PatcherMutexLockName", u"ZR2PatchPal"));
}

std::u16string ZR2LauncherStrings::ShortcutArguments() const {
    return OptionText(u"-Username", agent.GetText(property::Username)) +
           OptionText(u"-DataCenter", agent.GetText(property::LXDataCenter)) +
           OptionText(u"-FauxDataCenter", agent.GetText(property::LXFauxDataCenter));
}

}  // namespace launcher
