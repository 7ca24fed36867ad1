// What the library shows to those who load it by name.

#include "mendclient/datfiles/PatchingManager.h"

using namespace online;

extern "C" [[gnu::visibility("default")]] Result CreateDatFileMendClientByGUID(InterfaceId managerClass,
                                                                               IPatchingManager** manager) {
    if (!manager) return NullPointer;
    if (managerClass != ForwardPatchingManager && managerClass != PatchtimeManager) return NoInterface;
    *manager = new PatchingManager(managerClass == PatchtimeManager);
    return *manager ? Ok : OutOfMemory;
}
