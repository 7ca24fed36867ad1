#pragma once

// A list that mostly has a few elements and then takes no memory of its own.

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>
#include <vector>

template <class T, size_t Few>
class SmallVector {
public:
    SmallVector() = default;
    SmallVector(SmallVector&& other) noexcept { *this = std::move(other); }
    SmallVector& operator=(SmallVector&& other) noexcept {
        few = std::exchange(other.few, {});
        many = std::exchange(other.many, {});
        count = std::exchange(other.count, 0);
        return *this;
    }

    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    T* begin() { return many.empty() ? few.data() : many.data(); }
    T* end() { return begin() + count; }

    void push_back(T value) {
        if (count < Few && many.empty()) {
            few[count] = std::move(value);
        } else {
            if (many.empty()) many.assign(std::move_iterator(few.begin()), std::move_iterator(few.end()));
            many.push_back(std::move(value));
        }
        count++;
    }

    // The first element that is equal. The order stays.
    void Remove(const T& value) {
        T* const found = std::find(begin(), end(), value);
        if (found == end()) return;
        std::move(found + 1, end(), found);
        count--;
        if (many.empty()) {
            few[count] = T();
        } else {
            many.pop_back();
            if (many.empty()) many = {};
        }
    }

private:
    std::array<T, Few> few{};
    std::vector<T> many;  // all elements, once there were more than a few
    size_t count = 0;
};
