/*
 * Sets up what drawing without a window needs, and saves the picture that was shown. OpenData
 * finds the data files and readies names and database, CreateDevice makes the driver and then the
 * device, and SavePicture turns the front buffer into a PNG file. The device is reached through
 * RenderDevice and not kept here, so SavePicture needs a CreateDevice that succeeded.
 */
#pragma once

// What it takes to draw the sample's things and save the picture: data files, names, a device without a window.

#include <cstdio>
#include <string>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "core/GameClock.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/ImageFile.h"
#include "platform/StandingClock.h"
#include "platform/win/MessageBox.h"

class RenderStage {
public:
    static constexpr const char* DataFile = "vantor.dat";

    RenderStage() = default;
    RenderStage(const RenderStage&) = delete;
    RenderStage& operator=(const RenderStage&) = delete;
    ~RenderStage() {
        // This runs while the members still live; they are destroyed after it, the database first.
        database.FlushCaches();
        RenderDevice::ReleaseFrameResources();
    }

    // False after telling what is missing.
    bool OpenData() {
        // Messages go to stderr and are answered with Ok, so that no box waits for a click.
        platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
            std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
            return platform::BoxAnswer::Ok;
        });
        GameClock::Restart();
        Preferences::Create();
        ChoiceOption(OptionNamed("TextureDetail")).Select(4);
        // The order matters: Locate fills in the directory in which the names are then looked for.
        // Whichever step fails, the same message is told.
        if (DatFile::Locate(location, DataFile, {}, true) &&
            names.Read(PString::Concat(location.directory, DIDNameService::FileName)) &&
            database.OpenDatFiles(DataFile, true)) {
            return true;
        }
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files\n");
        return false;
    }
    static bool CreateDevice(uint32_t width, uint32_t height) {
        return RenderDriver::Create({}) && RenderDevice::Create({.width = width, .height = height}, {});
    }

    // What was shown last. False after telling that it cannot be.
    static bool SavePicture(const std::string& path) {
        const RefHandle<Surface> shown = RenderDevice::Get()->CaptureFrontBuffer();
        // The picture is copied into a surface of three bytes for each pixel, because that is what
        // EncodePng is told to expect.
        Surface opaque;
        const auto rgb = static_cast<uint32_t>(platform::PixelCode::R8G8B8);
        std::string file;
        const auto isEncoded = [&file](SurfaceRect whole) {
            // The pitch goes along, since a row may take more bytes than its pixels fill.
            return whole.Lock(true) && platform::EncodePng({whole.Width(), whole.Height(), 3, whole.Pitch(),
                                                            reinterpret_cast<std::byte*>(whole.Row(0))},
                                                           file);
        };
        // Each step needs the one before it: without a captured picture nothing is dereferenced,
        // and `file` is filled before it is written.
        const bool isSaved = shown && opaque.Create(shown->Width(), shown->Height(), rgb, true) &&
                             opaque.CopyFrom(*shown) && isEncoded(SurfaceRect(opaque)) &&
                             platform::WriteWholeFile(path, file);
        if (!isSaved) std::fprintf(stderr, "%s cannot be written\n", path.c_str());
        return isSaved;
    }

    DatFileLocation location;

private:
    platform::StandingClock clock;  // game time goes on when a verb says so
    DIDNameService names;
    ClientDatabase database;
};
