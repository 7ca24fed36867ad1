/*
 * Shows the player a map in one of two modes: the whole world as a single picture, or a square of
 * 128 cells a side pieced together from up to four sheets. The view member ties cells to pixels in
 * both modes, so a change of mode or place sets it first and places the signs afterwards. A click
 * on the world's picture, or one that leads back to it, is noted and carried out with the next
 * frame message. The same message follows the player's cell, and moves the view along while the
 * map is locked. Marks set by the game are kept by kind and passed on to the large overview map.
 */
#include "client/gameui/journal/NavigationPanel.h"

#include "client/data/FetchData.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/land/DetailMapData.h"
#include "client/scene/land/RgnData.h"
#include "client/ui/UITexts.h"
#include "core/ids/Layouts.h"
#include "platform/win/Keys.h"

namespace {

constexpr SidePanel::Names NavigationWindow{UIName("NavigationField"), UIName("NavigationButton"),
                                            UIName("NavigationCloseButton")};
constexpr UIName Parts("ParentField"), MapArea("MapParentField"), WorldMap("MapField"), PlayerMark("PlayerMarker"),
    CoordinatesText("CoordinatesText"), NoteText("NoteText"), MarkerTemplate("MarkerTemplate"),
    SheetTemplate("DetailMapTemplate");
// These stand in one of the two states of ParentField.
constexpr uint32_t WholeWorld = UIName("MacroMap"), NearLand = UIName("DetailMap"), TimeText = UIName("TimeText"),
                   DateText = UIName("DateText"), LockButton = UIName("LockPositionButton"),
                   WorldButton = UIName("MacroMapButton");
// Where the world's picture lies in the world: cells from the corner, and its part of the whole.
constexpr uint32_t WorldLeft = UIName("MacroXOffset"), WorldBottom = UIName("MacroYOffset"),
                   WorldScale = UIName("MacroScale");
// The state of a sheet's element that has no sheet to show; ShowSheet hides it as well.
constexpr uint32_t BlankSheet = UIName("blank");

constexpr struct {
    uint32_t button;
    // A direction in cells, with east and north positive; Move multiplies it by its step.
    int32_t x, y;
} NavigateButtons[] = {
    {UIName("NavigateLeftButton"), -1, 0},
    {UIName("NavigateRightButton"), 1, 0},
    {UIName("NavigateUpButton"), 0, 1},
    {UIName("NavigateDownButton"), 0, -1},
};

// Parts of the land that have a large map, by the states of its window.
constexpr struct {
    uint32_t button, part;
} OverviewButtons[] = {
    {UIName("Region1Button"), UIName("region1")}, {UIName("Region2Button"), UIName("region2")},
    {UIName("Region3Button"), UIName("region3")}, {UIName("Region4Button"), UIName("region4")},
    {UIName("Region5Button"), UIName("region5")},
};

constexpr uint32_t NoteKind = 3;     // of markers; the game has the others
constexpr uint32_t BehindMarks = 6;  // where notes lie: whoever is there is seen before the houses
// Counted for each kind by itself; OnMarkerAdded drops the oldest of the kind to make room.
constexpr size_t MostMarkers = 10;
constexpr float LeastDistanceSquared = 6;  // in cells, between two of one kind

StringInfo CoordinatesOf(uint32_t cell) {
    StringInfo text;
    Position(cell, {}).ToMapCoordinates(text);
    return text;
}

}  // namespace

NavigationPanel::NavigationPanel(UIController& parent)
    : SidePanel(parent, NavigationWindow),
      parts(Need(Parts)),
      area(Need(MapArea)),
      world(Need(WorldMap)),
      self(Need(PlayerMark)),
      coordinates(Need(CoordinatesText)),
      note(Need(NoteText)),
      overview(parent) {
    // If a part is missing, or a sheet below cannot be made, the constructor ends before it
    // registers any of its listeners or shows a map.
    if (!parts || !area || !world || !self || !coordinates || !note) return;
    for (UIElement*& sheet : sheets) {
        sheet = CreateElementFromLayout(layout::Toolbar, SheetTemplate);
        if (!sheet) return;
        // The sheets are children of the same area as the signs, so both are placed in the area's
        // pixels.
        sheet->SetParent(area);
    }
    ListenToPlayer(game_event::MarkerAdded, game_event::MarkersCleared, game_event::MarkerRemoved);
    for (const uint32_t each : {WorldButton, LockButton})
        ListenToElement(each, ui_message::MouseReleaseOn);
    for (const auto& each : OverviewButtons)
        ListenToElement(each.button, ui_message::MouseReleaseOn);
    for (const auto& each : NavigateButtons)
        ListenToElement(each.button, ui_message::HotClick);
    for (const uint32_t each : {WorldMap, PlayerMark, MarkerTemplate})
        ListenToElement(each, ui_message::MousePressTop);
    // MapArea is needed for the right click that leads back to the world.
    ListenToElement(MapArea, ui_message::MousePress);
    for (const uint32_t each : {ui_notice::Frame, ui_notice::AfterRelayout})
        ListenToMessage(each);
    world->SetImage(GetRegionMapPictureId(), image_mode::BlendTiles);
    ShowWorld();
}

