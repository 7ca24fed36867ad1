#pragma once

// What pages of options are made of: a box to tick, a slider, a choice, and sections that open and shut. Each control
// shows a value beside the one that is stored; what the player changes is stored when his page is applied.
//
// The controls of a client's own settings stand for registered options, and store their values there.

#include <memory>

#include "client/data/text/StringInfo.h"
#include "client/ui/UIController.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMenu.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/FloatOption.h"
#include "core/config/Preferences.h"

// A page with controls, which tell it what the player does to them.
class OptionsHost : public UIPanelController {
public:
    using UIPanelController::UIPanelController;
    virtual void OnControlChanged() = 0;
    virtual void OnSectionToggled() = 0;
};

class OptionControl : public UIPanelController {
public:
    ~OptionControl() override;

    // Null when no layout has it.
    UIElement* GetElement() const { return element; }
    void SetLabel(uint32_t table, uint32_t token, uint32_t tooltipToken);
    // Of the interface's own texts, with the one that has "_Help" behind the name.
    void SetLabelToken(const char* name);
    uint32_t GetLabelToken() const { return labelToken; }

    // From now on it stands for the registered option. False for one of another type.
    virtual bool ApplyOption(const Option& /*registered*/) { return false; }
    // Shows the value of an option, whose key is that of its own, without storing it.
    virtual void SetElementFromOption(const Option& /*announced*/) {}
    virtual bool IsModified() const = 0;
    virtual void Commit() = 0;
    virtual void ShowValue() = 0;
    virtual void ShowDefault() = 0;

protected:
    OptionControl(OptionsHost& page, UIName templateName);
    UIElement* Part(UIName name) const { return element ? element->NeedDescendant(name) : nullptr; }
    // Only the control itself, of all those with elements of these names.
    bool IsOwn(const UIElement* sender) const;
    // To the page, and to whoever reacts to a change before it is stored.
    void TellChange(const Option& changed);

    OptionsHost& host;

private:
    UILink<> element;
    uint32_t labelToken = 0;
};

template <class Kind, class Value>
class TypedOptionControl : public OptionControl {
public:
    // For values that are stored elsewhere. What the player has changed and not applied yet stays as he has it.
    void SetStored(Value value) {
        const bool isChanged = IsModified();
        option.SetValue(value);
        if (!isChanged) ShowValue();
    }
    // Tells whoever stores it there what the player has changed. He may set at once what he has stored.
    template <class Call>
    void Store(Call tell) {
        if (!IsModified()) return;
        const Value shown = GetShown();
        Commit();
        tell(shown);
    }
    void SetDefault(Value value) {
        option.SetValueAndDefault(value);
        ShowValue();
    }
    virtual Value GetShown() const = 0;

    bool ApplyOption(const Option& registered) override {
        if (!option.CopyFrom(registered)) return false;
        SetLabel(option.GetStringTable(), option.GetNameToken(), option.GetHelpToken());
        // What keys change, too, counts as stored.
        if (Preferences* const preferences = Preferences::GetInstance())
            (void)(preferences->LinkTarget(option) && preferences->LinkSource(option));
        ShowValue();
        return true;
    }
    void SetElementFromOption(const Option& announced) override {
        if (announced.Key() == option.Key() && announced.GetTypeId() == option.GetTypeId())
            Show(static_cast<const Kind&>(announced).GetValue());
    }
    bool IsModified() const override { return GetShown() != option.GetValue(); }
    void Commit() override {
        if (IsModified()) option.SetValue(GetShown());
    }
    void ShowValue() override { Show(option.GetValue()); }
    void ShowDefault() override { Show(option.GetDefault()); }

protected:
    using OptionControl::OptionControl;

    virtual void Show(const Value& value) = 0;
    void TellShown() {
        Kind changed;
        changed.CopyFrom(option);
        changed.SetValue(GetShown());
        TellChange(changed);
    }

    Kind option;
};

class OptionCheckbox final : public TypedOptionControl<BoolOption, bool> {
public:
    explicit OptionCheckbox(OptionsHost& page);
    bool GetShown() const override;

private:
    void Show(const bool& value) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UILink<> box;
};

class OptionSlider final : public TypedOptionControl<FloatOption, float> {
public:
    explicit OptionSlider(OptionsHost& page);
    void SetRange(float a, float b) { option.SetRange(std::min(a, b), std::max(a, b)); }
    float GetShown() const override;
    bool IsModified() const override;
    void ShowValue() override;

private:
    void Show(const float& value) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UILink<> bar;
};

class OptionDropDown final : public TypedOptionControl<ChoiceOption, uint32_t> {
public:
    explicit OptionDropDown(OptionsHost& page);
    // In the order of the keys.
    void AddChoice(uint32_t key, const char* token);
    bool ApplyOption(const Option& registered) override;
    uint32_t GetShown() const override;

private:
    void AddEntry(uint32_t key, const StringInfo& text);
    void Show(const uint32_t& key) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UILink<UIMenu> menu;
    std::vector<uint32_t> keys;  // of the entries
};

// A heading with controls below it, which it opens and shuts.
class OptionTree final : public OptionControl {
public:
    OptionTree(OptionsHost& page, const char* title);
    ~OptionTree() override { ClearChildren(); }

    template <class Control>
    Control& Add(std::unique_ptr<Control> control) {
        Control& added = *control;
        children.push_back(std::move(control));
        return added;
    }
    const std::vector<std::unique_ptr<OptionControl>>& Children() const { return children; }
    void ClearChildren();
    void Expand(bool on);
    bool IsExpanded() const { return isExpanded; }

    void SetElementFromOption(const Option& announced) override;
    bool IsModified() const override;
    void Commit() override;
    void ShowValue() override;
    void ShowDefault() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UILink<> header;
    UILink<UIListBox> list;
    std::vector<std::unique_ptr<OptionControl>> children;
    bool isExpanded = false;
};
