#pragma once

// A value that is a text, a number and a yes or no at once: whichever it is set to, the other forms follow.

#include <cstdint>
#include <string>
#include <string_view>

namespace launcher {

class LValue {
public:
    enum class Kind : uint32_t { None = 0, Text = 1, Double = 2, Int64 = 3, Bool = 4 };

    LValue() = default;
    static LValue OfText(std::u16string_view text);
    static LValue OfDouble(double number);
    static LValue OfInt64(int64_t number);
    static LValue OfBool(bool flag);

    Kind GetKind() const { return kind; }
    const std::u16string& GetText() const { return text; }
    double GetDouble() const { return real; }
    int64_t GetInt64() const { return integer; }
    bool GetBool() const { return flag; }

    // Takes the forms of the other; its kind only when this one has none yet.
    void TakeForms(const LValue& other);
    // Sets it again from its own form of that kind. False for None.
    bool Retype(Kind wanted);
    // As the first one's kind compares: texts without regard to case. A value without a kind equals none.
    bool operator==(const LValue& other) const;

private:
    Kind kind = Kind::None;
    std::u16string text;
    double real = 0;
    int64_t integer = 0;
    bool flag = false;
};

}  // namespace launcher
