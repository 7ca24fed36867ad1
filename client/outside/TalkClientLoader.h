#pragma once

// The chat library, loaded by name, and the one chat client that it made.

#include <memory>

#include "client/outside/TalkSink.h"
#include "platform/Process.h"

class TalkClientLoader {
public:
    // There is one at a time.
    TalkClientLoader() { current = this; }
    TalkClientLoader(const TalkClientLoader&) = delete;
    TalkClientLoader& operator=(const TalkClientLoader&) = delete;
    ~TalkClientLoader();

    // The name is the player's in the rooms. The listener, if there is one, must outlive the loader.
    [[nodiscard]] bool Load(const PString& path, TalkListener* listener, const wpstring& name);
    // From the game connection's queue of chat messages. What is none is dropped.
    void HandleBlob(const NetBlob& blob);
    // Once a frame, for requests that nobody answers.
    void Update();

    // Null when no chat library is loaded.
    static ITalkClient* GetClient() { return current ? current->client.get() : nullptr; }

private:
    struct ReleaseReference {
        void operator()(auto* object) const { object->Release(); }
    };

    static inline TalkClientLoader* current = nullptr;

    platform::Library library;  // goes last
    std::unique_ptr<TalkSink, ReleaseReference> sink;
    std::unique_ptr<ITalkClient, ReleaseReference> client;
};
