/*
 * Draws the icon in memory: a gold T on a dark square with a gold rim. The bitmap and the font are
 * deleted here, while the icon goes to the caller.
 */
#include "client/app/ProgramIcon.h"

using platform::PixelRect;

platform::DrawHandle MakeProgramIcon() {
    constexpr platform::Color Ground = platform::Rgb(18, 23, 33), Gold = platform::Rgb(217, 179, 97);
    constexpr platform::Size Size{64, 64};
    namespace how = platform::draw_text;

    const platform::DrawHandle picture = platform::CreateBitmap(Size);
    const platform::DrawHandle letters = platform::CreateFont({.height = -52, .face = "Liberation Serif"});
    {
        // The canvas ends with this block, before the icon is made from the picture and before
        // picture and letters are deleted.
        platform::Canvas canvas;
        canvas.Select(picture);
        canvas.Select(letters);
        PixelRect area = PixelRect::Of({}, Size);
        canvas.Fill(area, Gold);
        canvas.Fill(area.Inset(3), Ground);
        canvas.SetValue(platform::CanvasValue::BackMode, platform::Transparent);
        canvas.SetValue(platform::CanvasValue::TextColor, Gold);
        canvas.DrawText(u"T", area, how::Center | how::Middle | how::SingleLine);
    }
    const platform::DrawHandle icon = platform::CreateIcon(picture);
    platform::DeleteObject(picture);
    platform::DeleteObject(letters);
    return icon;
}
