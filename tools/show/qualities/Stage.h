#pragma once

// What the verbs about objects work with: the data files in a folder, with the texts of one language, and the names of
// the sources that they were made from.

#include <map>
#include <string>

#include "client/data/ClientDatabase.h"
#include "core/ids/Languages.h"

class Stage {
public:
    Stage(const char* dataFolder, const char* sourceFolder, uint32_t textLanguage = language::English);
    ~Stage();

    bool IsReady() const { return isReady; }
    // 0, after telling it, when there is no such source.
    DataID IdOf(std::string_view name) const;

private:
    void ReadNames(const std::string& file);

    ClientDatabase database;
    std::map<std::string, DataID, std::less<>> ids;
    bool isReady = false;
};
