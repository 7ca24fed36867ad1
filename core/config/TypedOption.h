#pragma once

// What the four kinds of options have in common, for their values' type.

#include <memory>

#include "core/config/Option.h"

template <class Derived, class Value, OptionType Type>
class TypedOption : public Option {
public:
    ~TypedOption() override { ReleaseViews(); }

    OptionType GetTypeId() const final { return Type; }
    std::unique_ptr<Option> Clone() const final {
        auto clone = std::make_unique<Derived>();
        clone->CopyFrom(*this);
        return clone;
    }
    bool CopyFrom(const Option& other) override {
        if (other.GetTypeId() != Type) return false;
        Option::CopyFrom(other);
        current = Common(other).GetValue();
        defaultValue = Common(other).defaultValue;
        Push();
        return true;
    }
    uint32_t Compare(const Option& other) const override {
        uint32_t differences = Option::Compare(other);
        if (other.GetTypeId() == Type) {
            differences += !AreAlike(GetValue(), Common(other).GetValue());
            differences += !AreAlike(defaultValue, Common(other).defaultValue);
        }
        return differences;
    }

    const Value& GetValue() const { return Source() ? Common(*Source()).GetValue() : current; }
    const Value& GetDefault() const { return defaultValue; }
    // Both answer false, and change nothing, when the option cannot have the value.
    bool SetValue(const Value& value) {
        if (!Allows(value)) return false;
        current = value;
        Push();
        return true;
    }
    // The value stays here; it is not pushed on.
    virtual bool SetValueAndDefault(const Value& value) {
        if (!Allows(value)) return false;
        defaultValue = current = value;
        return true;
    }

    PString GetValueText() const final { return TextOf(GetValue()); }
    PString GetDefaultText() const final { return TextOf(defaultValue); }
    bool SetValueFromText(const PString& text) final {
        Value value;
        return ReadText(text, value) && SetValue(value);
    }
    bool SetDefaultFromText(const PString& text) final {
        Value value;
        return ReadText(text, value) && SetValueAndDefault(value);
    }

    bool IsModified() const final { return !AreAlike(GetValue(), saved); }
    void MarkSaved() final { saved = GetValue(); }
    void Revert() final { SetValue(saved); }
    void ResetToDefault() final { SetValue(defaultValue); }

protected:
    explicit TypedOption(Value start = {}) : current(start), saved(start), defaultValue(start) {}

    virtual bool Allows(const Value&) const { return true; }
    virtual PString TextOf(const Value& value) const = 0;
    virtual bool ReadText(const PString& text, Value& value) const = 0;
    // Texts are alike whatever their case.
    static bool AreAlike(const Value& a, const Value& b) {
        if constexpr (std::is_same_v<Value, PString>) return a.EqualsCase(b, false);
        return a == b;
    }
    void TakeValueOf(const Option& other) final { current = Common(other).GetValue(); }

    // For options that are known to have this type.
    static const Derived& Same(const Option& other) { return static_cast<const Derived&>(other); }

private:
    static const TypedOption& Common(const Option& other) { return static_cast<const TypedOption&>(other); }
    void Push() {
        if (Target()) static_cast<TypedOption*>(Target())->SetValue(current);
    }

    Value current;
    Value saved;
    Value defaultValue;
};
