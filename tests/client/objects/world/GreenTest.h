#pragma once

// Objects on the village's green, in the sample land.

#include <gmock/gmock.h>

#include "tests/platform/Sandbox.h"
#include "tools/show/worldobjects/Course.h"

class GreenTest : public Sandbox {
protected:
    // guard.set, guard.vd, cottage_weaver.set, spear.set, person.midesc
    static constexpr DataID Guard = 0x04D71DA2, GuardInMail = 0x1F000002, Cottage = 0x0499CEB5, Spear = 0x04BF398B;
    static constexpr DataID People = 0x32000001;
    // Seconds that a step takes.
    static constexpr float Others = 0.1f, Players = 1.0f / 60;

    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(course.Open());
        green = PlaceNamed("green");
        course.Load(green);
    }
    // So far above the ground.
    WorldObject& PutDown(const Vector& place, float height) {
        WorldObject* const made = course.Add(Guard, People);
        EXPECT_TRUE(made && made->EnterWorldAt(course.Above(place, height), true));
        return *made;
    }
    // On it, until he stands.
    WorldObject& PutDown(const Vector& place) {
        WorldObject& made = PutDown(place, 0);
        Run(0.3f);
        return made;
    }
    void Run(float seconds, float step = Others) {
        for (float time = 0; time < seconds - step / 2; time += step)
            course.Step(step);
    }
    // By somebody who is turned north.
    static void Send(WorldObject& object, const Vector& input) {
        object.GetMovementController()->SetMotionInput(input);
        object.SetUpdateMotion(true);
    }

    Course course;
    Vector green;
};
