#pragma once

// Keys as messages name them. Letters and digits are named by their capital letter and digit.

#include <cstdint>
#include <string>

namespace platform::key {

constexpr uint32_t Back = 0x08;
constexpr uint32_t Tab = 0x09;
constexpr uint32_t Return = 0x0D;
constexpr uint32_t Shift = 0x10;
constexpr uint32_t Control = 0x11;
constexpr uint32_t Alt = 0x12;
constexpr uint32_t Pause = 0x13;
constexpr uint32_t CapsLock = 0x14;
constexpr uint32_t Escape = 0x1B;
constexpr uint32_t Space = 0x20;
constexpr uint32_t PageUp = 0x21;
constexpr uint32_t PageDown = 0x22;
constexpr uint32_t End = 0x23;
constexpr uint32_t Home = 0x24;
constexpr uint32_t Left = 0x25;
constexpr uint32_t Up = 0x26;
constexpr uint32_t Right = 0x27;
constexpr uint32_t Down = 0x28;
constexpr uint32_t PrintScreen = 0x2C;
constexpr uint32_t Insert = 0x2D;
constexpr uint32_t Delete = 0x2E;
constexpr uint32_t LeftSystem = 0x5B;
constexpr uint32_t RightSystem = 0x5C;
constexpr uint32_t Apps = 0x5D;
constexpr uint32_t Numpad0 = 0x60;
constexpr uint32_t Multiply = 0x6A;
constexpr uint32_t Add = 0x6B;
constexpr uint32_t Subtract = 0x6D;
constexpr uint32_t Decimal = 0x6E;
constexpr uint32_t Divide = 0x6F;
constexpr uint32_t F1 = 0x70;
constexpr uint32_t F2 = 0x71;
constexpr uint32_t F4 = 0x73;
constexpr uint32_t F10 = 0x79;
constexpr uint32_t F24 = 0x87;
constexpr uint32_t NumLock = 0x90;
constexpr uint32_t ScrollLock = 0x91;
constexpr uint32_t AltGr = 0xA5;    // the right Alt key where the keyboard's layout writes with it
constexpr uint32_t Process = 0xE5;  // the input method has taken the key

// Whether the key was down when the message came that the thread handles now.
bool IsDown(uint32_t key);
// Whether it is down at this moment.
bool IsDownNow(uint32_t key);

// The scan code of a key on the usual keyboard, with bit 7 for the extended ones (arrows, Insert, ...), and back. 0 for
// a key that has none.
uint8_t ScanCode(uint32_t key);
uint32_t FromScanCode(uint8_t scanCode);
// What the user reads on the key at that place; empty when there is none.
std::string NameAt(uint8_t scanCode);

}  // namespace platform::key
