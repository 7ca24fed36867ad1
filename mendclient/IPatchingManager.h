#pragma once

// What the patch library and the library for data files are to each other. Data files are brought forward by numbered
// iterations: the manager knows which a folder has, the server how many more there are, and the patch library fetches
// them.

#include "online/IObject.h"

namespace online {

class IPatchData : public IObject {
public:
    static constexpr InterfaceId Id{0x73F2A1E6, 0xDF67, 0x4E37, {0xB8, 0xA8, 0x19, 0x8D, 0xFA, 0x32, 0x8F, 0x2C}};

    virtual uint32_t GetSize() = 0;
    virtual const void* GetData() = 0;
    // As many bytes as there are, or as the capacity allows.
    virtual Result CopyTo(void* destination, uint32_t* length, uint32_t capacity) = 0;

protected:
    ~IPatchData() = default;
};

// Who waits for a manager to be done.
class IPatchWaiter {
public:
    virtual void Set() = 0;

protected:
    ~IPatchWaiter() = default;
};

// Called by one thread at a time.
class IPatchingManager : public IObject {
public:
    virtual Result Init(const char16_t* gameDirectory, int32_t patchFlag, int32_t option) = 0;
    virtual Result Reserved4() = 0;
    // What the server needs to know, to tell a plan.
    virtual Result GetIterationList(IPatchData** list) = 0;
    // The waiter is set when the counts are known, which may be during the call.
    virtual Result Prepare(uint32_t plan, IPatchWaiter* waiter, uint32_t reserved) = 0;
    // How many iterations are to be fetched, and of how many bytes in all.
    virtual Result GetIterationCount(int32_t* count) = 0;
    virtual Result GetByteCount(int64_t* bytes) = 0;
    // Where an iteration lies on the file server.
    virtual Result GetIterationName(int32_t index, char* name, uint32_t capacity) = 0;
    virtual Result ApplyIterationData(const char* name, IPatchData* data, uint32_t* detail) = 0;
    // Which data file could not be opened, and why, as a sentence for a log. Empty when all could.
    virtual const char* GetOpenFailure() = 0;

protected:
    ~IPatchingManager() = default;
};

// Of managers: one for data that come before their day, which are kept, and one that applies everything.
constexpr InterfaceId ForwardPatchingManager{
    0xC57A73AD, 0xB442, 0x4DF5, {0xA8, 0x4F, 0xB9, 0x71, 0x46, 0x60, 0xB2, 0x47}};
constexpr InterfaceId PatchtimeManager{0x3E294061, 0x5FAB, 0x4036, {0xBC, 0xA2, 0xE6, 0xE1, 0xEB, 0x83, 0xF3, 0x5A}};

// The library's export.
using CreateDatFileMendClientByGUIDFunction = Result(InterfaceId managerClass, IPatchingManager** manager);

}  // namespace online
