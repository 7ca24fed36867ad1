#pragma once

// Objects of one kind that list themselves for as long as they live, so that others can reach all of them.

#include <algorithm>
#include <mutex>
#include <vector>

template <class Kind>
class SelfListed {
public:
    // In the order in which they were made.
    static std::vector<Kind*> All() {
        const std::lock_guard lock(TheList().mutex);
        std::vector<Kind*> all;
        for (SelfListed* const each : TheList().objects)
            all.push_back(static_cast<Kind*>(each));
        return all;
    }

    SelfListed(const SelfListed&) = delete;
    SelfListed& operator=(const SelfListed&) = delete;

protected:
    SelfListed() {
        const std::lock_guard lock(TheList().mutex);
        TheList().objects.push_back(this);
    }
    ~SelfListed() {
        const std::lock_guard lock(TheList().mutex);
        std::erase(TheList().objects, this);
    }

private:
    struct List {
        std::mutex mutex;
        std::vector<SelfListed*> objects;
    };
    static List& TheList() {
        static List list;
        return list;
    }
};
