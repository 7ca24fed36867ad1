/*
 * Answers what a setting's value is for this run: an override if there is one, else the entry in
 * the file, else the default of the row. The Read methods start from that default and let a lookup
 * replace it. Saving goes straight to the file and leaves overrides alone, so an override still
 * hides a value saved after it.
 */
#include "core/config/PreferencesFile.h"

#include "core/Paths.h"
#include "core/config/Option.h"
#include "core/document/WholeNumber.h"
#include "platform/IniFile.h"

bool PreferencesFile::Create(const PString& path) {
    if (instance) return false;
    auto created = std::make_unique<PreferencesFile>();
    if (!created->SetPath(path)) return false;
    // Only a file whose path could be set becomes the instance.
    instance = std::move(created);
    return true;
}

bool PreferencesFile::SetPath(const PString& path) {
    return FullPath(path, filePath);
}

PString PreferencesFile::ReadString(const OptionRow& row) const {
    // std::get throws if the row's default has another type, so the method must fit the row.
    PString text = std::get<const char*>(row.start);
    (void)GetString(row, text);
    return text;
}

uint32_t PreferencesFile::ReadUInt(const OptionRow& row) const {
    uint32_t number = std::get<uint32_t>(row.start);
    (void)GetUInt(row, number);
    return number;
}

bool PreferencesFile::ReadBool(const OptionRow& row) const {
    uint32_t flag = std::get<bool>(row.start);
    (void)GetUInt(row, flag);
    // Flags are read as numbers, and any but 0 is true: an entry of 2 turns the option on.
    return flag != 0;
}

bool PreferencesFile::GetString(uint32_t group, uint32_t key, PString& out) const {
    return FindOverride(group, key, out) || ReadFromFile(group, key, out);
}

bool PreferencesFile::GetUInt(uint32_t group, uint32_t key, uint32_t& out) const {
    PString text;
    return GetString(group, key, text) && ReadWholeNumber(text, out);
}

bool PreferencesFile::SaveUInt(const OptionRow& row, uint32_t value) const {
    PString section, entry, text;
    text.AppendUInt(value);
    return Option::FindIniNames(static_cast<uint32_t>(row.group), row.key, section, entry) &&
           platform::WriteIniValue(filePath.Text(), section.AsView(), entry.AsView(), text.AsView());
}

void PreferencesFile::SetOverrideUInt(uint32_t group, uint32_t key, uint32_t value) {
    PString text;
    text.AppendUInt(value);
    SetOverride(group, key, text);
}

bool PreferencesFile::ReadFromFile(uint32_t group, uint32_t key, PString& out) const {
    PString section, entry;
    if (!Option::FindIniNames(group, key, section, entry)) return false;
    const PString text(platform::ReadIniValue(filePath.Text(), section.AsView(), entry.AsView()));
    // An empty entry counts as none and leaves out untouched, which lets ReadString keep its
    // default.
    if (!text.IsEmpty()) out = text;
    return !text.IsEmpty();
}
