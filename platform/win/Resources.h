#pragma once

// What a program carries with it: texts, dialogs, pictures and other bytes, by kind and by number or name.
//
// The bytes belong to the program's own memory and are not copied. Everything is added at start-up, before others read.

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/win/Drawing.h"

namespace platform {

struct DialogTemplate;

// A number, or a name that is compared without regard to case.
class ResourceName {
public:
    ResourceName() = default;
    ResourceName(int32_t number) : number(static_cast<uint16_t>(number)) {}
    ResourceName(std::string_view name);

    bool IsNumber() const { return name.empty(); }
    uint16_t Number() const { return number; }
    const std::string& Name() const { return name; }
    auto operator<=>(const ResourceName&) const = default;

private:
    uint16_t number = 0;
    std::string name;  // in lower case
};

class Resources {
public:
    Resources();
    ~Resources();
    Resources(const Resources&) = delete;
    Resources& operator=(const Resources&) = delete;

    void AddText(uint16_t id, std::u16string text);
    void AddDialog(const ResourceName& name, DialogTemplate dialog);
    // Kinds are what the program agrees on: "BITMAP" and "ICON" are those that LoadBitmap and LoadIcon look for.
    void AddBytes(std::string_view kind, const ResourceName& name, std::span<const std::byte> bytes);

    // Null or empty when there is none.
    const std::u16string* Text(uint16_t id) const;
    const DialogTemplate* Dialog(const ResourceName& name) const;
    std::span<const std::byte> Bytes(std::string_view kind, const ResourceName& name) const;

    // From the bytes of a bitmap file. None when there is none, or its bytes are no such file. The caller owns the
    // bitmap; icons stay as long as the program.
    DrawHandle LoadBitmap(const ResourceName& name) const;
    DrawHandle LoadIcon(const ResourceName& name) const;

private:
    struct Tables;
    std::unique_ptr<Tables> tables;
};

// The running program's own.
Resources& ProgramResources();

}  // namespace platform
