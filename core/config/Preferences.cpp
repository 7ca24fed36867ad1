/*
 * Holds the registered options and tells listeners when they change. Registering copies an option,
 * loads its value from the file and lays an override of the command line over it. Previewing,
 * committing and reverting a group share TellKeyListeners, which picks the options with a function
 * and gives each listener its own in one list. Calls to listeners go through Tell, whose flag
 * drops those that start while another is running.
 */
#include "core/config/Preferences.h"

#include <algorithm>

#include "core/Paths.h"
#include "core/config/PreferencesFile.h"
#include "platform/IniFile.h"

void Preferences::Create() {
    if (!instance) instance.reset(new Preferences);
}

Preferences::Preferences() {
    // Without a full path the bare name is kept, so there is still a file to name.
    if (!SetFilePath("Preferences.ini")) filePath = "Preferences.ini";
}

bool Preferences::SetFilePath(const PString& path) {
    return FullPath(path, filePath);
}

bool Preferences::RegisterOption(const Option& option) {
    if (option.Key() == 0) return false;
    if (Option* registered = FindOption(option.Key())) {
        // Comes before the copy, so that listeners can still find the old value in the registered
        // option.
        AnnounceOption(option);
        registered->CopyFrom(option);
        return true;
    }
    options.push_back(option.Clone());
    options.back()->LoadFromIni(filePath);
    PString ofThisRun;
    const PreferencesFile* const file = PreferencesFile::GetInstance();
    // Must follow LoadFromIni, or the value of the file would replace the one given for this run.
    if (file && file->FindOverride(option.Group(), option.Key(), ofThisRun)) options.back()->SetForThisRun(ofThisRun);
    NotifyGroupListener(option.Group());
    return true;
}

bool Preferences::UnregisterOption(uint32_t key) {
    // The listener of the key goes even when no option has that key and the answer is false.
    keyListeners.Erase(key);
    const auto found =
        std::find_if(options.begin(), options.end(), [=](const auto& option) { return option->Key() == key; });
    if (key == 0 || found == options.end()) return false;
    const uint32_t group = (*found)->Group();
    // The last option fills the gap, which saves moving the rest but changes the order of the
    // list.
    std::swap(*found, options.back());
    options.pop_back();
    NotifyGroupListener(group);
    return true;
}

Option* Preferences::FindOption(uint32_t key) const {
    for (const auto& option : options) {
        if (key && option->Key() == key) return option.get();
    }
    return nullptr;
}

bool Preferences::AddKeyListener(uint32_t key, PreferenceListener* listener) {
    if (key == 0 || !listener) return false;
    // Adding the same listener twice succeeds; a second, different one is refused and the first
    // stays.
    return keyListeners.Insert(key, listener) || ListenerOf(key) == listener;
}

bool Preferences::RemoveKeyListener(uint32_t key) {
    keyListeners.Erase(key);
    return key != 0;
}

bool Preferences::AddGroupListener(uint32_t group, PreferenceGroupListener* listener) {
    if (!listener) return false;
    if (!groupListeners.Insert(group, listener) && *groupListeners.Find(group) != listener) return false;
    // A new listener is told at once what the group holds, so it need not be added before the
    // options.
    NotifyGroupListener(group);
    return true;
}

PreferenceListener* Preferences::ListenerOf(uint32_t key) const {
    PreferenceListener* const* found = keyListeners.Find(key);
    return found ? *found : nullptr;
}

void Preferences::Tell(const std::function<void()>& listeners) {
    if (isTelling) return;
    isTelling = true;
    listeners();
    isTelling = false;
}

void Preferences::AnnounceOption(const Option& option) {
    Tell([&] {
        if (PreferenceListener* listener = ListenerOf(option.Key())) listener->OnOptionAnnounced(option);
        PreferenceGroupListener* const* ofGroup = groupListeners.Find(option.Group());
        if (ofGroup) (*ofGroup)->OnOptionAnnounced(option);
    });
}

void Preferences::NotifyGroupListener(uint32_t group) {
    PreferenceGroupListener* const* listener = groupListeners.Find(group);
    if (!listener) return;
    OptionList ofGroup;
    for (const auto& option : options) {
        if (option->Group() == group) ofGroup.Add(option.get());
    }
    Tell([&] { (*listener)->OnGroupChanged(group, ofGroup); });
}

void Preferences::CommitOption(const Option& option) {
    // Only the key of the argument counts here: the value that is committed is the one the
    // registered option has.
    Option* const registered = FindOption(option.Key());
    if (!registered) return;
    // Done outside Tell, so the option counts as saved even when its listener is not called.
    registered->MarkSaved();
    OptionList committed;
    committed.Add(registered);
    Tell([&] {
        if (PreferenceListener* listener = ListenerOf(option.Key())) listener->OnPreferencesChanged(committed);
    });
}

void Preferences::PreviewGroup(uint32_t group) {
    TellKeyListeners(group, [](Option& option) { return option.IsModified(); });
}

void Preferences::CommitGroup(uint32_t group) {
    TellKeyListeners(group, [](Option& option) {
        if (!option.IsModified()) return false;
        option.MarkSaved();
        return true;
    });
}

void Preferences::RevertGroup(uint32_t group) {
    // The comma makes the answer true whatever Revert does, so unmodified options are in the list
    // too.
    TellKeyListeners(group, [](Option& option) { return option.Revert(), true; });
}

void Preferences::TellKeyListeners(uint32_t group, const std::function<bool(Option&)>& choose) {
    Tell([&] {
        // Collected before the first call, so that a listener may add or remove keys meanwhile.
        // One that listens to three keys is here once and gets one call with up to three options.
        DynArray<PreferenceListener*> listeners;
        for (const auto& listener : keyListeners)
            listeners.AddUnique(listener.value);
        for (PreferenceListener* listener : listeners) {
            OptionList chosen;
            for (const auto& option : options) {
                // Asked anew for each listener, so one that was removed during the calls gets an
                // empty list and is not called.
                const bool isConcerned = option->Group() == group && ListenerOf(option->Key()) == listener;
                if (isConcerned && choose(*option)) chosen.Add(option.get());
            }
            if (!chosen.IsEmpty()) listener->OnPreferencesChanged(chosen);
        }
    });
}

void Preferences::MarkGroupSaved(uint32_t group) {
    for (const auto& option : options) {
        if (option->Group() == group) option->MarkSaved();
    }
}

bool Preferences::SaveAll() const {
    std::vector<platform::IniValue> values;
    for (const auto& option : options) {
        PString section, entry;
        // Such options are left out of the write: they ask for it themselves, or have no section
        // and entry to go to.
        if (option->KeepsEntry() || !option->GetIniNames(section, entry)) continue;
        values.push_back({section.Text(), entry.Text(), option->GetValueText().Text()});
    }
    return platform::WriteIniValues(filePath.Text(), values);
}