// While neither this panel nor the overview is shown, frames do not follow the player, so opening
// has to catch up. ShowButtons is called besides, since FollowPlayer stops early when the cell is
// still the same.
void NavigationPanel::SetActive(bool on) {
    SidePanel::SetActive(on);
    if (!IsShown()) return;
    FollowPlayer();
    ShowButtons();
}

void NavigationPanel::OnMessage(uint32_t message, uintptr_t) {
    if (message == ui_notice::AfterRelayout) {  // which has laid all signs as high as their template
        // The height set in AddNotes is lost in a relayout, so the notes are put behind the other
        // marks again.
        for (const Marker& each : markers[NoteKind]) {
            if (each.element) each.element->SetZ(BehindMarks);
        }
        return;
    }
    // Taking the flag and clearing it in one step makes a click count once, even if the switch
    // then comes to nothing because the point lies beside the picture or no sheet is found there.
    if (std::exchange(isChangeDue, false)) {
        int32_t x, y;
        if (!isWholeWorld) {
            ShowWorld();
        } else if (view.CellAt(clicked, x, y)) {
            ShowAround(x, y);
        }
    }
    // The overview can be open without this panel, and its player mark comes from here too.
    if (IsShown() || overview.IsShown()) FollowPlayer();
}

void NavigationPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    // The wheel comes through the same messages as the buttons, and must not count as a click.
    if (ui_action::IsWheel(data)) return;
    for (const auto& each : OverviewButtons) {
        if (elementId != each.button) continue;
        // The marks are handed over before the part is opened, so that ShowPart places the present
        // ones.
        ShowMarksLarge();
        return overview.ShowPart(each.part);
    }
    // The wanted state is read from the button's own Highlighted property, into which ShowButtons
    // later writes isLocked back.
    if (elementId == LockButton) return SetLocked(sender && sender->GetProperty(ui_property::Highlighted));
    SidePanel::OnElementMessage(elementId, sender, message, data);
    isWholeWorld ? OnWorldClick(elementId, data) : OnLandClick(elementId, sender, data);
}

void NavigationPanel::OnWorldClick(uint32_t elementId, uintptr_t action) {
    if (elementId == PlayerMark) return ShowAround(playerX, playerY);
    // A sign covers a piece of the picture, so a click on one counts as a click on the map beneath
    // it.
    const bool isOnMap = elementId == WorldMap || elementId == MarkerTemplate;
    if (!isOnMap || action != action::CLICK_LEFT) return;
    // Taken at once, because the cursor may be elsewhere by the next frame. It is relative to the
    // picture's corner, as MapView::CellAt expects.
    clicked = UIManager::Get()->GetCursorPlace() - world->GetScreenPlace();
    isChangeDue = true;
}

void NavigationPanel::OnLandClick(uint32_t elementId, UIElement* sender, uintptr_t action) {
    if (elementId == WorldButton || (elementId == MapArea && action == action::CLICK_RIGHT)) isChangeDue = true;
    if (elementId == MarkerTemplate && sender) TellOf(*sender);
    if (elementId == PlayerMark) {
        note->SetText(InterfaceText("ID_Navigation_PlayerMarkerDescription"));
        // The text now belongs to no sign. Were told left as it was, destroying that sign would
        // wipe out the player's description.
        told = {};
    }
    for (const auto& each : NavigateButtons) {
        if (elementId == each.button) Move(each.x, each.y);
    }
}

