// Lives through the changes of a data file, from one on, until it kills itself in the midst of them: so many
// microseconds after so many changes.
//
//     datafile_victim FILE SEED FIRST CHANGES MICROSECONDS
//
// FILE.at tells which change it was at.

#include <atomic>
#include <chrono>
#include <csignal>
#include <thread>

#include "tests/client/data/file/Changes.h"

int main(int, char** arguments) {
    const auto number = [&](int index) { return static_cast<uint32_t>(std::stoul(arguments[index])); };
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = arguments[1];
    desc.flags = DatMayGrow;
    platform::File place;
    const platform::FileMode mode{platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::OpenAlways};
    if (!file.Open(desc) || !place.Open(std::string(arguments[1]) + ".at", mode)) return 1;

    Changes changes = VictimLife(number(2));
    for (uint32_t i = 0; i < number(3); i++)
        changes.Next();
    std::atomic<uint32_t> done = 0;
    std::thread([&, wanted = number(4), delay = std::chrono::microseconds(number(5))] {
        for (uint32_t seen = 0; seen < wanted; seen = done)
            done.wait(seen);
        std::this_thread::sleep_for(delay);
        std::raise(SIGKILL);
    }).detach();
    for (;; done++, done.notify_one()) {
        const Change change = changes.Next();
        if (place.WriteAt(0, &change.number, sizeof(change.number)) != sizeof(change.number)) return 2;
        if (!Apply(file, change)) return 3;
    }
}
