/*
 * Checks that a registry tells listeners of an event in the order of their registration, whatever
 * they do to it in the meantime. Each Ear adds its name and a sign to one string that the fixture
 * owns, so "a+b+c+" shows who heard what, and when. A reaction given to an Ear runs within the
 * telling, which lets a test delete listeners, register others, fire again or even destroy the
 * registry halfway. The fixture's Fire empties the string as it returns it, so that the next check
 * starts afresh.
 */
#include <functional>
#include <gtest/gtest.h>
#include <memory>

#include "client/events/GameEventRegistry.h"

namespace {

class Ear : public GameEventListener {
public:
    Ear(std::string& whatWasHeard, std::string ownName) : heard(whatWasHeard), name(std::move(ownName)) {}

    bool IsDead() const override { return isDead; }
    // The sign shows the argument, which tells a firing with false inside one with true apart from
    // it.
    void OnReAuthenticationDone(bool succeeded) override { Hear(succeeded ? "+" : "-"); }
    void OnCharacterSet(const CharacterSet&) override { Hear("!"); }

    bool isDead = false;
    std::function<void()> react = [] {};

private:
    void Hear(const std::string& what) {
        // Written before the reaction runs, so that whatever a nested firing adds stands after it.
        heard += name + what;
        const auto reaction = react;  // outlives the listener
        // The reaction may have deleted this Ear, so nothing of it may be touched afterwards.
        reaction();
    }

    std::string& heard;
    std::string name;
};

class GameEvents : public testing::Test {
protected:
    std::unique_ptr<Ear> Listen(const char* name) {
        auto ear = std::make_unique<Ear>(heard, name);
        // The registry gets a reference and the caller owns the Ear: whoever resets the pointer
        // ends the listener, also in the midst of a firing.
        registry.Register(Done, *ear);
        return ear;
    }
    std::string Fire() {
        registry.Fire(Done, true);
        return std::exchange(heard, {});
    }

    static constexpr auto Done = game_event::ReAuthenticationDone;
    std::string heard;
    EventRegistry registry;
    // Listen uses both members above, which therefore have to be declared first. The order here is
    // the order of registration.
    std::unique_ptr<Ear> a = Listen("a"), b = Listen("b"), c = Listen("c");
};

TEST_F(GameEvents, ReachEachLiveListenerOnceInOrder) {
    // A second registration for the same event changes nothing: a is heard once and keeps its
    // place.
    registry.Register(Done, *a);
    registry.Register(game_event::QuitWanted, *b);
    EXPECT_EQ(Fire(), "a+b+c+");
    // The dead listener stays registered and is merely passed over.
    b->isDead = true;
    EXPECT_EQ(Fire(), "a+c+");
    registry.Unregister(Done, *a);
    EXPECT_EQ(Fire(), "c+");
    registry.Fire(game_event::ReAuthenticationWanted);
    EXPECT_EQ(heard, "");

    const int set = 0;  // nobody looks inside
    registry.Register(game_event::CharacterSet, *b);
    registry.Fire(game_event::CharacterSet, reinterpret_cast<const CharacterSet&>(set));
    EXPECT_EQ(heard, "b!") << "the server's events reach the dead";
}

TEST_F(GameEvents, GoOnWhateverListenersDoMeanwhile) {
    std::unique_ptr<Ear> d;
    // While a is told, b dies before its turn and is left out. Both d and a, registered anew, wait
    // for the next firing, where they stand behind c in the order in which they came.
    a->react = [&] {
        b.reset();
        registry.UnregisterAll(*a);
        d = Listen("d");
        registry.Register(Done, *a);
    };
    EXPECT_EQ(Fire(), "a+c+");
    a->react = [] {};
    EXPECT_EQ(Fire(), "c+d+a+");

    // One that fires again, and dies in there.
    c->react = [&] {
        // The reaction is replaced while it runs, which works because Hear calls a copy.
        c->react = [&] { c.reset(); };
        registry.Fire(Done, false);
    };
    // c hears "+" and fires again; in there it hears "-" and dies, and d and a hear "-". Then the
    // outer firing goes on with d and a.
    EXPECT_EQ(Fire(), "c+c-d-a-d+a+");
    EXPECT_EQ(Fire(), "d+a+");
}

TEST_F(GameEvents, EndWithTheObjectThatTellsThem) {
    auto object = std::make_unique<EventRegistry>();
    // The ears now belong to two registries, and the end of one must not take them out of the
    // other.
    for (const auto& ear : {&a, &b, &c})
        object->Register(Done, **ear);
    a->react = [&] {
        // The registry goes away two firings deep. Neither may touch it again, so b and c hear
        // nothing.
        a->react = [&] { object.reset(); };
        object->Fire(Done, false);
    };
    object->Fire(Done, true);
    EXPECT_EQ(std::exchange(heard, {}), "a+a-") << "the outer telling ends as well";
    a->react = [] {};
    EXPECT_EQ(Fire(), "a+b+c+");
}

TEST_F(GameEvents, RegistriesAndListenersGoInAnyOrder) {
    auto object = std::make_unique<EventRegistry>();
    object->Register(Done, *a);
    object->Register(game_event::QuitWanted, *a);
    object->Register(Done, *b);
    b.reset();
    object->Fire(Done, false);
    EXPECT_EQ(heard, "a-");
    // Here the registry goes before its listener a, after b went before the registry. The end of a
    // must then leave alone the registry that has gone, and still take a out of the fixture's.
    object.reset();
    a.reset();
    heard.clear();
    EXPECT_EQ(Fire(), "c+");
}

}  // namespace
