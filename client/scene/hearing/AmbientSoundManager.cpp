/*
 * Shares loudness among the environments whose things lie near the listener, and plays their
 * sounds. Each thing adds to the sum of its environment; SelectEnvironment divides the sums by the
 * total, and the greatest share makes `current`. Update works from these shares until the next
 * selection. `current` points into `environments`, so whatever removes one must spare it or reset
 * the pointer.
 */
#include "client/scene/hearing/AmbientSoundManager.h"

#include <algorithm>

#include "client/services/CrashReporter.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"

AmbientSoundManager::Environment::Environment(SoundSystem& system, const AmbientSoundEntry& entry) : key(entry.key) {
    constexpr uint32_t Kinds = ambient_flag::SoundInfo | ambient_flag::MusicInfo;
    for (const auto& each : entry.points) {
        if (each.flags & Kinds) points.push_back(std::make_unique<AmbientPointSound>(system, each));
    }
    for (const auto& each : entry.sets) {
        if (each.flags & Kinds) sets.push_back(std::make_unique<AmbientSoundSet>(system, each));
    }
}

// What its sounds add on the average.
float AmbientSoundManager::Environment::AddSource(const Vector& offset, bool isHalved) {
    // An environment without sounds leaves `accumulated` at 0 but still answers a gain for the
    // total, and so makes the others quieter: 1 from it beside their sum of 1 leaves them a share
    // of 0.5.
    float sum = 0;
    int count = 0;
    const auto add = [&](DirectionSectors& sectors) {
        const float gain = sectors.Add(offset, isHalved);
        sum += gain;
        count += gain > 0;
    };
    for (const auto& point : points)
        add(point->sectors);
    for (const auto& set : sets)
        add(set->sectors);
    const float value = count > 0 ? sum / static_cast<float>(count) : 0;
    accumulated += value;
    return value > 0 ? value : DirectionSectors::GainOf(offset);
}

float AmbientSoundManager::Environment::SetShare(float newShare, double now) {
    constexpr float Threshold = 0.01f;
    share = newShare;
    if (share < Threshold) {
        // Only the step from heard to silent sets the time; later calls must not put off the
        // removal in Update.
        if (std::exchange(isHeard, false)) fellSilentAt = now;
        for (const auto& set : sets)
            set->Fade();
        return 0;
    }
    isHeard = true;
    for (const auto& point : points)
        point->sectors.Scale(share);
    for (const auto& set : sets)
        set->sectors.Scale(share);
    return share;
}

bool AmbientSoundManager::ListenerMoved(const Position& listener) {
    constexpr float Step = 4;
    if (!isEnabled) return false;
    // Taken even when the step is too short, for sounds are placed around it. Slow walking still
    // adds up, as the step is measured from `accepted`.
    newest = listener;
    if (hasListener && newest.DistanceSquared(accepted) < Step * Step) return false;
    hasListener = true;
    accepted = newest;
    return true;
}

void AmbientSoundManager::ResetStrength() {
    totalStrength = 0;
    for (const auto& environment : environments) {
        environment->accumulated = 0;
        for (const auto& point : environment->points)
            point->sectors.Clear();
        for (const auto& set : environment->sets)
            set->sectors.Clear();
    }
}

AmbientSoundManager::Environment* AmbientSoundManager::FindEnvironment(uint32_t key) {
    const auto found = std::ranges::find_if(environments, [&](const auto& each) { return each->key == key; });
    if (found != environments.end()) return found->get();
    const AmbientSoundEntry* const entry = findEntry(key);
    if (!entry) return nullptr;
    environments.push_back(std::make_unique<Environment>(sound, *entry));
    return environments.back().get();
}

bool AmbientSoundManager::AddSourceStrength(uint32_t key, const Position& source, bool isHalved) {
    constexpr float Farthest = 100;
    const Vector offset = newest.GetOffset(source);
    // This distance counts height, the sectors do not. Testing it before the lookup keeps far
    // things from creating environments, or from ending the ambience with an unknown key.
    if (!isEnabled || offset.LengthSquared() > Farthest * Farthest) return false;
    Environment* const environment = FindEnvironment(key);
    if (!environment) {
        CrashReporter::DebugPrint("Nobody knows what is heard at %u; the surroundings are silent", key);
        return isEnabled = false;
    }
    totalStrength += environment->AddSource(offset.Horizontal(), isHalved);
    return true;
}

void AmbientSoundManager::SelectEnvironment() {
    const double now = GameClock::GameTime();
    // Sums of 3 and 1 become shares of 0.75 and 0.25. With nothing near, 0 stands in for the
    // inverse, and every environment falls silent.
    const float inverse = IsNearZero(totalStrength) ? 0 : 1 / totalStrength;
    Environment* strongest = nullptr;
    float largest = 0;
    for (const auto& environment : environments) {
        const float share = environment->SetShare(environment->accumulated * inverse, now);
        if (share > largest) largest = share, strongest = environment.get();
    }
    current = strongest;
    // A second pass, since Place must know which is the strongest. Sets take over `volumeScale`
    // here, so a new scale reaches them at the next selection.
    for (const auto& environment : environments) {
        if (!environment->isHeard) continue;
        for (const auto& set : environment->sets)
            set->Place(environment.get() == current, volumeScale);
    }
}

std::optional<uint32_t> AmbientSoundManager::FindStrongest(const std::function<bool(uint32_t key)>& isWanted) const {
    const Environment* found = nullptr;
    for (const auto& each : environments) {
        if (each->isHeard && (!found || each->share > found->share) && isWanted(each->key)) found = each.get();
    }
    return found ? std::optional(found->key) : std::nullopt;
}

void AmbientSoundManager::Update() {
    if (!isEnabled) {  // what is heard would go on for ever, from where it was last
        environments.clear();
        current = nullptr;
        // Makes the next ListenerMoved after switching on answer true, so that the environments
        // are built again even if he stands still.
        hasListener = false;
        return;
    }
    const double now = GameClock::GameTime();
    constexpr double CheckInterval = 0.5, Memory = 5;  // longer than sounds need to fade
    if (now >= nextCheck) {
        nextCheck = now + CheckInterval;
        // What fell silent at 10 goes at the first check after 15. A new environment is not heard
        // yet and has 0 as its time, so SelectEnvironment must come before Update, or it may be
        // removed at once.
        std::erase_if(environments, [&](const auto& environment) {
            return !environment->isHeard && environment.get() != current && now - environment->fellSilentAt > Memory;
        });
    }
    for (const auto& environment : environments) {
        if (environment->isHeard) PlayPoints(*environment, now);
        for (const auto& set : environment->sets)
            set->Update(newest, now);
    }
}

// One at a time, so that what is heard now and then does not come all at once.
void AmbientSoundManager::PlayPoints(Environment& environment, double now) {
    bool hasPlayed = false;
    for (const auto& point : environment.points) {
        const bool mayPlay =
            !hasPlayed && (&environment == current || !point->IsActiveOnly()) && (isFairDay || !point->IsForFairDays());
        // Asked of every point, even when none may play any more, because IsDue also sets the next
        // time.
        if (!point->IsDue(now, environment.share, mayPlay)) continue;
        point->Play(newest, volumeScale);
        hasPlayed = true;
    }
}

void AmbientSoundManager::Clear() {
    // `isEnabled` stays as it is: ambience that an unknown key has ended needs SetEnabled.
    environments.clear();
    current = nullptr;
    accepted = newest = {};
    hasListener = false;
    sound.StopSoundsByKind(SoundSystem::AllMusic | SoundSystem::Sounds);
}
