#pragma once

// The part of an element that is a rectangle in a tree of rectangles: where it is, what lies in it, how it is drawn and
// how the mouse finds it.
//
// A region's place is told in the pixels of its parent; that of a root in those of its layer. Children are kept by
// their z, and the first one lies in front: it is asked first and drawn last. What has changed is drawn anew at the end
// of the frame, and nothing else is (Invalidate).

#include "client/ui/UIImage.h"
#include "client/ui/UILayer.h"
#include "client/ui/UIMessageListener.h"
#include "core/SmallVector.h"

// A piece of an element that is to be drawn anew.
struct UIDrawPart {
    Surface& picture;          // the layer's
    platform::PixelRect clip;  // the piece, in that picture
    platform::Point corner;    // the element's, there

    // What is drawn here is told from the piece's own corner.
    SurfaceRect Target() const { return {picture, clip}; }
    platform::Point CornerInTarget() const { return corner - clip.Corner(); }
};

class UIRegion : public UIMessageListener {
public:
    static constexpr uint32_t LastZ = 0xFFFF;  // always behind all others
    // What the hover test looks for, from the front to the back.
    struct Hit {
        UIElement* top = nullptr;
        UIElement* tooltipOwner = nullptr;
        bool isStopped = false;
    };

    // --- the tree ---
    UIElement* GetParent() const { return parent; }
    const std::vector<UIElement*>& GetChildren() const { return children; }
    UIElement* GetTopAncestor();
    // Null for a tree that is not on the screen.
    UILayer* GetRootLayer() const;
    bool IsVisibleInTree() const;

    // --- places ---
    const platform::PixelRect& Area() const { return area; }
    int32_t GetX() const { return area.left; }
    int32_t GetY() const { return area.top; }
    int32_t GetWidth() const { return area.Width(); }
    int32_t GetHeight() const { return area.Height(); }
    uint32_t GetZ() const { return z; }
    platform::Point GetRootRelativePlace() const;
    platform::Point GetScreenPlace() const;
    // In the layer: all of it, and what its ancestors leave to be seen.
    platform::PixelRect GetLayerRect() const {
        return platform::PixelRect::Of(GetRootRelativePlace(), area.Extent());
    }
    platform::PixelRect GetVisibleLayerRect() const;
    platform::PixelRect GetVisibleScreenRect() const;

    virtual void SetVisible(bool on);
    bool IsVisible() const { return isVisible; }
    virtual void MoveTo(int32_t x, int32_t y);
    virtual void SetSize(int32_t width, int32_t height);

    // All of it, or a piece that is told from its own corner, is drawn anew in this frame.
    void Invalidate();
    void InvalidateRect(const platform::PixelRect& piece);

    // --- the mouse ---
    // Points are told from the element's own corner. Who sets `isHandled` keeps an event from all that come after.
    virtual void OnMouseMove(int32_t /*x*/, int32_t /*y*/, bool& /*isHandled*/) {}
    virtual void SetMouseOver(bool on, bool& /*isHandled*/) { isMouseOver = on; }
    virtual void SetMouseOverTop(bool on, bool& /*isHandled*/) { isMouseOverTop = on; }
    virtual void OnMousePress(int32_t /*x*/, int32_t /*y*/, uint32_t /*action*/, bool& /*isHandled*/) {}
    virtual void OnMouseRelease(int32_t /*x*/, int32_t /*y*/, uint32_t /*action*/, bool& /*isHandled*/) {}
    virtual bool AreTooltipsOn() const { return false; }
    virtual void SetMouseVisible(bool on) { isMouseVisible = on; }
    virtual bool IsMouseVisible() const { return isMouseVisible; }
    // On top: nothing else lies between the two.
    bool IsMouseOver() const { return isMouseOver; }
    bool IsMouseOverTop() const { return isMouseOverTop; }

    // Who is on top there; null when nobody of this tree is.
    UIElement* FindAt(platform::Point point);

    // --- drawing ---
    virtual void OnDrawStart() {}
    virtual void OnDrawDone() {}
    // Under the element's image, and over it but under its children.
    virtual void DrawContent(const UIDrawPart& /*part*/) {}
    virtual void DrawOverlay(const UIDrawPart& /*part*/) {}
    const UIImage& GetImage() const { return image; }
    void ReleaseImage();

protected:
    friend class UILayer;
    friend class UIManager;

    UIRegion() = default;
    UIElement& Self();  // there are no regions that are not elements
    void SetArea(const platform::PixelRect& newArea);

    // Calls for a whole tree, by the manager.
    void HitTest(platform::Point point, bool isInside, Hit& hit);
    void DispatchPress(platform::Point point, uint32_t action, bool& isHandled);
    void DispatchRelease(platform::Point point, uint32_t action, bool& isHandled);
    void Draw(const std::vector<platform::PixelRect>& pieces, Surface& picture);

    // Where an element with this z comes among others.
    static void InsertByZ(std::vector<UIElement*>& siblings, UIElement& element);

    UIElement* parent = nullptr;
    std::vector<UIElement*> children;
    UILayer* layer = nullptr;  // of a root
    platform::PixelRect area;
    uint32_t z = 0;

    UIImage image;
    UIImage::Placing imagePlacing{.alpha = -1};  // which means that nobody has said

private:

    bool isVisible = false;
    bool isMouseVisible = true;
    bool isMouseOver = false;
    bool isMouseOverTop = false;
    SmallVector<uint32_t, 2> pressed;  // mouse actions that began here and have not ended
};
