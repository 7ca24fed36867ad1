#pragma once

// Brings the data files of a folder forward. Iterations are kept as they come, so none is fetched twice; when the last
// one is there, a copy of each data file takes all of them and then the file's place. Until then, and when anything
// fails, the data files are as they were.

#include <map>
#include <set>

#include "mendclient/IPatchingManager.h"
#include "mendclient/datfiles/Iteration.h"

namespace online {

class PatchingManager final : public IPatchingManager, public SharedHeapObject {
public:
    // One that does not apply keeps what comes for one that does.
    explicit PatchingManager(bool shallApply) : applies(shallApply) {}

    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override;
    uint32_t Release() override;

    Result Init(const char16_t* gameDirectory, int32_t patchFlag, int32_t option) override;
    Result Reserved4() override { return NotImplemented; }
    // The number of the last iteration that all data files have had; nothing when there are no data files.
    Result GetIterationList(IPatchData** list) override;
    Result Prepare(uint32_t plan, IPatchWaiter* waiter, uint32_t reserved) override;
    Result GetIterationCount(int32_t* count) override;
    Result GetByteCount(int64_t* bytes) override;
    Result GetIterationName(int32_t index, char* name, uint32_t capacity) override;
    Result ApplyIterationData(const char* name, IPatchData* data, uint32_t* detail) override;
    const char* GetOpenFailure() override { return openFailure.c_str(); }

private:
    ~PatchingManager() = default;

    std::string Path(std::string_view name) const { return folder + "/" + std::string(name); }
    Result Load(uint32_t number, Iteration& iteration) const;
    bool Open(DatFile& file, const std::string& inFolder, const std::string& name, uint32_t flags);
    void LoadSeen();
    Result ApplyAll();
    Result Renew(const std::string& name, uint32_t first);

    platform::SharedCount owners{1};
    const bool applies;
    std::string folder;
    std::map<std::string, uint32_t> dataFiles;  // names, and the last iteration of each
    SeenIterations seen;
    uint32_t last = 0;  // that all have had
    uint32_t newest = 0;
    std::vector<uint32_t> wanted;  // when the plan was told
    std::set<uint32_t> missing;    // of these
    uint64_t bytes = 0;
    std::string openFailure;
};

}  // namespace online
