#pragma once

// What is done with data files: finding out which iterations they lack, and fetching and applying these. The library
// for data files does the work on them.

#include "mendclient/IPatchingManager.h"
#include "mendclient/PatchSession.h"
#include "mendclient/PatchState.h"

namespace online {

class DatCheck final : public PatchSession {
public:
    DatCheck(const PatchSettings& sessionSettings, PatchState& componentsState, Ref<IPatchingManager> datManager,
             uint32_t serversPlan)
        : PatchSession(sessionSettings), state(componentsState), manager(std::move(datManager)), plan(serversPlan) {}

    void Finish() override;

private:
    void Work() override;

    PatchState& state;
    const Ref<IPatchingManager> manager;
    const uint32_t plan;
    int32_t iterations = -1;
    int64_t bytes = -1;
};

class InstallSession final : public PatchSession {
public:
    InstallSession(const PatchSettings& sessionSettings, Ref<IPatchingManager> datManager, int32_t iterationCount)
        : PatchSession(sessionSettings), manager(std::move(datManager)), count(iterationCount) {}

    void Finish() override;

private:
    void Work() override;
    Result Prepare(int32_t index, PSString& name);
    Result Apply(int32_t number, const PSString& name);

    const Ref<IPatchingManager> manager;
    const int32_t count;
    int32_t applied = 0;
};

}  // namespace online
