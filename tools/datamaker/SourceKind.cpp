#include "tools/datamaker/SourceKind.h"

#include <map>

#include "platform/Text.h"

namespace {

struct IsLess {
    bool operator()(const std::string& a, const std::string& b) const {
        return platform::CompareNoCase(a.c_str(), b.c_str()) < 0;
    }
};

// Made by the first kind that comes: they all come before the program begins, in no order.
std::map<std::string, SourceKind::Make, IsLess>& Kinds() {
    static std::map<std::string, SourceKind::Make, IsLess> kinds;
    return kinds;
}

}  // namespace

SourceKind::SourceKind(std::initializer_list<const char*> endings, Make make) {
    for (const char* ending : endings)
        Kinds()[ending] = make;
}

SourceKind::Make SourceKind::Find(std::string_view name) {
    const size_t dot = name.rfind('.');
    const auto found = dot == name.npos ? Kinds().end() : Kinds().find(std::string(name.substr(dot)));
    return found == Kinds().end() ? nullptr : found->second;
}
