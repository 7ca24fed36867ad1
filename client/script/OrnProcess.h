#pragma once

// The contexts in which native code calls one script object. The object lives at least as long as its process.

#include <cstdint>
#include <memory>
#include <vector>

#include "client/script/OrnValue.h"
#include "core/PString.h"

class OrnContext;
class OrnInterpreter;
class ScriptedGameObject;

class OrnProcess {
public:
    // Without an object the process owns contexts and nothing else.
    OrnProcess(OrnInterpreter& machine, OrnHandle object);
    OrnProcess(const OrnProcess&) = delete;
    OrnProcess& operator=(const OrnProcess&) = delete;
    ~OrnProcess();

    // What makes a process answers null when its object cannot be made or found.

    // For a new object of a class. It belongs to `owner`, who lets go of it in time.
    static std::unique_ptr<OrnProcess> Create(OrnInterpreter& machine, int32_t classIndex, ScriptedGameObject* owner,
                                              bool initialise);
    // For the object that is stored under a data id; it gets an instance of its own.
    static std::unique_ptr<OrnProcess> CreateFromStored(OrnInterpreter& machine, uint32_t dataId,
                                                        ScriptedGameObject* owner);
    // For the one instance of the class with this name.
    static std::unique_ptr<OrnProcess> ForClassName(OrnInterpreter& machine, const PString& name);

    // Null when the next serial id is still in use.
    OrnContext* AcquireContext();
    void RemoveContext(OrnContext* context);
    OrnContext* FindContext(uint32_t id) const;

    // For whoever may outlive the process.
    std::weak_ptr<OrnProcess> Remember();
    // They all find it gone: scripts that wait go on no more.
    void BeForgotten() { self.reset(); }

    OrnHandle Object() const { return object; }
    int32_t ObjectClass() const;
    const std::vector<OrnContext*>& Contexts() const { return contexts; }
    OrnInterpreter& Machine() const { return machine; }

    int32_t index = -1;  // in the machine's table of processes

private:
    void TakeId();
    void Forget(const OrnContext& context);

    OrnInterpreter& machine;
    std::vector<OrnContext*> contexts;  // in the order of their serial ids, until these begin anew
    uint32_t lastId = 0;                // from 1 on; 0 is never given out
    bool isAround = false;              // they began anew, so an id may still be in use
    OrnHandle object;
    std::shared_ptr<OrnProcess> self;  // owns nothing, and is made for the first who asks
};
