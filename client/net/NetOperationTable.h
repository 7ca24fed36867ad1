#pragma once

// Operations that take a while. Handlers stand in the order of their priorities; one after the other may take an
// operation on, until it is finished. What an operation works on are properties, which all handlers know by name.

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class NetOperationTable;

class NetOperationHandler {
public:
    virtual ~NetOperationHandler() = default;

    virtual void OnPublish(uint32_t /*operation*/) {}  // it was made: set its properties
    virtual void OnStart(uint32_t operation) = 0;
    virtual void OnStop(uint32_t operation, int32_t code) = 0;
    virtual void OnComplete(uint32_t operation, int32_t code) = 0;
    virtual void OnAttached(NetOperationTable& /*table*/) {}
    virtual void OnDetached() {}
};

class NetOperationTable {
public:
    // States, and the codes with which operations end.
    static constexpr int32_t Running = 1, Unhandled = 2, Cancelled = 4, Unknown = 5;
    // In the place of a priority: whoever comes after the present handler.
    static constexpr int32_t Next = INT32_MIN;

    NetOperationTable() = default;
    NetOperationTable(const NetOperationTable&) = delete;
    NetOperationTable& operator=(const NetOperationTable&) = delete;

    // False when the priority is taken.
    [[nodiscard]] bool AddHandler(NetOperationHandler& handler, uint32_t priority);
    // Operations that it works on end.
    void RemoveHandler(NetOperationHandler& handler);

    // Made, published and given to the first handler. The id is never 0.
    uint32_t CreateAndRun();
    // On to the first handler with at least this priority. Without one the operation ends.
    void Complete(uint32_t operation, int32_t priority);
    void Cancel(uint32_t operation) { Finish(operation, Cancelled); }

    uint32_t PropertyIndex(std::string_view name);
    void* GetProperty(uint32_t operation, uint32_t index) const;
    bool SetProperty(uint32_t operation, uint32_t index, void* value);

private:
    static constexpr int32_t NoRerun = INT32_MAX;

    struct Operation {
        int32_t state = 0;
        bool isInHandler = false;
        int32_t rerun = NoRerun;                 // the priority to go on with after the present call
        NetOperationHandler* handler = nullptr;  // the present one, and its priority
        uint32_t priority = 0;
        std::vector<void*> properties;
    };

    int32_t Run(uint32_t operation, int32_t priority);
    void Finish(uint32_t operation, int32_t code);

    Operation* Find(uint32_t operation);
    // Gives the operation to a handler; false when there is none.
    bool Choose(Operation& operation, int32_t priority);

    std::map<uint32_t, NetOperationHandler*> handlers;  // by their priorities
    std::map<uint32_t, Operation> operations;
    std::vector<std::string> names;
    uint32_t lastId = 0;
};