// --- the view -------------------------------------------------------------------------------------------------------

void NavigationPanel::ShowWorld() {
    // The order matters: the state of the parts is changed first, the picture is fitted next, and
    // only then is its extent read into the view by which all signs are placed. With a scale of
    // 0.5 the view spans half of the grid's columns and rows, counted from the cell that the
    // field's offsets give.
    const UIElement& field = *Field();
    const float scale = field.GetFloatProperty(WorldScale, 1);
    SetWholeWorld(true);
    FitWorldPicture();
    view = {field.GetIntProperty(WorldLeft), field.GetIntProperty(WorldBottom),
            static_cast<int32_t>(static_cast<float>(LandDefs::GridWidth()) * scale),
            static_cast<int32_t>(static_cast<float>(LandDefs::GridHeight()) * scale), world->Area().Extent()};
    world->SetTooltipText(InterfaceText("ID_Navigation_TT_MacroMap"));
    isLocked = false;
    // No real date has this year, so ShowTime writes the date anew instead of taking it for shown
    // already.
    shownDate.year = -1;
    PlaceAll();
    PlacePlayer();
    ShowTime();
    ShowButtons();
}

// Moves to the land around a cell, or leaves the present map untouched if there is no map data or
// no sheet lies under any corner. Everything is therefore looked up before the first change is
// made.
void NavigationPanel::ShowAround(int32_t x, int32_t y) {
    const auto map = FetchData<DetailMapData>(GetRegionDetailMapId());
    if (!map) return;
    const MapView wanted = MapView::Near(x, y, area->Area().Extent());
    // The four sheets that its corners lie on, which may be fewer.
    const DetailMapEntry* touched[SheetCount] = {};
    bool isAnyThere = false;
    for (size_t i = 0; i < SheetCount; i++) {
        // The corners come in the order north-west, north-east, south-west, south-east. For a view
        // from cell 100, 200 they are 100, 327; then 227, 327; then 100, 200; then 227, 200.
        const int32_t cellX = wanted.x + (i % 2 ? wanted.columns - 1 : 0),
                      cellY = wanted.y + (i < 2 ? wanted.rows - 1 : 0);
        if (!LandDefs::InBlockGrid(cellX, cellY)) continue;
        const DetailMapEntry* const sheet =
            map->EntryAt(cellX / LandDefs::CellsPerBlockSide(), cellY / LandDefs::CellsPerBlockSide());
        // The slot being filled is still null, so a missing sheet is always found among those
        // touched and never stored. A sheet under two corners is stored once, and the later slot
        // stays empty.
        if (std::ranges::find(touched, sheet) == std::end(touched)) touched[i] = sheet;
        isAnyThere |= sheet != nullptr;
    }
    if (!isAnyThere) return;
    SetWholeWorld(false);
    // ShowSheet reads the view for its position and for the choice of notes, so it must be set
    // before the loop, but after SetWholeWorld has removed the old notes.
    view = wanted;
    for (size_t i = 0; i < SheetCount; i++)
        ShowSheet(i, touched[i]);
    PlaceAll();
    PlacePlayer();
    ShowButtons();
}

void NavigationPanel::Move(int32_t x, int32_t y) {
    constexpr int32_t Far = 9, Little = 3;
    if (isLocked) return;
    const int32_t step = platform::key::IsDown(platform::key::Shift) ? Little : Far;
    // Half the columns added to the corner gives back the cell in the middle, which MapView::Near
    // then takes off again. From x = 100 a far step east asks for 100 + 64 + 9 = 173, and the new
    // corner is 109. At the edge of the world the corner is clamped and the map stays where it is.
    ShowAround(view.x + view.columns / 2 + x * step, view.y + view.rows / 2 + y * step);
}

// Each map begins without notes.
void NavigationPanel::SetWholeWorld(bool on) {
    isWholeWorld = on;
    // This goes through Destroy, so if the window was telling of a note, its text goes too.
    Remove(markers[NoteKind]);
    world->ClearTooltipText();
    world->SetVisible(on);
    for (UIElement* const sheet : sheets)
        sheet->SetVisible(!on);
    parts->SetState(on ? WholeWorld : NearLand);
    if (!on) note->SetText(LiteralText());
}

