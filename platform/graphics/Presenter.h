#pragma once

// Shows a picture in the window of the current context.

#include <cstdint>

#include "platform/graphics/Gl.h"
#include "platform/graphics/GraphicsDevice.h"

namespace platform {

class GlContext;
class GlImage;

class Presenter {
public:
    Presenter();
    Presenter(const Presenter&) = delete;
    Presenter& operator=(const Presenter&) = delete;
    ~Presenter();

    void SetGammaRamp(const GammaRamp& ramp);
    // A picture without a place stands in the middle, as large as the window allows. What it leaves free is black.
    // Changes the program, framebuffer, viewport and first texture in force, and leaves every test and mask as they
    // must be to draw: the caller tells its states anew.
    void Show(GlContext& context, const GlImage& picture, const PixelRect* from, const PixelRect* to);

private:
    GLuint program = 0;
    GLuint input = 0;
    GLuint sampler = 0;
    GLuint gamma = 0;  // a picture of 256 x 1
};

}  // namespace platform
