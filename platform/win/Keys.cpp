/*
 * Translates between keys, their scan codes and their names. Both code tables are filled once, at
 * compile time, from rows of neighbouring keys and a list of single ones, so that a lookup is a
 * plain array read. Whether a key is down is read from the state of the current thread. The
 * translations answer 0 when there is nothing to name.
 */
#include "platform/win/Keys.h"

#include <iterator>

#include "platform/win/KeyNames.h"
#include "platform/win/WindowThread.h"

namespace platform::key {

namespace {

struct KeyPlace {
    uint8_t scanCode;
    uint8_t key;
};

// Rows of the keyboard: keys that lie side by side count up together.
struct KeyRow {
    uint8_t firstScanCode;
    const char* keys;
};
// A zero ends each row, so no row can hold key 0. The second row begins at 0x10, which puts 'E',
// two further on, at 0x12.
constexpr KeyRow Rows[] = {{0x02, "1234567890"},
                           {0x10, "QWERTYUIOP"},
                           {0x1E, "ASDFGHJKL"},
                           {0x2C, "ZXCVBNM"},
                           {0x3B, "\x70\x71\x72\x73\x74\x75\x76\x77\x78\x79"},               // F1 to F10
                           {0x47, "\x67\x68\x69\x6D\x64\x65\x66\x6B\x61\x62\x63\x60\x6E"}};  // the number pad
constexpr KeyPlace Others[] = {
    {0x01, Escape},      {0x0C, 0xBD},     {0x0D, 0xBB},    {0x0E, Back},       {0x0F, Tab},
    {0x1A, 0xDB},        {0x1B, 0xDD},     {0x1C, Return},  {0x1D, Control},    {0x27, 0xBA},
    {0x28, 0xDE},        {0x29, 0xC0},     {0x2A, Shift},   {0x2B, 0xDC},       {0x33, 0xBC},
    {0x34, 0xBE},        {0x35, 0xBF},     {0x36, Shift},   {0x37, Multiply},   {0x38, Alt},
    {0x39, Space},       {0x3A, CapsLock}, {0x45, NumLock}, {0x46, ScrollLock}, {0x56, 0xE2},
    {0x57, 0x7A},        {0x58, 0x7B},     {0x9C, Return},  {0x9D, Control},    {0xB5, Divide},
    {0xB7, PrintScreen}, {0xB8, Alt},      {0xC5, Pause},   {0xC7, Home},       {0xC8, Up},
    {0xC9, PageUp},      {0xCB, Left},     {0xCD, Right},   {0xCF, End},        {0xD0, Down},
    {0xD1, PageDown},    {0xD2, Insert},   {0xD3, Delete},  {0xDB, LeftSystem}, {0xDC, RightSystem},
    {0xDD, Apps}};

struct Tables {
    uint8_t scanCodes[256] = {};
    uint8_t keys[256] = {};

    // Each place keeps its key, but a key keeps the first place it was given. Return stands at
    // 0x1C and 0x9C: both read as Return, while ScanCode(Return) is 0x1C. The order within Others
    // therefore matters.
    constexpr void Add(uint8_t scanCode, uint8_t key) {
        keys[scanCode] = key;
        if (scanCodes[key] == 0) scanCodes[key] = scanCode;
    }
    constexpr Tables() {
        for (const KeyRow& row : Rows) {
            for (uint8_t i = 0; row.keys[i] != 0; ++i) {
                Add(static_cast<uint8_t>(row.firstScanCode + i), static_cast<uint8_t>(row.keys[i]));
            }
        }
        for (const KeyPlace& place : Others)
            Add(place.scanCode, place.key);
        // Set without Add, which would also overwrite keys[0xB8]: AltGr leads to 0xB8, but 0xB8
        // leads back to Alt.
        scanCodes[AltGr] = 0xB8;  // the place itself is that of the right Alt key
    }
};
constexpr Tables Codes;

struct KeyName {
    std::string_view name;
    uint32_t key;
};
constexpr KeyName Names[] = {
    {"Back", Back},    {"Tab", Tab},         {"Enter", Return},  {"Return", Return}, {"Shift", Shift},
    {"Ctrl", Control}, {"Control", Control}, {"Alt", Alt},       {"AltGr", AltGr},   {"Pause", Pause},
    {"Esc", Escape},   {"Escape", Escape},   {"Space", Space},   {"PageUp", PageUp}, {"PageDown", PageDown},
    {"End", End},      {"Home", Home},       {"Left", Left},     {"Up", Up},         {"Right", Right},
    {"Down", Down},    {"Insert", Insert},   {"Delete", Delete}, {"Apps", Apps},     {"PrintScreen", PrintScreen}};

}  // namespace

uint8_t ScanCode(uint32_t key) {
    return key < 256 ? Codes.scanCodes[key] : 0;
}

uint32_t FromScanCode(uint8_t scanCode) {
    return Codes.keys[scanCode];
}

uint32_t FromName(std::string_view name) {
    for (const KeyName& entry : Names) {
        if (entry.name == name) return entry.key;
    }
    // A single letter or digit is its own key, with 'a' becoming 'A', 0x41. A lone "F" is thus
    // answered as a letter before the function keys are tried.
    if (name.size() == 1 && name[0] >= 'a' && name[0] <= 'z') return static_cast<uint32_t>(name[0] - 'a' + 'A');
    if (name.size() == 1 && ((name[0] >= 'A' && name[0] <= 'Z') || (name[0] >= '0' && name[0] <= '9'))) {
        return static_cast<uint8_t>(name[0]);
    }
    if (name.size() < 2 || name.size() > 3 || name[0] != 'F') return 0;
    uint32_t number = 0;
    for (const char digit : name.substr(1))
        number = number * 10 + static_cast<uint32_t>(digit - '0');
    // "F5" gives 0x70 + 5 - 1 = 0x74; "F0" and "F25" give 0.
    return number >= 1 && number <= 24 ? F1 + number - 1 : 0;
}

bool IsDown(uint32_t key) {
    // Keys from 256 up count as not down and are not looked up.
    return key < 256 && WindowThread::Current().keys[key];
}

}  // namespace platform::key