void NavigationPanel::FitWorldPicture() {
    const UIImage picture(GetRegionMapPictureId());
    // Without the picture the element keeps its former size and place.
    if (!picture) return;
    const platform::PixelRect place =
        platform::LargestWithin({picture.Width(), picture.Height()}, area->Area().Extent());
    // The picture seldom fills the area on both sides, so its corner may lie inside the area;
    // PlaceOn adds that corner to the signs.
    world->SetSize(place.Width(), place.Height());
    world->MoveTo(place.left, place.top);
}

// It is as large as its picture, and lies where its blocks do.
void NavigationPanel::ShowSheet(size_t index, const DetailMapEntry* sheet) {
    UIElement& element = *sheets[index];
    element.SetState(sheet ? ui_state::Stateless : BlankSheet);
    element.SetVisible(sheet != nullptr);
    if (!sheet) return;
    // The image is set only when it differs, as a small move mostly keeps the same sheet. It has
    // to be there before its width and height are read below.
    if (element.GetImage().Id() != sheet->picture) element.SetImage(sheet->picture, image_mode::Copy);
    const int32_t cells = LandDefs::CellsPerBlockSide(), width = element.GetImage().Width(),
                  height = element.GetImage().Height();
    const auto columns = static_cast<int32_t>(sheet->columns) * cells, rows = static_cast<int32_t>(sheet->rows) * cells;
    // Keeps the divisions below from a zero divisor.
    if (columns <= 0 || rows <= 0) return element.SetVisible(false);
    // Cells from the view's western and northern edges to those of the sheet; a negative number
    // means that the sheet begins outside. If the view covers rows 100 to 227 and the sheet rows 0
    // to 199, top is 100 + 128 - 0 - 200 = 28. With a picture 400 pixels high that makes 28 * 400
    // / 200 = 56 pixels down.
    const int32_t left = static_cast<int32_t>(sheet->blockX) * cells - view.x,
                  top = view.y + view.rows - static_cast<int32_t>(sheet->blockY) * cells - rows;
    element.SetSize(width, height);
    // The scale here is that of the sheet's picture, while signs are scaled by the area's size.
    // The two agree if a sheet has as many pixels to a cell as the area has for the 128 cells of
    // the view.
    element.MoveTo(left * width / columns, top * height / rows);
    AddNotes(*sheet);
}

void NavigationPanel::SetLocked(bool on) {
    isLocked = on;
    // Locking also leaves the world map, as ShowAround switches to the land. If the player is
    // indoors the lock is kept, and FollowPlayer moves the view once he is on the map again.
    if (on && isPlayerOnMap) ShowAround(playerX, playerY);
    // Still needed after ShowAround, which does not reach its own call when it finds no sheet.
    ShowButtons();
}

// Brings the buttons in line with the mode and the lock. Steps by hand are offered only near by
// and unlocked, since Move refuses them otherwise.
void NavigationPanel::ShowButtons() {
    UIElement& field = *Field();
    const auto show = [&field](uint32_t name, bool on) {
        if (UIElement* const button = field.FindDescendantById(name)) button->SetVisible(on);
    };
    for (const auto& each : NavigateButtons)
        show(each.button, !isWholeWorld && !isLocked);
    for (const auto& each : OverviewButtons)
        show(each.button, isWholeWorld);

    UIElement* const lock = field.FindDescendantById(LockButton);
    if (!lock) return;
    const char* const token = isLocked ? "ID_Navigation_TT_LockButtonOn" : "ID_Navigation_TT_LockButtonOff";
    StringInfo hint = InterfaceText(isPlayerOnMap ? token : "ID_Navigation_TT_LockButtonError");
    // The error text has a place for the lock's state, which is filled with the hint that would
    // stand there otherwise.
    if (!isPlayerOnMap) hint.SetVariableToken(StringHash("status"), StringHash(token));
    lock->SetBoolProperty(ui_property::Highlighted, isLocked);
    // This runs whenever the player enters another cell, so an unchanged hint is left alone.
    if (lock->GetTooltipText() != hint) lock->SetTooltipText(hint);
}

// --- what lies on it ------------------------------------------------------------------------------------------------

