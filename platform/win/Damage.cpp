// What has to be painted, and how paint reaches the screen.
//
// Each window keeps a region of its client area to be painted. A paint takes it all at once. What is drawn lands on the
// top-level window's surface and in its region of painted pixels; the screen takes over just these, once nothing is
// left to be painted.

#include <utility>

#include "platform/win/CanvasState.h"
#include "platform/win/Screen.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

// A transparent window hides nothing, so it is not cut out of what its parent or siblings may
// draw.
bool Hides(const WindowData& window) {
    return window.Has(style::Visible) && !(window.exStyle & ex_style::Transparent);
}

CanvasTarget TargetOf(WindowData& window, bool whole) {
    return {window.Top().surface, whole ? window.OuterBase() : window.ClientBase(),
            whole ? window.rect.Extent() : window.client.Extent(), VisiblePart(window, whole), window.handle};
}

// Searches parents before children, so that children paint over them. Due frames are painted on
// the way, even when no client damage is found.
Window FirstDamaged(WindowData& window) {
    if (!window.Has(style::Visible)) return {};
    if (window.frameDue) PaintFrame(window);
    if (!window.update.IsEmpty()) return window.handle;
    // From the lowest, so that what lies above is painted later.
    for (auto child = window.children.rbegin(); child != window.children.rend(); ++child) {
        if (const Window damaged = FirstDamaged(**child)) return damaged;
    }
    return {};
}

void UpdateTree(const WindowRef& window) {
    if (!window->isAlive || !window->Has(style::Visible)) return;
    if (window->frameDue) PaintFrame(*window);
    if (!window->update.IsEmpty()) CallProc(*window, message::Paint);
    // The copy keeps the walk valid and the children's data alive if a paint handler changes the
    // list; isAlive then skips those destroyed meanwhile.
    for (const WindowRef& child : std::vector(window->children.rbegin(), window->children.rend()))
        UpdateTree(child);
}

// With `isCovered`, what lies around has painted over all of it, also over children that the window itself spares.
void DamageTree(WindowData& window, const PixelRect& rect, bool erase, bool isCovered) {
    const PixelRect part = Intersect(rect, window.ClientArea());
    // Damage to a window that has redrawing off or fails ShowsAll is dropped, not kept for later.
    if (part.IsEmpty() || !window.redraws || !window.ShowsAll()) return;
    window.update.Add(part);
    // Once due, an erase stays due: later damage without one does not cancel it.
    window.eraseDue |= erase;
    window.thread->mayHaveDamage = true;
    for (const WindowRef& child : window.children) {
        // A child escapes only if the parent clips its children, the child hides what is below,
        // and nothing further out was painted over it.
        const bool isPaintedOver = isCovered || !window.Has(style::ClipChildren) || !Hides(*child);
        if (isPaintedOver && child->Has(style::Visible) && !Intersect(part, child->rect).IsEmpty()) {
            // From the parent's client coordinates to the child's: with the child at (10,20) and
            // its client area at (2,2) inside it, (15,30) becomes (3,8).
            DamageTree(*child, part - child->rect.Corner() - child->client.Corner(), true, true);
            child->frameDue = true;
        }
    }
}

}  // namespace

// Works in coordinates of the top-level surface. It starts with the window's own rectangle, takes
// out children if the style asks for it, then goes up through the parents, clipping to each client
// area and removing siblings that lie above.
Region VisiblePart(WindowData& window, bool whole) {
    if (!window.ShowsAll()) return {};
    const Point base = whole ? window.OuterBase() : window.ClientBase();
    Region part(PixelRect::Of(base, whole ? window.rect.Extent() : window.client.Extent()));
    if (window.Has(style::ClipChildren)) {
        for (const WindowRef& child : window.children) {
            if (Hides(*child)) part.Subtract(child->rect + window.ClientBase());
        }
    }
    for (WindowData* inner = &window; inner->parent; inner = inner->parent) {
        WindowData& parent = *inner->parent;
        part.Clip(parent.ClientArea() + parent.ClientBase());
        if (!inner->Has(style::ClipSiblings)) continue;
        for (const WindowRef& sibling : parent.children) {
            // Children are listed from the top down, so those from this one on lie below and cover
            // nothing.
            if (sibling.get() == inner) break;
            if (Hides(*sibling)) part.Subtract(sibling->rect + parent.ClientBase());
        }
    }
    return part;
}

CanvasTarget ClientTarget(Window window) {
    const WindowRef data = FindWindow(window);
    return data ? TargetOf(*data, false) : CanvasTarget{};
}

CanvasTarget WholeTarget(Window window) {
    const WindowRef data = FindWindow(window);
    return data ? TargetOf(*data, true) : CanvasTarget{};
}

// The clip's parts are limited to the touched rectangle, so the screen is not handed areas that
// this drawing left alone.
void NoteDrawn(Window window, const Region& clip, const PixelRect& touched) {
    const WindowRef data = FindWindow(window);
    if (!data) return;
    for (const PixelRect& part : clip.Parts())
        data->Top().painted.Add(Intersect(part, touched));
}

void Damage(WindowData& window, const PixelRect& rect, bool erase) {
    DamageTree(window, rect, erase, false);
}

void DamageWhole(WindowData& window) {
    DamageFrame(window);
    Damage(window, window.ClientArea(), true);
    // Children under a window that spares them were not damaged with it.
    if (!window.Has(style::ClipChildren)) return;
    for (const WindowRef& child : window.children) {
        if (child->Has(style::Visible)) DamageWhole(*child);
    }
}

