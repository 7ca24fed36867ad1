#pragma once

// What one sees on a journey: a tunnel that winds through the dark while the land at its end is loaded. It closes over
// the world that one leaves, and opens into the one that is there then.
//
// A picture may take long meanwhile, for much is loaded. So the tunnel has a time of its own, of which no picture takes
// more than a little, and whatever the machine, one sees him enter and come out.

#include <array>

#include "client/render/frame/RenderFrame.h"
#include "client/render/materials/MaterialInstance.h"

class TravelTunnel {
public:
    TravelTunnel() = default;
    TravelTunnel(const TravelTunnel&) = delete;
    TravelTunnel& operator=(const TravelTunnel&) = delete;
    ~TravelTunnel();

    // In their order; time leads from one to the next, but out of the tunnel only Leave does.
    enum class State { Outside, Entering, Inside, Nearing, Opening, Through };

    // Does nothing on the way already, but who is coming out of it is in it again. What begins unseen is not heard,
    // either. Who leaves while he enters is led through at once.
    void Enter(bool isSeen);
    void Leave();
    bool IsUnderWay() const { return state != State::Outside; }
    // The world at its end need not be drawn. Near the end it is, unseen, so that all of it is ready when the tunnel
    // opens.
    bool HidesArrival() const { return state == State::Entering || state == State::Inside; }
    // The world that he leaves is still there, and seen.
    bool ShowsDeparture() const { return state == State::Entering && !isLeaving; }

    void Update();
    // Over the world, as far as that shines through.
    void Draw(RenderFrame& frame);

private:
    static constexpr uint32_t Rings = 150, Sides = 16, RingVertices = Sides + 1;

    static float DurationOf(State state);
    // Each has a sound of its own, with which it begins. That of the way itself ends with it.
    void ChangeTo(State next);
    Vector CentreAt(double along) const;
    [[nodiscard]] bool Build();
    void Wind();

    State state = State::Outside;
    bool isLeaving = false;
    bool isHeard = false;
    uint32_t rumble = 0;  // a handle
    double inState = 0;   // seconds
    double way = 0;       // metres
    double updateTime = 0;
    VertexBuffer vertices;
    IndexBuffer indices;
    RefHandle<MaterialInstance> material;
};
