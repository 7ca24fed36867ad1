#pragma once

// The user's settings: one registered Option for each key, loaded from the preferences file when it is registered and
// written back on request. Entries of the file that no option knows stay as they are.
//
// Who reacts to settings listens to a key or to a group. An options screen changes options and then, group by group,
//   - previews: listeners are told what was changed, and it stays modified;
//   - commits: the same, and the changes count as saved;
//   - reverts: all of the group go back to what was saved, and listeners are told.
// Options whose key has no listener take no part in that.
//
// While listeners are being told something, whatever else they would be told of is dropped: a listener may change
// options without being called again.

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "core/DynArray.h"
#include "core/HashTable.h"
#include "core/PString.h"
#include "core/config/Option.h"

using OptionList = DynArray<Option*>;

class PreferenceListener {
public:
    virtual void OnPreferencesChanged(const OptionList& options) = 0;
    // Someone has a new definition, or another value in mind, for a registered option.
    virtual void OnOptionAnnounced(const Option& /*option*/) {}

protected:
    ~PreferenceListener() = default;
};

class PreferenceGroupListener {
public:
    // With all options that the group has now.
    virtual void OnGroupChanged(uint32_t group, const OptionList& options) = 0;
    virtual void OnOptionAnnounced(const Option& /*option*/) {}

protected:
    ~PreferenceGroupListener() = default;
};

class Preferences {
public:
    // Does nothing when there is one already.
    static void Create();
    // Null before Create and after Destroy.
    static Preferences* GetInstance() { return instance.get(); }
    // Saves nothing.
    static void Destroy() { instance.reset(); }

    [[nodiscard]] bool SetFilePath(const PString& path);

    // Keeps a copy of the option; its value comes from the file. An option that is registered already takes over
    // definition and value, and its listeners are told before.
    bool RegisterOption(const Option& option);
    bool UnregisterOption(uint32_t key);
    Option* FindOption(uint32_t key) const;
    bool LinkTarget(Option& view) const { return view.BindTarget(FindOption(view.Key())); }
    bool LinkSource(Option& view) const { return view.SetSource(FindOption(view.Key())); }

    // A key and a group have one listener each. Listeners are not owned.
    bool AddKeyListener(uint32_t key, PreferenceListener* listener);
    bool RemoveKeyListener(uint32_t key);
    bool AddGroupListener(uint32_t group, PreferenceGroupListener* listener);
    void RemoveGroupListener(uint32_t group) { groupListeners.Erase(group); }

    void AnnounceOption(const Option& option);
    void NotifyGroupListener(uint32_t group);
    // The registered option of that key.
    void CommitOption(const Option& option);
    void PreviewGroup(uint32_t group);
    void CommitGroup(uint32_t group);
    void RevertGroup(uint32_t group);
    // Tells nobody.
    void MarkGroupSaved(uint32_t group);

    // In one go: on failure the file is as it was. Options whose group or key has no name have no place in it.
    [[nodiscard]] bool SaveAll() const;

private:
    Preferences();

    PreferenceListener* ListenerOf(uint32_t key) const;
    void Tell(const std::function<void()>& listeners);
    // Tells each key listener of its options in the group for which `choose` answers true.
    void TellKeyListeners(uint32_t group, const std::function<bool(Option&)>& choose);

    static inline std::unique_ptr<Preferences> instance;

    bool isTelling = false;
    std::vector<std::unique_ptr<Option>> options;
    HashTable<uint32_t, PreferenceGroupListener*> groupListeners{32};
    HashTable<uint32_t, PreferenceListener*> keyListeners{32};
    PString filePath;
};