void DamageFrame(WindowData& window) {
    window.frameDue = true;
    window.thread->mayHaveDamage = true;
}

// The rectangle is in the parent's client coordinates, and the window must have a parent. If the
// parent clips its children, its damage passes by siblings that hide it, so each visible one that
// overlaps is damaged whole.
void DamageBehind(WindowData& window, const PixelRect& rect) {
    WindowData& parent = *window.parent;
    Damage(parent, rect, true);
    if (!parent.Has(style::ClipChildren)) return;
    for (const WindowRef& sibling : parent.children) {
        if (sibling.get() != &window && sibling->Has(style::Visible) && !Intersect(sibling->rect, rect).IsEmpty()) {
            DamageWhole(*sibling);
        }
    }
}

Window DamagedWindow(WindowThread& thread) {
    // Painting a frame runs window procedures, which may change the list, hence the copy.
    for (const WindowRef& top : std::vector(thread.topLevels)) {
        if (const Window damaged = FirstDamaged(*top)) return damaged;
    }
    // Cleared only after a search that found nothing; a window returned earlier keeps its damage
    // until a PaintCanvas takes it.
    thread.mayHaveDamage = false;
    return {};
}

void ShowPainted(WindowThread& thread) {
    for (const WindowRef& top : thread.topLevels) {
        if (top->painted.IsEmpty() || !top->surface) continue;
        Screen::Get().Show(top->handle, *top->surface, top->painted);
        top->painted.Clear();
    }
}

void PaintFrame(WindowData& window) {
    // Cleared before the call, so that a frame damaged by the handler itself stays due.
    window.frameDue = false;
    // The client area fills the window, so there is no frame to paint.
    if (window.client == PixelRect::Of({}, window.rect.Extent())) return;
    Canvas canvas;
    CanvasAccess::Aim(canvas, WholeTarget(window.handle));
    canvas.ClipOut(window.client);
    CallProc(window, message::NcPaint, reinterpret_cast<uintptr_t>(&canvas));
}

void PaintParentBackground(Window window, Canvas& canvas, const PixelRect& area) {
    const Window parent = window.Parent();
    // The canvas may cover the client area or the whole window; its extent tells which corner is
    // its zero point.
    const Point corner = CanvasAccess::State(canvas).target.extent == window.ClientRect().Extent()
                             ? window.ToScreen({})
                             : window.ScreenRect().Corner();
    canvas.Save();
    // The area is in the control's coordinates, so it has to be clipped before the origin moves.
    canvas.ClipTo(area);
    // With the parent's client corner at (100,100) on the screen and the control's at (110,120),
    // the origin moves by (-10,-20), and what the parent draws at (10,20) lands in the control's
    // corner.
    canvas.SetOrigin(canvas.Origin() + parent.ToScreen({}) - corner);
    parent.Send(message::EraseBackground, reinterpret_cast<uintptr_t>(&canvas));
    canvas.Restore();
}

PaintCanvas::PaintCanvas(Window window, uintptr_t given) {
    // With a canvas given, painting goes to that canvas's target with its current state, and all
    // of the client area counts as damaged. The window's own update region and due erase stay as
    // they are.
    if (given != 0) {
        CanvasState& other = CanvasAccess::State(*reinterpret_cast<Canvas*>(given));
        CanvasAccess::Aim(*this, other.target);
        state->now = other.now;
        damage = window.ClientRect();
        return;
    }
    const WindowRef data = FindWindow(window);
    if (!data) return;
    CanvasTarget target = TargetOf(*data, false);
    // The region is taken before any handler runs, so damage made while painting collects for the
    // next paint instead of being lost.
    Region update = std::move(data->update);
    data->update.Clear();
    damage = update.Bounds();
    // The bounds above are kept in client coordinates; the clip needs the region in those of the
    // surface.
    update.Move(target.base);
    target.visible.Clip(update);
    CanvasAccess::Aim(*this, std::move(target));
    if (std::exchange(data->eraseDue, false)) {
        // Whatever the erase handler changes in the canvas state is undone before the painting
        // proper.
        Save();
        const bool erased =
            CallProc(*data, message::EraseBackground, reinterpret_cast<uintptr_t>(static_cast<Canvas*>(this)));
        Restore();
        // A refused erase stays due only if the handler has damaged the window anew; otherwise an
        // empty region would carry the flag.
        if (!erased) data->eraseDue = !data->update.IsEmpty();
    }
}

void Window::Invalidate(const PixelRect& rect, bool erase) const {
    if (const WindowRef window = FindWindow(*this)) Damage(*window, rect, erase);
}

void Window::Invalidate(bool erase) const {
    Invalidate(ClientRect(), erase);
}

void Window::Validate(const PixelRect& rect) const {
    // Only this window's region shrinks; a due erase, a due frame and the children's damage
    // remain.
    if (const WindowRef window = FindWindow(*this)) window->update.Subtract(rect);
}

void Window::Validate() const {
    Validate(ClientRect());
}

PixelRect Window::UpdateRect() const {
    const WindowRef window = FindWindow(*this);
    return window ? window->update.Bounds() : PixelRect{};
}

// Paints the window and its children at once by direct calls, then shows what is painted on all
// top-level windows of the thread.
void Window::Update() const {
    const WindowRef window = FindWindow(*this);
    if (!window || !window->ShowsAll()) return;
    UpdateTree(window);
    ShowPainted(*window->thread);
}

}  // namespace platform
