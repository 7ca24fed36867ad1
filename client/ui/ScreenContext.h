#pragma once

// What the screens before the game share, as each is gone before the next one comes: the account's characters, and the
// music.

#include <map>
#include <memory>

#include "client/events/GameEventListener.h"
#include "client/qualities/appearance/CharacterSet.h"

class CharacterGen;
class UIScreenManager;

class ScreenContext final : private GameEventListener {
public:
    explicit ScreenContext(UIScreenManager& screenManager);
    ~ScreenContext() override;

    // Empty before the server has told it.
    const CharacterSet& GetCharacterSet() const { return characters; }
    bool HasCharacterSet() const { return hasCharacters; }
    void OnCharacterSet(const CharacterSet& set) override;
    // What the server said since, of one that is there already.
    void SetWaitsForDeletion(InstanceID character, uint32_t waits);

    // Fades out what is heard. 0 for silence.
    void PlayMusic(DataID music);
    bool IsMusicOver() const;

    // In the list of characters; the next screen that has such a list begins with it.
    uint32_t selectedCharacter = 0;

    // The rules by which characters are made, by race and sex, once they were loaded.
    std::map<uint32_t, std::shared_ptr<CharacterGen>> generators;
    bool hasGenerators = false;
    uint32_t selectedGenerator = 0;

private:
    UIScreenManager& manager;
    CharacterSet characters;
    bool hasCharacters = false;
    uint32_t music = 0;
};
