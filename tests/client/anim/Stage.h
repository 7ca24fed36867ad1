#pragma once

// A figure of three bones, two of them on the first, and a database for what it plays.

#include <gtest/gtest.h>

#include "client/anim/AnimData.h"
#include "client/anim/KeyframeAnimator.h"
#include "client/anim/MotionParamTable.h"
#include "tests/support/MemoryDatabase.h"

struct TestObject final : AnimatedObject {
    float GetMotionParameter(uint32_t id) const override { return parameters.GetValue(id); }
    bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) override {
        lastTimes[id] = seconds;
        return parameters.SetValue(callbackId, id, value, seconds);
    }
    SliderState* GetSliderState(uint32_t id) override { return &parameters.GetSliderState(id); }
    Vector GetObjectScale() const override { return scale; }
    Vector GetReportedVelocity() const override { return velocity; }
    Vector GetOmega() const override { return {0, 0, turn}; }
    Position GetPosition() const override { return Position(0x10100001, Frame({12, 12, 0}, {})); }
    bool HasContact() const override { return true; }
    Plane GetContactPlane() const override { return {ground, 0}; }

    MotionParamTable parameters;
    std::map<uint32_t, float> lastTimes;  // in which each parameter was told to follow
    Vector velocity, scale{1, 1, 1}, ground{0, 0, 1};
    float turn = 0;
};

class AnimationStage : public testing::Test {
protected:
    static constexpr DataID FirstAnimation = 0x05000001;

    AnimationStage() {
        EXPECT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(255, 255));
        // Head, and waist.
        setup.hierarchy = {{-1, 1}, {0, 0x40000003}, {0, 0x40000006}};
    }

    // Every bone stands at `x`, turned about z by `degrees`, and counts by the weight.
    static std::unique_ptr<KeyframeAnimator> Standing(float x, float weight = 1, float duration = 1,
                                                      float degrees = 0) {
        auto made = std::make_unique<KeyframeAnimator>();
        made->duration = duration;
        AnimAssetKey key;
        key.transform.origin.x = x;
        key.transform.rotation.SetAxisAngle({0, 0, 1}, degrees * RadiansPerDegree);
        key.weight = weight;
        BoneKeys keys;
        keys.Add(key);
        made->SetBones({keys, keys, keys});
        return made;
    }
    DataID Put(std::unique_ptr<DBAnimator> animator) { return PutAs(nextId++, std::move(animator)); }
    DataID PutAs(DataID id, std::unique_ptr<DBAnimator> animator) {
        AnimData data;
        data.animator = std::move(animator);
        database.Put(id, data);
        return id;
    }

    PoseSum NewPose() {
        PoseSum pose{transforms, weights, setup};
        pose.Clear();
        return pose;
    }
    // Where the first bone stands, once its sum is divided by its weight.
    float PlaceIn(const PoseSum& pose) const { return pose.transforms[0].origin.x / pose.weights[0]; }

    MemoryDatabase database;
    SetupData setup;
    TestObject object;
    MotionContext context{object, 1, 0x40000001};
    AnimTransform transforms[3];
    float weights[3];
    DataID nextId = FirstAnimation;
};
