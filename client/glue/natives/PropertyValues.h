#pragma once

// The values of properties as scripts read them. All answer false, and write nothing, without a property or when its
// value is of another type.

#include "client/data/properties/BaseProperty.h"
#include "client/script/NativeCall.h"

// `Held` is what the value is, and the variable has a number that stands for it.
template <class Held, class Number>
bool ReadValue(const BaseProperty* property, const OrnVariable<Number>& out) {
    Held value;
    const bool isRead = property && property->Value().Get(value);
    isRead ? out.Set(static_cast<Number>(value)) : out.Claim();
    return isRead;
}

template <class T>
bool ReadObject(const BaseProperty* property, T& out) {
    return property && property->Value().Get(out);
}
inline bool ReadObject(const BaseProperty* property, wpstring& out) {
    PString text;
    if (!ReadObject(property, text)) return false;
    out = text.ToWide();
    return true;
}
inline bool ReadObject(const BaseProperty* property, StringInfo& out) {
    TextValue value;
    if (!ReadObject(property, value)) return false;
    out = value.text;
    return true;
}
