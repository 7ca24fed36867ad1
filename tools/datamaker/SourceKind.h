#pragma once

// The kinds of sources from which data files are made. README.md beside this file shows how to add one.

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <source_location>
#include <string>
#include <string_view>

class DataMaker;

struct Source {
    std::string path;
    std::string name;
    uint32_t id;  // 0 where the ending tells no type of data objects, until the source's own object is stored
};

// One such object for each kind, in the file that makes it; it joins the maker before the program begins.
class SourceKind {
public:
    // Stores the objects that the source stands for. False when that cannot be.
    using Make = std::function<bool(DataMaker& maker, const Source& source)>;

    // Results are kept from one run of the maker to the next where that saves time, and where a kind learns all that it
    // needs, but the source itself, from the DataMaker: it reads no files and no settings in other ways.
    // What builds on much that others give comes after them, and finds it kept.
    enum class Results : uint8_t { MadeAnew, Kept, KeptAfterOthers };

    // `endings` begin with their dot and are met without regard to case.
    SourceKind(std::initializer_list<std::string_view> endings, Make makeSource, Results results = Results::MadeAnew,
               std::source_location place = std::source_location::current());
    SourceKind(const SourceKind&) = delete;
    SourceKind& operator=(const SourceKind&) = delete;

    // Null when no kind has the name's ending.
    static const SourceKind* Find(std::string_view name);

    const Make make;
    const bool areResultsKept;
    const bool comesAfterOthers;
    const std::string codeFolder;  // the last folder of the kind's own file
};
