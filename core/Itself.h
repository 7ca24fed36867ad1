#pragma once

#include <type_traits>

// To call a function that is a template's argument. A lambda there has an object of its own, and clang gives the objects
// of several files one name, over which linkers stumble. So a new one is made, which does the same.
template <auto function>
constexpr auto Itself() {
    if constexpr (std::is_class_v<decltype(function)>) {
        return decltype(function)();
    } else {
        return function;
    }
}
