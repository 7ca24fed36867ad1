// The show of pictures beside the credits, with a layout of the test's own.

#include "client/gameui/shell/CreditsScreen.h"
#include "client/scene/WorldView.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"
#include "tests/client/ui/Interface.h"

namespace {

TEST_F(InterfaceTest, PicturesTakeTurnsInTheirPlaces) {
    UIElementDesc& pictures = Add("PictureField", "field", {0, 0, 10, 10});
    pictures.left = pictures.top = pictures.right = pictures.bottom = UIAnchor::None;
    // Three pictures share two places across and one down, so the lists differ in length and each
    // has to wrap around by itself.
    for (const char* const each : {"ID_Picture0", "ID_Picture1", "ID_Picture2"})
        Set(pictures, UIName(each), Kind::DataId, 0x41000001);
    Set(pictures, UIName("x_0"), Kind::Int, 30);
    Set(pictures, UIName("x_1"), Kind::Int, 50);
    Set(pictures, UIName("y_0"), Kind::Int, 7);
    UIElementDesc& words = Add("TextField", "field", {0, 0, 10, 10});
    Set(words, UIName("textarea"), Kind::Id, UIName("words"));
    AddChild(words, "words", "text", {0, 0, 10, 10});
    Store();
    database.Map(layout::Credits, id_map::Layouts, LayoutId);

    // The fixture's own screen and manager go before UIScreenManager is made, as UIManager::Get()
    // below has a single manager to give.
    screen.reset();
    manager.reset();
    WorldView world;
    UIScreenManager screens(world, UIStage{overlay, cursor, models});
    const CreditsScreen credits(screens);
    UIElement& shown = *UIManager::Get()->FindElement(UIName("PictureField"));
    // The first picture stands at x_1, not x_0: 50, then 30, and around again. With y_0 alone, the
    // height is 7 each time.
    for (const int32_t left : {50, 30, 50, 30}) {
        EXPECT_EQ(shown.GetScreenPlace(), (platform::Point{left, 7}));
        // Setting the state back and updating once is what brings the next turn, so the test need
        // not wait for any picture to fade.
        shown.SetState(ui_state::Stateless);
        UIManager::Get()->Update();
    }
}

}  // namespace