NavigationPanel::Marker NavigationPanel::MakeMarker(DataID icon, const StringInfo& hint, InstanceID object,
                                                    uint32_t cell) const {
    // Makes a sign without placing it; the caller does that through Place or PlaceAll. If no
    // element can be made, an empty marker comes back and is still stored, which is why its users
    // test the element.
    UIElement* const element = CreateElementFromLayout(layout::Toolbar, MarkerTemplate);
    if (!element) return {};
    if (icon) element->SetImage(icon, image_mode::BlendTiles);
    // The size follows the image, be it the icon or the template's own.
    element->SetSize(element->GetImage().Width(), element->GetImage().Height());
    element->SetTooltipText(hint);
    element->SetParent(area);
    return {element, object, cell};
}

void NavigationPanel::AddNotes(const DetailMapEntry& sheet) {
    for (const DataID id : sheet.notes) {
        const auto notes = FetchData<MapNotesData>(id);
        if (!notes) continue;
        for (const MapNote& each : notes->notes) {
            int32_t x, y;
            // Notes are made anew for each view, so those outside it need no sign at all.
            if (!LandDefs::GetGlobalCellXY(each.cellId, x, y) || !view.HasCell(x, y)) continue;
            StringInfo text;
            text.Set(each.text, each.textTable);
            text.SetVariableStringInfo(StringHash("ID_Navigation_MapCoordinates"), CoordinatesOf(each.cellId));
            const Marker note = MakeMarker(each.icon, text, InstanceID::Null, each.cellId);
            if (note.element) note.element->SetZ(BehindMarks);
            markers[NoteKind].push_back(note);
        }
    }
}

void NavigationPanel::Place(const Marker& marker) const {
    if (!marker.element) return;
    int32_t x, y;
    // Marks of the game outlast a change of view, so one outside it is hidden rather than
    // destroyed.
    const bool isSeen = LandDefs::GetGlobalCellXY(marker.cell, x, y) && view.HasCell(x, y);
    marker.element->SetVisible(isSeen);
    if (isSeen) PlaceOn(*marker.element, x, y);
}

void NavigationPanel::PlaceAll() const {
    for (const auto& [kind, ofKind] : markers) {
        for (const Marker& each : ofKind)
            Place(each);
    }
}

// Puts the middle of an element on the middle of a cell. In a view of 128 columns and 512 pixels,
// a cell 10 columns from the west gets x = 21 * 512 / 256 = 42, so a sign 16 pixels wide is moved
// to 34.
void NavigationPanel::PlaceOn(UIElement& element, int32_t x, int32_t y) const {
    platform::Point place;
    if (!view.PixelOf(x, y, place)) return element.SetVisible(false);
    // In the near view the pixels are already those of the area; on the world map they count from
    // the picture's corner.
    if (isWholeWorld) place = place + world->Area().Corner();
    element.SetVisible(true);
    element.MoveTo(place.x - element.GetWidth() / 2, place.y - element.GetHeight() / 2);
}

void NavigationPanel::Remove(Markers& ofKind) {
    for (const Marker& each : ofKind)
        Destroy(each);
    ofKind.clear();
}

void NavigationPanel::TellOf(UIElement& sign) {
    note->SetText(sign.GetTooltipText());
    told = &sign;
}

// What the window says of it would lead whoever reads it where nothing is left to do.
void NavigationPanel::Destroy(const Marker& marker) {
    if (marker.element && marker.element == told) {
        note->SetText(LiteralText());
        told = {};
    }
    UIManager::Get()->DestroyElement(marker.element);
}

