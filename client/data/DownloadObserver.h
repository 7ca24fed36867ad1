#pragma once

// Hears how far the download of data has come.

#include <cstdint>

class DataDownload;

enum class DownloadStep : uint32_t {
    Announced = 1,  // so many bytes may come
    Remaining = 2,  // so many are still to come
    Finished = 3,
    FileReceived = 4,  // of so many bytes
};

class DownloadObserver {
public:
    DownloadObserver() = default;
    DownloadObserver(const DownloadObserver&) = delete;
    DownloadObserver& operator=(const DownloadObserver&) = delete;
    // Leaves the download.
    virtual ~DownloadObserver();

    virtual void OnNotify(DownloadStep step, uint32_t value) = 0;

private:
    friend class DataDownload;

    DataDownload* download = nullptr;
};
