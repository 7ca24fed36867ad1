#pragma once

// The end of every conversion and formatting: counts the units of the whole text and writes those that fit, so that
// measuring and writing are one piece of code and cannot disagree.

#include <algorithm>
#include <cstddef>
#include <type_traits>

namespace platform {

template <class Unit>
class TextOutput {
public:
    TextOutput(Unit* target, size_t room) : target(target), room(room) {}

    void Put(Unit unit) {
        if (length < room) target[length] = unit;
        length++;
    }

    // Units of the other width must be ASCII.
    template <class Source>
    void Put(const Source* text, size_t count) {
        std::copy_n(text, Fitting(count), target + std::min(length, room));
        length += count;
    }

    void Fill(Unit unit, size_t count) {
        std::fill_n(target + std::min(length, room), Fitting(count), unit);
        length += count;
    }

    size_t Length() const { return length; }

private:
    size_t Fitting(size_t count) const { return length < room ? std::min(count, room - length) : 0; }

    Unit* target;
    size_t room;
    size_t length = 0;
};

}  // namespace platform
