/*
 * Lets a component answer for objects registered with it: providers widen its QueryInterface
 * through FindInterface, and sinks are found by key and Accepts. Providers are bare pointers, so
 * an owner has to call RemoveProvider before its object goes, while sinks are held by counted
 * references.
 */
#include "online/component/SinkListHost.h"

#include <algorithm>

#include "online/InterfaceObject.h"

namespace online {

namespace {

constexpr InterfaceId HostIds[] = {
    {0x2D20768B, 0xD0AE, 0x4122, {0x80, 0x3A, 0x79, 0x33, 0x0C, 0xC0, 0xA0, 0x5B}},
    {0x3A8C7792, 0x154A, 0x4EF1, {0xA5, 0x37, 0x81, 0x4A, 0x79, 0xBF, 0x33, 0xDD}},
    {0x94F8324D, 0x8DA2, 0x4A54, {0x9A, 0xFF, 0x21, 0x23, 0x60, 0xFB, 0x79, 0x03}},
    AnyObjectId,
};

Ref<SinkListHost>& Current() {
    static Ref<SinkListHost> host;
    return host;
}

}  // namespace

Result SinkListHost::RemoveProvider(const IObject& provider) {
    // The last entry takes the freed place: A, B, C without A becomes C, B, and FindInterface asks
    // them in that order.
    const auto found = std::ranges::find(providers, &provider);
    if (found == providers.end()) return NotThere;
    *found = providers.back();
    providers.pop_back();
    return Ok;
}

void SinkListHost::RemoveSink(const ListedSink& sink) {
    const auto found = std::ranges::find(sinks, &sink, &Ref<ListedSink>::Get);
    if (found == sinks.end()) return;
    const Ref<ListedSink> removed = *found;  // goes when the list is whole again
    sinks.erase(found);
}

Result SinkListHost::FindSink(const ListedSink& query, ListedSink*& out) const {
    for (const Ref<ListedSink>& each : sinks) {
        if (each->TypeKey() != query.TypeKey() || !each->Accepts(query)) continue;
        out = each.Get();
        return Ok;
    }
    return NotFound;
}

void SinkListHost::SetCurrentSinkList(SinkListHost* host) {
    // The Ref keeps the host alive until another host or null is set.
    if (Current().Get() != host) Current() = Ref<SinkListHost>::Share(host);
}

SinkListHost* SinkListHost::CurrentSinkList() {
    return Current().Get();
}

Result SinkListHost::FindInterface(const InterfaceId& id, void** out) {
    if (std::ranges::find(HostIds, id) != std::end(HostIds)) {
        // The caller gets a reference of its own, to be given back with Release.
        AddRef();
        *out = this;
        return Ok;
    }
    for (IObject* const each : providers)
        if (const Result result = each->QueryInterface(id, out); !Failed(result)) return result;
    return NoInterface;
}

}  // namespace online
