#pragma once

// What a component offers beside its own interface: those of objects that registered with it, and a list of sinks.

#include <vector>

#include "online/Counted.h"
#include "online/IObject.h"

namespace online {

class ListedSink : public IObject {
public:
    virtual uint32_t TypeKey() const = 0;
    // Asked of sinks with the same key.
    virtual bool Accepts(const ListedSink& query) const = 0;

protected:
    ~ListedSink() = default;
};

// The component counts the references.
class SinkListHost : public IObject {
public:
    static constexpr Result NotFound = 0x01960005, NotThere = 1;

    // The objects stay their owners'.
    void AddProvider(IObject& provider) { providers.push_back(&provider); }
    Result RemoveProvider(const IObject& provider);

    void AddSink(Ref<ListedSink> sink) { sinks.push_back(std::move(sink)); }
    void RemoveSink(const ListedSink& sink);
    Result FindSink(const ListedSink& query, ListedSink*& out) const;  // no reference is added
    ListedSink* FirstSink() const { return sinks.empty() ? nullptr : sinks.front().Get(); }

    // One host for the process; null for none.
    static void SetCurrentSinkList(SinkListHost* host);
    static SinkListHost* CurrentSinkList();

protected:
    ~SinkListHost() = default;
    // The host itself, or the first provider that knows the interface.
    Result FindInterface(const InterfaceId& id, void** out);

private:
    std::vector<IObject*> providers;
    std::vector<Ref<ListedSink>> sinks;
};

}  // namespace online
