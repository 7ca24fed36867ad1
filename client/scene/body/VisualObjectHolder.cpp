#include "client/scene/body/VisualObjectHolder.h"

#include "client/data/FetchData.h"

bool VisualObjectHolder::LoadSetupDID(DataID id) {
    if (Setup() && Setup()->GetID() == id) return true;
    RefHandle<SetupData> setup = FetchData<SetupData>(id);
    if (!setup) return false;
    std::vector<std::unique_ptr<VisualPart>> made(setup->parts.size());
    for (size_t i = 0; i < made.size(); i++) {
        if (!setup->parts[i]) continue;
        made[i] = std::make_unique<VisualPart>();
        if (!made[i]->Load(setup->parts[i])) return false;
    }
    parts = std::move(made);
    pose.SetSetup(std::move(setup));
    return true;
}

VisualObjectHolder* VisualObjectHolder::FindById(uint32_t id) {
    if (partId == id) return this;
    for (const auto& child : children) {
        if (VisualObjectHolder* const found = child->FindById(id)) return found;
    }
    return nullptr;
}
