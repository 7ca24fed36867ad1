#include "core/document/WholeNumber.h"

#include <cerrno>

#include "core/ParseInt64.h"
#include "platform/Number.h"

namespace {

template <class Number>
bool Accept(const PString& text, platform::NumberEnd stop, Number number, Number& out) {
    if (text.IsEmpty() || stop.overflow || stop.end != text.Text() + text.Length()) return false;
    out = number;
    return true;
}

template <class Number>
bool Read64(const PString& text, Number (*parse)(const char*, const char**, int), Number& out) {
    platform::NumberEnd stop;
    errno = 0;
    const Number number = parse(text.Text(), &stop.end, 0);
    stop.overflow = errno == ERANGE;
    return Accept(text, stop, number, out);
}

}  // namespace

bool ReadWholeNumber(const PString& text, int32_t& out) {
    platform::NumberEnd stop;
    const int32_t number = platform::ParseInt32(text.Text(), 0, &stop);
    return Accept(text, stop, number, out);
}

bool ReadWholeNumber(const PString& text, uint32_t& out) {
    platform::NumberEnd stop;
    const uint32_t number = platform::ParseUInt32(text.Text(), 0, &stop);
    return Accept(text, stop, number, out);
}

bool ReadWholeNumber(const PString& text, int64_t& out) {
    return Read64(text, ParseInt64, out);
}

bool ReadWholeNumber(const PString& text, uint64_t& out) {
    return Read64(text, ParseUInt64, out);
}

bool ReadWholeNumber(const PString& text, float& out) {
    platform::NumberEnd stop;
    const float number = platform::ParseFloat(text.Text(), &stop);
    return Accept(text, stop, number, out);
}

bool ReadWholeNumber(const PString& text, double& out) {
    platform::NumberEnd stop;
    const double number = platform::ParseDouble(text.Text(), &stop);
    return Accept(text, stop, number, out);
}
