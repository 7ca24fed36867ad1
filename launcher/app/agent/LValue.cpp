#include "launcher/app/agent/LValue.h"

#include <cmath>
#include <cstdlib>

#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/Number.h"
#include "platform/Text.h"

namespace launcher {

namespace {

// Numbers that an integer cannot hold become the nearest that it can.
int64_t Truncate(double number) {
    constexpr double End = 9223372036854775808.0;
    if (std::isnan(number)) return 0;
    if (number >= End) return INT64_MAX;
    return number < -End ? INT64_MIN : static_cast<int64_t>(number);
}

}  // namespace

LValue LValue::OfText(std::u16string_view text) {
    LValue value;
    const std::string narrow = platform::ToUtf8(text);
    value.kind = Kind::Text;
    value.text = text;
    value.real = platform::ParseDouble(narrow.c_str());
    value.integer = std::strtoll(narrow.c_str(), nullptr, 0);
    value.flag = !text.empty();
    return value;
}

LValue LValue::OfDouble(double number) {
    LValue value;
    value.kind = Kind::Double;
    value.text = platform::FromUtf8(platform::Format("%lf", number));
    value.real = number;
    value.integer = Truncate(number);
    value.flag = number != 0;
    return value;
}

LValue LValue::OfInt64(int64_t number) {
    LValue value;
    value.kind = Kind::Int64;
    value.text = platform::FromUtf8(platform::Format("%I64d", number));
    value.real = static_cast<double>(number);
    value.integer = number;
    value.flag = number != 0;
    return value;
}

LValue LValue::OfBool(bool flag) {
    LValue value;
    value.kind = Kind::Bool;
    value.text = flag ? u"true" : u"false";
    value.real = flag;
    value.integer = flag;
    value.flag = flag;
    return value;
}

void LValue::TakeForms(const LValue& other) {
    const Kind own = kind;
    *this = other;
    if (own != Kind::None) kind = own;
}

bool LValue::Retype(Kind wanted) {
    switch (wanted) {
        case Kind::Text: *this = OfText(std::u16string(text)); return true;
        case Kind::Double: *this = OfDouble(real); return true;
        case Kind::Int64: *this = OfInt64(integer); return true;
        case Kind::Bool: *this = OfBool(flag); return true;
        case Kind::None: break;
    }
    return false;
}

bool LValue::operator==(const LValue& other) const {
    switch (kind) {
        case Kind::Text: return platform::CompareNoCase(text.c_str(), other.text.c_str()) == 0;
        case Kind::Double: return real == other.real;
        case Kind::Int64: return integer == other.integer;
        case Kind::Bool: return flag == other.flag;
        case Kind::None: break;
    }
    return false;
}

}  // namespace launcher
