#pragma once

// The land that the first screen looks out over, and the sky above it. It comes a few frames after it was asked for;
// where the data files have none, there is nothing.

#include "client/app/StartThings.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LightingEnvironment.h"

class StartLand {
public:
    StartLand();
    ~StartLand();

    // Once a frame: reads on, and later follows the hour.
    void Update();
    // False where there is none, and before it has come.
    bool IsSeen() const { return isThere; }
    // It may come still.
    bool IsComing() const { return !isThere && !wanted.empty(); }
    // Behind everything else.
    void Draw(RenderFrame& picture);

private:
    class Sky {
    public:
        Sky();
        void SetColors(const RGBAColor& horizon, const RGBAColor& top);
        void Draw(RenderFrame& picture);

    private:
        VertexBuffer vertices;
        IndexBuffer indices;
        Material material;
    };

    void ReadOn();
    bool Stand();
    void FollowHour();

    std::vector<DataID> wanted;
    std::vector<RefHandle<LandBlock>> blocks;
    size_t prepared = 0;
    bool isThere = false;

    CameraView eye;
    float hour = -1;  // for which it is lit
    LightingEnvironment environment;
    LandBlockRenderer land;
    StartThings things;
    Sky sky;
};
