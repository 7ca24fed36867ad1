#pragma once

// A property of something: its id, and a value of the type that the descriptor table gives it.

#include "client/data/properties/PropertyDescriptorTable.h"

class BaseProperty : public PackObj {
public:
    uint32_t GetName() const { return name; }
    uint32_t GetGroup() const { return group; }
    PropertyType GetType() const { return value.GetType(); }
    const BasePropertyValue& Value() const { return value; }
    BasePropertyValue& Value() { return value; }

    // Becomes the property of that id, with its default value. False for one that nobody described.
    bool InitFromName(uint32_t id);
    bool InitFromNameText(const PString& text);
    // A new value, unless the type is the same. False when there are no values of that type.
    bool SetType(PropertyType type);
    // A new value, and the default if there is one; the answer tells.
    bool ResetToDefault();
    bool IsDefault() const;
    bool Equals(const BaseProperty& other) const { return name == other.name && value.Equals(other.value); }

    bool GetNameText(PString& out) const;
    bool GetTypeName(PString& out) const;
    // "name = value"; false when either has no text.
    bool ToText(PString& out) const;
    bool IsModeZero() const;
    bool IsModeNotTwo() const;

    bool Serialize(PackCursor& cursor) override;

private:
    uint32_t name = 0;
    uint32_t group = 0;
    BasePropertyValue value;
};
