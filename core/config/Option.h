#pragma once

// A setting of the user. Four classes derive from this one: BoolOption, FloatOption, StringOption and ChoiceOption.
//
// Whoever owns a setting makes an option of its row in the table of options (OptionTable.h), which tells texts, default
// and range, and places it with SetKey. From then on his option is a view: the preferences hold the registered option
// of that key, which is loaded from and saved to the file. The view reads its value from there (its source) and pushes
// every change there (its target). Views may die whenever they like; when the registered option dies, they keep its
// last value.
//
// The saved value is what was last loaded or committed: IsModified and Revert look at it.
//
// Options belong to the main thread.

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/PString.h"
#include "core/TextReference.h"
#include "core/config/OptionRow.h"
#include "core/ids/StringTables.h"
#include "platform/Require.h"

enum class OptionType : uint32_t {
    Choice = 0x40000001,
    Float = 0x40000002,
    Bool = 0x40000003,
    String = 0x40000004,
};

class Option {
public:
    static constexpr uint32_t TextTable = string_table::Options;  // the common one of all options

    virtual ~Option();
    Option(const Option&) = delete;
    Option& operator=(const Option&) = delete;

    virtual OptionType GetTypeId() const = 0;
    // Definition and values, but neither the saved value nor the links.
    virtual std::unique_ptr<Option> Clone() const = 0;
    // Pushes the new value on. False, and nothing changes, for another type.
    virtual bool CopyFrom(const Option& other);
    // How many fields differ. The saved values and a choice's texts do not count.
    virtual uint32_t Compare(const Option& other) const;

    void SetText(uint32_t stringTable, uint32_t name, uint32_t help);
    // In the common table, without help.
    void SetName(uint32_t name) { SetText(TextTable, name, 0); }
    void SetHelp(uint32_t help) { helpToken = help; }
    TextReference GetName() const { return {stringTableKey, nameToken, {}}; }
    uint32_t GetStringTable() const { return stringTableKey; }
    uint32_t GetNameToken() const { return nameToken; }
    uint32_t GetHelpToken() const { return helpToken; }

    // Texts and key. The default is there already.
    void SetRow(const OptionRow& row);

    // Places the option in the preferences. The first one of a key is registered; later ones take over its value,
    // unless they come to replace it. Key 0 does nothing.
    void SetKey(uint32_t newGroup, uint32_t newKey) { Place(newGroup, newKey, false); }
    void SetKeyReplacing(uint32_t newGroup, uint32_t newKey) { Place(newGroup, newKey, true); }
    void GetKey(uint32_t& ofGroup, uint32_t& ofKey) const { ofGroup = group, ofKey = key; }
    uint32_t Group() const { return group; }
    uint32_t Key() const { return key; }

    // False, and nothing changes, for no option, this one, or one of another type.
    bool SetSource(Option* other);
    // Takes over the other's value, too.
    bool BindTarget(Option* other);

    virtual PString GetValueText() const = 0;
    virtual PString GetDefaultText() const = 0;
    virtual bool SetValueFromText(const PString& text) = 0;
    // The default and the value.
    virtual bool SetDefaultFromText(const PString& text) = 0;

    virtual bool IsModified() const = 0;
    virtual void MarkSaved() = 0;
    virtual void Revert() = 0;
    virtual void ResetToDefault() = 0;

    // What the other types answer is nothing.
    virtual uint32_t GetChoiceValue() const { return 0; }
    virtual float GetFloatValue() const { return 0; }
    virtual bool GetBoolValue() const { return false; }

    // Section and entry in the preferences file. False when either has no name.
    [[nodiscard]] bool GetIniNames(PString& section, PString& entry) const {
        return FindIniNames(group, key, section, entry);
    }
    [[nodiscard]] static bool FindIniNames(uint32_t group, uint32_t key, PString& section, PString& entry);
    [[nodiscard]] bool SaveToIni(const PString& path);
    // An entry that is missing, or makes no sense, leaves the default. Whatever the value then is counts as saved.
    bool LoadFromIni(const PString& path);
    // For this run; the entry in the file stays as it is.
    void SetForThisRun(const PString& text);
    // Whether saving would lose what the file has: more than could be read, a choice that is not there today, or
    // another value than that of this run. Once a change was saved, the value is like any other.
    bool KeepsEntry() {
        if (unsaved && *unsaved != GetValueText()) unsaved.reset();
        return unsaved.has_value();
    }

protected:
    Option() = default;

    // The default that the row tells, which must have the option's type.
    template <class Start>
    static const Start& StartOf(const OptionRow& row) {
        const Start* const start = std::get_if<Start>(&row.start);
        platform::Require(start, "an option has the type that its row in the table tells");
        return *start;
    }

    Option* Source() const { return source; }
    Option* Target() const { return target; }
    // The source dies: its value becomes this option's own.
    virtual void TakeValueOf(const Option& other) = 0;
    // Whether the file's text, which was read, tells the present value. It may name a choice that there will be again.
    virtual bool IsToldBy(const PString& /*text*/) const { return true; }
    // For the destructors of the classes, while there still is a value.
    void ReleaseViews();

private:
    void Place(uint32_t newGroup, uint32_t newKey, bool replaces);
    bool CanLink(const Option* other) const;
    void Link(Option*& link, Option* other);

    uint32_t group = 0;
    uint32_t key = 0;
    uint32_t stringTableKey = 0;
    uint32_t nameToken = 0;
    uint32_t helpToken = 0;
    Option* source = nullptr;
    Option* target = nullptr;
    std::vector<Option*> views;  // one for each link that leads here
    std::optional<PString> unsaved;
};
