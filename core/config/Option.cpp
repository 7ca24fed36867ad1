#include "core/config/Option.h"

#include <algorithm>

#include "core/Services.h"
#include "core/StringHash.h"
#include "core/config/Preferences.h"
#include "core/ids/Enumerations.h"
#include "platform/IniFile.h"

Option::~Option() {
    Link(source, nullptr);
    Link(target, nullptr);
}

bool Option::CopyFrom(const Option& other) {
    group = other.group;
    key = other.key;
    stringTableKey = other.stringTableKey;
    nameToken = other.nameToken;
    helpToken = other.helpToken;
    return true;
}

uint32_t Option::Compare(const Option& other) const {
    return (group != other.group) + (key != other.key) + (stringTableKey != other.stringTableKey) +
           (nameToken != other.nameToken) + (helpToken != other.helpToken) + (GetTypeId() != other.GetTypeId());
}

void Option::SetText(uint32_t stringTable, uint32_t name, uint32_t help) {
    stringTableKey = stringTable;
    nameToken = name;
    helpToken = help;
}

void Option::SetRow(const OptionRow& row) {
    if (const auto [name, help] = row.text; name) {
        SetName(StringHash(name));
        SetHelp(StringHash(help ? help : PString::Concat(name, "_Help").Text()));
    }
    SetKey(static_cast<uint32_t>(row.group), row.key);
}

void Option::Place(uint32_t newGroup, uint32_t newKey, bool replaces) {
    if (newKey == 0) return;
    group = newGroup;
    key = newKey;
    Preferences* const preferences = Preferences::GetInstance();
    if (!preferences) return;
    if (replaces || !preferences->FindOption(key)) preferences->RegisterOption(*this);
    preferences->LinkTarget(*this);
    preferences->LinkSource(*this);
}

bool Option::CanLink(const Option* other) const {
    return other && other != this && other->GetTypeId() == GetTypeId();
}

void Option::Link(Option*& link, Option* other) {
    if (link) link->views.erase(std::find(link->views.begin(), link->views.end(), this));
    link = other;
    if (link) link->views.push_back(this);
}

bool Option::SetSource(Option* other) {
    if (!CanLink(other)) return false;
    Link(source, other);
    return true;
}

bool Option::BindTarget(Option* other) {
    if (!CanLink(other)) return false;
    Link(target, other);
    TakeValueOf(*other);
    return true;
}

void Option::ReleaseViews() {
    while (!views.empty()) {
        Option& view = *views.back();
        if (view.source == this) {
            view.TakeValueOf(*this);
            view.Link(view.source, nullptr);
        } else {
            view.Link(view.target, nullptr);
        }
    }
}

bool Option::FindIniNames(uint32_t group, uint32_t key, PString& section, PString& entry) {
    const Services& services = Services::Get();
    return group && key && services.EnumValueToName(enumeration::PreferenceGroups, group, section) &&
           services.EnumValueToName(enumeration::Preferences, key, entry) && !section.IsEmpty() && !entry.IsEmpty();
}

bool Option::SaveToIni(const PString& path) {
    PString section, entry;
    if (!GetIniNames(section, entry)) return false;
    return KeepsEntry() ||
           platform::WriteIniValue(path.Text(), section.AsView(), entry.AsView(), GetValueText().AsView());
}

bool Option::LoadFromIni(const PString& path) {
    constexpr uint32_t LongestText = 99;
    if (group == 0 || key == 0) return false;
    platform::IniFile file;
    PString section, entry;
    const bool isThere =
        GetIniNames(section, entry) && file.Load(path.Text()) && file.Has(section.AsView(), entry.AsView());
    const PString text = isThere ? PString(file.Get(section.AsView(), entry.AsView())) : PString();
    if (isThere) {
        SetValueFromText(text.Mid(0, LongestText - 1));
    } else {
        ResetToDefault();
    }
    MarkSaved();
    unsaved.reset();
    if (text.Length() > LongestText || (!text.IsEmpty() && !IsToldBy(text))) unsaved = GetValueText();
    return true;
}

void Option::SetForThisRun(const PString& text) {
    if (!SetValueFromText(text)) return;
    MarkSaved();
    unsaved = GetValueText();
}
