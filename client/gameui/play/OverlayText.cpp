/*
 * Prepares the words that hang over the land: picks an object's name, fits an element to its text,
 * and moves or hides that element's layer.
 */
#include "client/gameui/play/OverlayText.h"

#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"

StringInfo GetShownName(const WeenieObject& object) {
    StringInfo name = weenie_call::NameOfAmount(&object, weenie_call::StackSize(&object));
    if (!name.IsValid()) name = object.GetDisplayName();
    // Literal text is returned as it is; any other name is put into the text for names that stand
    // alone.
    if (name.IsLiteral()) return name;
    StringInfo shown = InterfaceText("ID_Name_Alone");
    shown.SetVariableStringInfo(StringHash("name"), name);
    return shown;
}

void ShowWords(UIElement& element, const StringInfo& words, const RGBAColor& color) {
    element.SetFloatProperty(UIName("font_color_red"), color.r);
    element.SetFloatProperty(UIName("font_color_green"), color.g);
    element.SetFloatProperty(UIName("font_color_blue"), color.b);
    const platform::Size size = element.MeasureText(words);
    element.SetSize(size.width, size.height);
    element.SetText(words);
}

void ShowAt(UIElement& element, std::optional<platform::Point> place) {
    UILayer* const layer = element.GetRootLayer();
    // The layer is moved before the element is shown, so it does not appear at its former place
    // first. An element without a layer still has its visibility set.
    if (place && layer && layer->Area().Corner() != *place) layer->MoveTo(*place);
    if (element.IsVisible() != place.has_value()) element.SetVisible(place.has_value());
}
