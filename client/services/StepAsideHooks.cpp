/*
 * Hooks enter one list for the whole process as they are constructed, and guards walk that list.
 * The first guard of a pair asks the hooks and keeps their answers; the last one to go hands the
 * answers back. The two pairs are counted apart, so an Inline guard within a Threaded one asks the
 * hooks again.
 */
#include "client/services/StepAsideHooks.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace {

struct HookList {
    // Hooks are called with the lock held; being recursive, it lets a hook use a guard on the same
    // thread.
    std::recursive_mutex mutex;
    std::vector<StepAsideHook*> hooks;
    // For each pair: how many guards live, and the hooks that the first one asked, with their answers.
    int guards[2] = {};
    std::vector<std::pair<StepAsideHook*, bool>> answers[2];
};

HookList& Hooks() {
    static HookList list;
    return list;
}

}  // namespace

StepAsideHook::StepAsideHook() {
    const std::lock_guard lock(Hooks().mutex);
    Hooks().hooks.push_back(this);
}

StepAsideHook::~StepAsideHook() {
    const std::lock_guard lock(Hooks().mutex);
    std::erase(Hooks().hooks, this);
    // A hook that dies under a living guard must not be called by Restore.
    for (auto& answers : Hooks().answers) {
        std::erase_if(answers, [this](const auto& answer) { return answer.first == this; });
    }
}

StepAsideGuard::StepAsideGuard(Pair which) : pair(which) {
    HookList& list = Hooks();
    const std::lock_guard lock(list.mutex);
    const auto index = static_cast<size_t>(pair);
    if (list.guards[index]++ > 0) return;
    for (StepAsideHook* hook : list.hooks) {
        list.answers[index].emplace_back(hook, pair == Pair::Threaded ? hook->StepAside() : hook->StepAsideInline());
    }
}

StepAsideGuard::~StepAsideGuard() {
    HookList& list = Hooks();
    const std::lock_guard lock(list.mutex);
    const auto index = static_cast<size_t>(pair);
    if (--list.guards[index] > 0) return;
    for (const auto& [hook, steppedAside] : std::exchange(list.answers[index], {})) {
        pair == Pair::Threaded ? hook->Restore(steppedAside) : hook->RestoreInline(steppedAside);
    }
}
