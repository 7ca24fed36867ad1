#pragma once

// The music of the place where one is. It changes where a bar of it ends; a tune that is played to its end gives way
// with a fade, or to the next such tune when it has ended.

#include "client/data/DataID.h"

class SoundSystem;

class PlaceMusic {
public:
    explicit PlaceMusic(SoundSystem& system) : sound(system) {}

    // Once a frame: what belongs to the place; 0 for silence. Who only passes by changes nothing, nor does who goes
    // back and forth over a border.
    void Update(DataID wanted);
    // He has not come here by and by: what is heard elsewhere ends at once.
    void Arrive();
    // What is heard, or soon will be.
    DataID Current() const { return current; }
    void Stop();

private:
    void Change(DataID next);
    void Leave(float fadeTime);
    void EndFormer();

    SoundSystem& sound;
    DataID current = 0, wish = 0;
    DataID before = 0;  // the current one
    double wishedAt = 0, nextTry = 0;
    double arrivedAt = -1;
    uint32_t handle = 0, former = 0;
};
