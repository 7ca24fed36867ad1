/*
 * Drives operations through handlers ordered by priority. Run offers an operation to one handler
 * at a time and leaves it there until Complete moves it on or Finish ends it. Handlers may call
 * back into the table from OnStart: such calls only leave a note in the operation, which the loop
 * in Run reads once the handler has returned.
 */
#include "client/net/NetOperationTable.h"

#include <algorithm>

// One handler may stand under several priorities; RemoveHandler takes it out of all of them.
bool NetOperationTable::AddHandler(NetOperationHandler& handler, uint32_t priority) {
    if (!handlers.emplace(priority, &handler).second) return false;
    handler.OnAttached(*this);
    return true;
}

void NetOperationTable::RemoveHandler(NetOperationHandler& handler) {
    // The ids are collected first because Finish erases from the map being walked. The handler is
    // still registered meanwhile, so it hears OnComplete for these operations too.
    std::vector<uint32_t> concerned;
    for (const auto& [id, operation] : operations) {
        if (operation.handler == &handler) concerned.push_back(id);
    }
    for (const uint32_t id : concerned)
        Finish(id, Unknown);
    if (std::erase_if(handlers, [&](const auto& each) { return each.second == &handler; }) > 0) handler.OnDetached();
}

uint32_t NetOperationTable::CreateAndRun() {
    if (++lastId == 0) lastId = 1;
    const uint32_t id = lastId;
    // There is a slot for each name known by now. A name added later has none in this operation,
    // and SetProperty answers false for it.
    operations[id].properties.resize(names.size());
    for (const auto& [priority, handler] : handlers)
        handler->OnPublish(id);
    // One above Next, so it counts as an ordinary priority; Choose raises it to 0, which selects
    // the first handler.
    Complete(id, INT32_MIN + 1);
    return id;
}

void NetOperationTable::Complete(uint32_t id, int32_t priority) {
    if (const int32_t state = Run(id, priority); state != Running) Finish(id, state);
}

int32_t NetOperationTable::Run(uint32_t id, int32_t priority) {
    constexpr int32_t Superseded = 1;
    Operation* const operation = Find(id);
    if (!operation) return Unknown;
    // A call from within a handler only notes where to go on. This keeps the handlers from nesting
    // ever deeper.
    if (operation->isInHandler) {
        operation->rerun = priority;
        return Running;
    }
    operation->isInHandler = true;
    operation->state = Running;
    if (operation->handler) operation->handler->OnStop(id, Superseded);
    while (operation->state == Running) {
        operation->rerun = NoRerun;
        if (!Choose(*operation, priority)) {
            operation->state = Unhandled;
            break;
        }
        operation->handler->OnStart(id);
        priority = operation->rerun;
        // Still Running without a new priority means that the handler keeps the operation and will
        // call Complete or Cancel later.
        if (operation->state != Running || priority == NoRerun) break;
        operation->handler->OnStop(id, Superseded);
    }
    operation->isInHandler = false;
    return operation->state;
}

// With handlers at 10, 20 and 30 and the present one at 10, both Next and 15 lead to 20, while 31
// finds nobody and the operation ends as Unhandled.
bool NetOperationTable::Choose(Operation& operation, int32_t priority) {
    const auto next = priority == Next && operation.handler
                          ? handlers.upper_bound(operation.priority)
                          : handlers.lower_bound(static_cast<uint32_t>(std::max(priority, 0)));
    operation.handler = next == handlers.end() ? nullptr : next->second;
    if (operation.handler) operation.priority = next->first;
    return operation.handler;
}

void NetOperationTable::Finish(uint32_t id, int32_t code) {
    Operation* const operation = Find(id);
    if (!operation) return;
    operation->state = code;
    if (operation->isInHandler) return;  // it ends when the present call returns
    if (operation->handler) operation->handler->OnStop(id, code);
    operation->handler = nullptr;
    // A copy is walked because OnComplete may add or remove handlers. The operation is erased only
    // afterwards, so its properties can still be read in OnComplete.
    const auto hearers = handlers;
    for (const auto& [priority, handler] : hearers)
        handler->OnComplete(id, code);
    operations.erase(id);
}

// Names are only ever appended, so an index stays valid for the table's whole life.
uint32_t NetOperationTable::PropertyIndex(std::string_view name) {
    const auto known = std::ranges::find(names, name);
    if (known == names.end()) names.emplace_back(name);
    return static_cast<uint32_t>(std::ranges::find(names, name) - names.begin());
}

void* NetOperationTable::GetProperty(uint32_t id, uint32_t index) const {
    const auto found = operations.find(id);
    return found != operations.end() && index < found->second.properties.size() ? found->second.properties[index]
                                                                                : nullptr;
}

bool NetOperationTable::SetProperty(uint32_t id, uint32_t index, void* value) {
    Operation* const operation = Find(id);
    if (!operation || index >= operation->properties.size()) return false;
    operation->properties[index] = value;
    return true;
}

NetOperationTable::Operation* NetOperationTable::Find(uint32_t id) {
    const auto found = operations.find(id);
    return found == operations.end() ? nullptr : &found->second;
}
