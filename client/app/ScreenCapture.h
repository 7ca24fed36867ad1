#pragma once

// Pictures that the player takes of the game. Each becomes a file while he plays on.

#include "client/render/Surface.h"
#include "platform/Thread.h"

class ScreenCapture {
public:
    ScreenCapture() = default;
    ScreenCapture(const ScreenCapture&) = delete;
    ScreenCapture& operator=(const ScreenCapture&) = delete;
    ~ScreenCapture() { Finish(); }

    // As "cap0.jpg", "cap1.jpg" and so on: the first that is not in the folder yet. False when there is no picture, or
    // no folder. The picture belongs to the file from now on.
    [[nodiscard]] bool Save(RefHandle<Surface> taken, const PString& folder);
    // The last picture is written, or the log tells why it is not.
    void Finish();

private:
    RefHandle<Surface> picture;  // of the thread, as long as that runs
    platform::WorkerThread writer;
};
