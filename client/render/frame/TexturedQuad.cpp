/*
 * Places a picture on the screen by one matrix that leads from a unit quad straight into clip
 * space, and finds which point of the picture lies under a point of the screen by its inverse.
 * Position, size and rotation are kept apart and joined in Place, which runs again when one of
 * them or the size of the screen changes. The material is either the quad's own, which takes
 * colour, alpha and filter, or a fetched one, which is left as it is but for the texture set when
 * drawing.
 */
#include "client/render/frame/TexturedQuad.h"

#include <numbers>

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"
#include "client/render/frame/RenderFrame.h"

namespace {

platform::Size ScreenSize() {
    const RenderDevice* const device = RenderDevice::Get();
    // The empty size stands for no screen; the callers that divide by it or convert pixels test
    // for it.
    if (!device) return {};
    return {static_cast<int32_t>(device->GetBackBufferWidth()), static_cast<int32_t>(device->GetBackBufferHeight())};
}

}  // namespace

Matrix4 SetQuadFromPixels(int32_t x, int32_t y, uint32_t width, uint32_t height) {
    constexpr float margin = 0.25f;  // keeps the last pixel from its neighbour
    const platform::Size screen = ScreenSize();
    if (screen.width <= 0 || screen.height <= 0) return {};
    // The corner is that of the lowest row of pixels, since clip space counts upwards and pixels
    // downwards.
    const ClipPoint corner = PixelToClip(x, y + static_cast<int32_t>(height) - 1, static_cast<uint32_t>(screen.width),
                                         static_cast<uint32_t>(screen.height));
    // The quad reaches from -0.5 to 0.5, so it is first moved to 0 to 1 and then scaled. Clip
    // space is 2 wide: 200 pixels on a screen of 800 give 199.75 / 800 * 2, about 0.499. The
    // corner is written into the finished scale, so that it is not scaled itself.
    Matrix4 toCorner, scale;
    toCorner.SetTranslation(0.5f, 0.5f, 0);
    scale.SetScale((static_cast<float>(width) - margin) / static_cast<float>(screen.width) * 2,
                   (static_cast<float>(height) - margin) / static_cast<float>(screen.height) * 2, 1);
    scale.m[12] = corner.x;
    scale.m[13] = corner.y;
    return toCorner * scale;
}

// HitTestClip needs the inverse of just this matrix, so both change together. A matrix set from
// outside lasts until the next Place, which builds it anew from rectangle and rotation.
void TexturedQuad::SetMatrix(const Matrix4& newMatrix) {
    matrix = newMatrix;
    (void)inverse.Invert(matrix);
}

void TexturedQuad::Place() {
    placedIn = ScreenSize();
    // The rotation comes first, while the middle of the quad is still the origin; after the
    // rectangle it would turn about the middle of the screen.
    SetMatrix(rotation * SetQuadFromPixels(x, y, screenWidth, screenHeight));
}

void TexturedQuad::SetScreenRect(int32_t newX, int32_t newY, uint32_t width, uint32_t height) {
    x = newX;
    y = newY;
    screenWidth = width;
    screenHeight = height;
    Place();
}

void TexturedQuad::SetRotation(int32_t a, int32_t b, int32_t c) {
    const auto radians = [](int32_t degrees) {
        // The remainder keeps its sign: 450 becomes 90 and -450 becomes -90 degrees.
        return static_cast<float>(degrees % 360) * std::numbers::pi_v<float> / 180;
    };
    Matrix4 aboutX, aboutY, aboutZ;
    aboutX.SetRotationX(radians(a));
    aboutY.SetRotationY(radians(b));
    aboutZ.SetRotationZ(radians(c));
    rotation = aboutX * aboutY * aboutZ;
    Place();
}

void TexturedQuad::SetTexture(DynamicTexture* newTexture) {
    // The quad does not own the picture, which must outlive it or be replaced by null first.
    texture = newTexture;
    if (!texture) return;
    // The layer depends on whether the picture has alpha, so it is made anew. The colour is put
    // back from the field, but a filter has to be set again afterwards.
    if (isOwnMaterial) SetMaterial(0);
    // The size becomes that of the picture; whoever wants another calls SetScreenRect after this.
    SetScreenRect(x, y, texture->Width(), texture->Height());
}

