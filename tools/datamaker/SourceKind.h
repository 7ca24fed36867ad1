#pragma once

// The kinds of sources from which data files are made, and how a kind joins the maker.
//
// Every folder in sample/data becomes a data file, sample/data/vantor the file vantor.dat. A source may lie in it at
// any depth. Its name begins with the id under which it is stored, in eight hexadecimal digits, and ends in its kind:
//
//     sample/data/vantor/emp/23000001-actions.emp
//
// Other sources name it as "actions.emp", and the maker tells them the id (DataMaker::IdOf).
//
// A new kind is one new file, kinds/LIBRARY/Name.cpp, where LIBRARY is the library whose class packs the record; the
// kind is part of the maker wherever that library is built. Most kinds are text documents:
//
//     #include "tools/datamaker/DataMaker.h"
//
//     static bool MakeEnumMapper(DataMaker& maker, const Source& source) {
//         const PFileNode* const document = maker.Document();
//         if (!document) return false;
//         EnumMapper mapper(source.id);
//         ...
//         return maker.Store(source.id, mapper);
//     }
//     static const SourceKind enumMapper({".emp"}, MakeEnumMapper);

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

class DataMaker;

struct Source {
    std::string path;
    std::string name;  // without the id
    uint32_t id;
};

class SourceKind {
public:
    // Stores what the source stands for, under its own id and any others. Answers false when something is wrong, which
    // DataMaker::Fail or the document's nodes were told.
    using Make = bool (*)(DataMaker& maker, const Source& source);

    // `endings` begin with their dot and are met without regard to case. One such object for each kind, in the file
    // that makes it.
    SourceKind(std::initializer_list<const char*> endings, Make make);

    // Null when no kind has the name's ending.
    static Make Find(std::string_view name);
};
