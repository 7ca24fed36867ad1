#pragma once

// Objects with a count of their owners, which may live on several threads. The last owner's release destroys the
// object.

#include <cstdint>
#include <utility>

#include "online/Memory.h"
#include "platform/SharedCount.h"

namespace online {

class Counted : public SharedHeapObject {
public:
    Counted() = default;
    Counted(const Counted&) = delete;
    Counted& operator=(const Counted&) = delete;

    void AddRef() { owners.Add(); }
    void Release() {
        if (owners.Release() == 0) delete this;
    }
    int32_t Owners() const { return owners.Owners(); }

protected:
    virtual ~Counted() = default;

private:
    platform::SharedCount owners{1};
};

// One owner. Made from a plain pointer it takes over the reference that a new object is born with.
template <class T>
class Ref {
public:
    Ref() = default;
    explicit Ref(T* object) : object(object) {}
    Ref(const Ref& other) : object(other.object) {
        if (object) object->AddRef();
    }
    Ref(Ref&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived>
    Ref(Ref<Derived> other) : object(other.Detach()) {}
    Ref& operator=(Ref other) noexcept {
        std::swap(object, other.object);
        return *this;
    }
    ~Ref() {
        if (object) object->Release();
    }

    // One more owner of an object that others own too.
    static Ref Share(T* object) {
        if (object) object->AddRef();
        return Ref(object);
    }
    T* Detach() { return std::exchange(object, nullptr); }

    T* Get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }
    bool operator==(const Ref& other) const { return object == other.object; }

private:
    T* object = nullptr;
};

}  // namespace online