// One that lies beside another of its kind says nothing new. But who has moved leaves no mark where he was.
void NavigationPanel::OnMarkerAdded(WeenieObject& source, uint32_t kind, InstanceID object, uint32_t cell, DataID icon,
                                    const StringInfo& text) {
    // Kind 3 is kept for the map's own notes, which SetWholeWorld throws away; a mark of the game
    // must not get among them.
    if (kind == NoteKind) return;
    Markers& ofKind = markers[kind];
    // The window's sign is compared before and after the old mark is removed. If it is gone
    // afterwards, it was this object's sign, and the new one takes over the text.
    const bool wasTold = told;
    if (object != InstanceID::Null) OnMarkerRemoved(source, kind, object);
    const bool isToldOf = wasTold && !told;
    const bool isOnMap = LandDefs::IsValidCellId(cell) && LandDefs::IsOutdoor(cell);
    // For outdoor cells, one lying 2 columns and 1 row away gives 4 + 1 = 5, less than 6, and
    // counts as near; 2 and 2 give 8 and do not.
    const float least = LeastDistanceSquared * LandDefs::CellLength() * LandDefs::CellLength();  // in metres
    const auto isNear = [=](const Marker& each) { return LandDefs::CellDistanceSquared(each.cell, cell) < least; };
    // By now the object's former sign is gone, so one that moves beside another mark ends up with
    // none of its own. Cells indoors skip this test, as they have no place on the map.
    if (isOnMap && std::ranges::any_of(ofKind, isNear)) return;
    while (ofKind.size() >= MostMarkers) {
        Destroy(ofKind.front());
        ofKind.erase(ofKind.begin());
    }
    StringInfo hint = InterfaceText("ID_Navigation_Marker");
    hint.SetVariableStringInfo(StringHash("message"), text);
    hint.SetVariableStringInfo(StringHash("position"), CoordinatesOf(cell));
    ofKind.push_back(MakeMarker(icon, hint, object, cell));
    Place(ofKind.back());
    if (isToldOf && ofKind.back().element) TellOf(*ofKind.back().element);
    ShowMarksLarge();
}

void NavigationPanel::OnMarkersCleared(WeenieObject&, uint32_t kind) {
    if (kind != NoteKind) Remove(markers[kind]);
    ShowMarksLarge();
}

void NavigationPanel::OnMarkerRemoved(WeenieObject&, uint32_t kind, InstanceID object) {
    // The predicate sees each marker once, so its sign is destroyed once, just before the entry
    // goes.
    std::erase_if(markers[kind], [this, object](const Marker& each) {
        if (each.object != object) return false;
        Destroy(each);
        return true;
    });
    ShowMarksLarge();
}

// The large map has signs for its notes, and the player stands before all that is marked for him.
void NavigationPanel::ShowMarksLarge() {
    std::vector<OverviewMapPanel::Mark> marks;
    for (const auto& [kind, ofKind] : markers) {
        for (const Marker& each : ofKind) {
            // Picture and hint are read back from the sign, so a marker without an element cannot
            // be passed on.
            if (kind != NoteKind && each.element)
                marks.push_back({each.cell, each.element->GetImage().Id(), each.element->GetTooltipText()});
        }
    }
    if (isPlayerOnMap)
        marks.push_back({playerCell, self->GetImage().Id(), InterfaceText("ID_Navigation_PlayerMarkerDescription")});
    overview.SetMarks(std::move(marks));
}

// --- the player -----------------------------------------------------------------------------------------------------

// Once a frame: only what has changed is shown anew.
void NavigationPanel::FollowPlayer() {
    // The time goes on while the player stands still, so it comes before the test for a new cell.
    ShowTime();
    const WeenieObject* const player = PlayerWeenie();
    const WorldObject* const body = player ? player->GetWorldObject() : nullptr;
    // Cell 0 stands for a player without a body; playerCell starts with it as well.
    const uint32_t cell = body ? body->GetPosition().cellId : 0;
    if (!coordinates || cell == playerCell) return;
    playerCell = cell;
    // playerX and playerY mean something only while this is true.
    isPlayerOnMap = LandDefs::GetGlobalCellXY(cell, playerX, playerY);
    coordinates->SetText(isPlayerOnMap ? CoordinatesOf(cell) : LiteralText());
    if (isPlayerOnMap && isLocked) ShowAround(playerX, playerY);
    // ShowAround places him too, but it runs only when locked and may find no sheet.
    PlacePlayer();
    ShowMarksLarge();
    ShowButtons();
}

void NavigationPanel::PlacePlayer() {
    if (!isPlayerOnMap) return self->SetVisible(false);
    PlaceOn(*self, playerX, playerY);
}

void NavigationPanel::ShowTime() {
    const RefHandle<GameTime>& calendar = GameTime::Current();
    // Only the world map has a date and a time.
    if (!isWholeWorld || !calendar || calendar->Now() == shownDate) return;
    UIElement* const date = Field()->FindDescendantById(DateText);
    UIElement* const time = Field()->FindDescendantById(TimeText);
    StringInfo dateText, timeText;
    if (!date || !time || !GameTime::FormatTime(dateText, timeText)) return;
    // Remembered only once both texts are ready, so a failed attempt is repeated with the next
    // frame.
    shownDate = calendar->Now();
    date->SetText(dateText);
    time->SetText(timeText);
}
