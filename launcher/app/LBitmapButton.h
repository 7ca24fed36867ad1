#pragma once

// A push button that is drawn from pictures: a face by its state, a frame of eight pieces, and its caption in white.

#include "launcher/app/Artwork.h"
#include "launcher/winlib/TControl.h"

namespace launcher {

class LBitmapButton : public TBtn {
public:
    using TBtn::TBtn;

    void OnSetup() override;
    bool OnMouse(uint32_t message, uint32_t keys, int32_t extra, int32_t x, int32_t y) override;
    void Draw(TDC& dc) override;

protected:
    // Around what is drawn already.
    virtual void PaintFrame(TDC& dc);

private:
    enum Face : uint8_t { Normal, Pressed, Disabled, Hovered, FaceCount };
    enum Piece : uint8_t { TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, PieceCount };

    bool TrackHover();

    bool isHovered = false;
    TGdiObject faces[FaceCount];  // brushes; none where the picture is missing
    TBitmap frame[PieceCount];
};

}  // namespace launcher
