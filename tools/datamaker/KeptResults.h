#pragma once

// What sources gave, kept for the next time, so that only what has changed is made again.
//
// A kept result tells all that its source asked of the maker while it was made: texts, ids, other objects; and to each
// question a fingerprint of the answer. It holds as long as the questions, asked again in their order, have the same
// answers, and the code of the source's kind is the same. Whoever is asked looks after its own answer in the same way.
// So nothing is taken for unchanged by its time or its name.
//
// There is a file for each source; a newer result replaces the older.

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "core/PackFields.h"

// Something that a source asked of the maker.
struct Question {
    enum class Kind : uint8_t {
        Text,         // of a source, by its name; the asking source's own when that is empty
        Id,           // of a source or part
        PlannedId,    // of what may still have to be made
        Object,       // by its id
        NameOfId,     // what an object is called
        IdOfName,     // an object of that name, if there is one now
        PathOfName,   // where a source lies
        Unrepeatable  // its answer cannot be held against a later one
    };

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, kind, id, answer, name); }

    Kind kind = Kind::Unrepeatable;
    uint32_t id = 0;
    uint64_t answer = 0;
    PString name = {};
};

struct KeptObject {
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, isShared, fingerprint, name, bytes); }

    uint32_t id = 0;
    uint8_t isShared = 0;      // other sources may have stored the same
    uint64_t fingerprint = 0;  // of the bytes
    PString name;              // empty when the id means something
    std::vector<uint8_t> bytes;
};

struct KeptResult {
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, code, questions, objects); }

    uint64_t code = 0;  // the version of the kind's code, and of all else that holds for the whole file
    std::vector<Question> questions;
    std::vector<KeptObject> objects;
};

class KeptResults {
public:
    // Nothing is kept until there is a folder; it is made when missing.
    void Open(const std::string& path);
    bool IsOpen() const { return !folder.empty(); }

    // False when there is none, or none that makes sense. `source` names it among all sources.
    [[nodiscard]] bool Read(const std::string& source, KeptResult& out);
    // A result that cannot be written is made again the next time.
    void Write(const std::string& source, KeptResult& result);
    // Those of sources that were not asked for are gone.
    void RemoveOthers();

private:
    std::string PathOf(const std::string& source);

    std::string folder;
    std::set<std::string> used;  // names of files
};
