#pragma once

// What an object in the world is told to be (objectFlags), what it is at the moment (stateBits), and how it is seen
// (stateFlags).
//
// Flags without a meaning of their own are kept for those who set and ask them.

#include <cstdint>

namespace object_flag {
constexpr uint32_t Static = 0x1;  // never moves by itself, and tells nobody whom it touches
constexpr uint32_t Exact = 0x2;   // met as it is, not as a little wider
constexpr uint32_t ReportsContacts = 0x4;
constexpr uint32_t Quiet = 0x8;  // who touches it does not hear of it
constexpr uint32_t Hidden = 0x10;
constexpr uint32_t Flag20 = 0x20;
constexpr uint32_t Flag40 = 0x40;
constexpr uint32_t FaceMovement = 0x80;  // turns to where it goes
constexpr uint32_t Flag100 = 0x100;
constexpr uint32_t Gravity = 0x200;
constexpr uint32_t Flag400 = 0x400;
constexpr uint32_t NoDetection = 0x800;  // nobody notices it
constexpr uint32_t HasPolygons = 0x1000;
constexpr uint32_t StopOnContact = 0x2000;  // else it bounces
constexpr uint32_t Flag4000 = 0x4000;
constexpr uint32_t StaysOnGround = 0x8000;  // does not step over an edge
constexpr uint32_t Frozen = 0x20000;
constexpr uint32_t AnimationPaused = 0x40000;
constexpr uint32_t DrawnA = 0x80000, DrawnB = 0x100000;  // one of them is needed to be drawn
constexpr uint32_t Simulated = 0x200000;
constexpr uint32_t CountsAsInWorld = 0x10000000;
constexpr uint32_t NonUniformScale = 0x20000000;  // nobody runs into it
constexpr uint32_t IgnoreContactPlane = 0x80000000;

constexpr uint32_t Initial = 0x208604;
}  // namespace object_flag

namespace seen_flag {
constexpr uint32_t NotMirrored = 0x1;  // in water
constexpr uint32_t FromAfar = 0x2;     // however far away it is
constexpr uint32_t NotShaded = 0x4;    // by what stands between it and the sun
constexpr uint32_t InPlaceLight = 0x8;

constexpr uint32_t Initial = InPlaceLight;
}  // namespace seen_flag

// Of the server's words on an object, those that are newer count.
namespace update_stamp {
constexpr uint32_t Position = 0;  // or who carries it
constexpr uint32_t Placing = 1;   // it was put somewhere
constexpr uint32_t Journey = 2;
constexpr uint32_t PlayerMotion = 3;
}  // namespace update_stamp

namespace state_bit {
constexpr uint32_t Contact = 0x1;
constexpr uint32_t OnWalkable = 0x2;
constexpr uint32_t SlideNormalValid = 0x4;
constexpr uint32_t ContactState1 = 0x10, ContactState2 = 0x20, ContactState3 = 0x40;
constexpr uint32_t ContactStates = ContactState1 | ContactState2 | ContactState3;
constexpr uint32_t WantsMotionUpdate = 0x80;
constexpr uint32_t WantsAnimationUpdate = 0x100;
constexpr uint32_t WantsContactUpdate = 0x200;
constexpr uint32_t WantsAnyUpdate = WantsMotionUpdate | WantsAnimationUpdate | WantsContactUpdate;
constexpr uint32_t FarFromPlayer = 0x2000;  // it asks for no updates meanwhile

constexpr uint32_t Initial = 0x380;
}  // namespace state_bit
