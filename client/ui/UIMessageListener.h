#pragma once

// Whoever hears what happens in the interface: elements, and all who make and fill them.
//
// An element sends its messages under its own name, so one listens to all elements of that name at once; the sender is
// told. Listeners may come and go while they are told, and their registrations go with them.

#include <cstdint>
#include <vector>

class UIElement;

class UIMessageListener {
public:
    UIMessageListener() = default;
    UIMessageListener(const UIMessageListener&) = delete;
    UIMessageListener& operator=(const UIMessageListener&) = delete;
    virtual ~UIMessageListener();

    // A message for all; most are notices of the manager (client/ui/UINames.h).
    virtual void OnMessage(uint32_t /*message*/, uintptr_t /*data*/) {}
    virtual void OnElementMessage(uint32_t /*elementId*/, UIElement* /*sender*/, uint32_t /*message*/,
                                  uintptr_t /*data*/) {}

    // Twice is as good as once.
    void ListenToElement(uint32_t elementId, uint32_t message);
    void StopListeningToElement(uint32_t elementId, uint32_t message);
    void StopListeningToElements();
    // These are counted: who registers twice must take both back.
    void ListenToMessage(uint32_t message);
    void StopListeningToMessage(uint32_t message);
    void StopListeningToMessages();

private:
    friend class UIListeners;

    std::vector<uint64_t> keys;  // of all lists that may hold it (UIListeners.h)
};
