/*
 * Keeps a table from type ids to the functions that make elements: each UIElementType constructed
 * adds a row, and UIElementType::Find searches the rows in turn.
 */
#include "client/ui/UIElementType.h"

#include <vector>

#include "client/ui/layout/UIName.h"
#include "platform/Require.h"

namespace {

struct Type {
    uint32_t id;
    UIElementType::Create create;
};
// Filled before the program begins, from wherever the classes live.
std::vector<Type>& Types() {
    // Local to the function, so it exists by the first registration, whichever source file that
    // comes from.
    static std::vector<Type> types;
    return types;
}

}  // namespace

UIElementType::UIElementType(const char* name, Create create) {
    const uint32_t id = UIName(name);
    platform::Require(!Find(id), "two classes of elements have one name");
    Types().push_back({id, create});
}

UIElementType::Create UIElementType::Find(uint32_t type) {
    for (const Type& each : Types()) {
        if (each.id == type) return each.create;
    }
    return nullptr;
}
