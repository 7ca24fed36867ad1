#pragma once

// An array that grows by a fixed step. Elements keep their order; an index is valid until something before it goes or
// comes.

#include <cstddef>
#include <utility>
#include <vector>

namespace launcher {

template <class Element>
class TDynamicArray {
public:
    explicit TDynamicArray(size_t capacity = 16, size_t step = 32) : step(step > 0 ? step : 1) {
        elements.reserve(capacity);
    }

    size_t Count() const { return elements.size(); }
    size_t Capacity() const { return elements.capacity(); }
    Element& operator[](size_t index) { return elements[index]; }
    const Element& operator[](size_t index) const { return elements[index]; }
    auto begin() { return elements.begin(); }
    auto end() { return elements.end(); }
    auto begin() const { return elements.begin(); }
    auto end() const { return elements.end(); }

    // The new element's index.
    size_t Add(Element element) { return InsertAt(Count(), std::move(element)); }
    size_t InsertAt(size_t index, Element element) {
        if (Count() == Capacity()) elements.reserve(Capacity() + step);
        elements.insert(Place(index), std::move(element));
        return index;
    }
    void RemoveAt(size_t index) { elements.erase(Place(index)); }
    void Clear() { elements.clear(); }

private:
    auto Place(size_t index) { return elements.begin() + static_cast<std::ptrdiff_t>(index); }

    std::vector<Element> elements;
    size_t step;
};

}  // namespace launcher