bool TexturedQuad::Resize(uint32_t width, uint32_t height) {
    if (!texture || !texture->Resize(width, height)) return false;
    // Going through SetTexture gives the quad the new size as well. When the picture refuses, the
    // quad stays as it was.
    SetTexture(texture);
    return true;
}

void TexturedQuad::SetMaterial(DataID id) {
    material = id ? FetchReadyData<Material>(id) : RefHandle<Material>();
    isOwnMaterial = !material;
    if (!isOwnMaterial) return;
    material = MakeRef<Material>();
    material->layers.push_back(MakeScreenLayer({}, texture && texture->HasAlpha()));
    // The colour outlives the material, so it holds again when the quad returns from a shared
    // material to its own.
    material->layers[0].SetSecondColor(color);
}

void TexturedQuad::SetColor(float r, float g, float b) {
    if (!isOwnMaterial) return;
    color = {r, g, b, color.a};
    material->layers[0].SetSecondColor(color);
}

void TexturedQuad::SetAlpha(float alpha) {
    // Kept even under a shared material, unlike the colour in SetColor, and shown once the quad
    // has its own again.
    color.a = alpha;
    if (isOwnMaterial) material->layers[0].SetSecondColor(color);
}

void TexturedQuad::SetFiltering(bool on) {
    if (isOwnMaterial)
        material->layers[0].stages[0].SetFilter(on ? platform::TextureFilter::Linear : platform::TextureFilter::Point);
}

void TexturedQuad::Draw(RenderFrame& frame) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device || !texture || !texture->Update() || material->layers.empty()) return;
    // The matrix holds parts of the screen, not pixels, so another screen size calls for a new
    // one.
    if (placedIn != ScreenSize()) Place();
    device->SetWorldMatrix(matrix);
    // The world matrix already ends in clip space, so view and projection must add nothing.
    device->SetViewMatrix({});
    device->SetProjectionMatrix({});
    MaterialLayer& layer = material->layers[0];
    // Set at each drawing, because a fetched material may have served another picture in between.
    if (!layer.stages.empty()) layer.stages[0].SetTexture(texture->OnDevice());
    device->SetMultisample(false);
    VertexBuffer& quad = texture->OwnQuad() ? *texture->OwnQuad() : frame.painter.UnitQuad();
    if (isOwnMaterial) {  // which shows both sides; a strip costs the device less than triangles by index
        quad.DrawRange(0, 2, {.material = *material, .type = platform::Primitive::TriangleStrip});
    } else {
        quad.DrawIndexed(frame.painter.QuadIndices(), {.material = *material});
    }
    device->SetMultisample(true);
}

bool TexturedQuad::HitTestClip(const ClipPoint& point, platform::Point& place) const {
    if (!texture) return false;
    // The point is taken back into the quad's space with a depth of 0, which is why the third row
    // is left out. A w of 0 has no place there.
    const float* const m = inverse.m;
    const float w = point.x * m[3] + point.y * m[7] + m[15];
    if (w == 0) return false;
    const float inX = (point.x * m[0] + point.y * m[4] + m[12]) / w,
                inY = (point.x * m[1] + point.y * m[5] + m[13]) / w;
    // From -0.5 to 0.5 becomes 0 to the width: 0.25 in a picture 200 wide gives 150. The height is
    // counted from the top, so 0.5 gives row 0.
    const float placeX = (inX + 0.5f) * static_cast<float>(texture->Width()),
                placeY = (0.5f - inY) * static_cast<float>(texture->Height());
    place = {static_cast<int32_t>(placeX), static_cast<int32_t>(placeY)};
    return place.x >= 0 && place.y >= 0 && place.x <= static_cast<int32_t>(texture->Width()) &&
           place.y <= static_cast<int32_t>(texture->Height());
}

bool TexturedQuad::HitTestPixel(int32_t px, int32_t py) const {
    const platform::Size screen = ScreenSize();
    return screen.width > 0 &&
           HitTest(PixelToClip(px, py, static_cast<uint32_t>(screen.width), static_cast<uint32_t>(screen.height)));
}
