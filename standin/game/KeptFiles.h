#pragma once

// Texts that change together, each in a file of its own. Whoever kills the program at any moment, or pulls the plug,
// finds all of them as they were at one time: what has gone from one to another is in one of them, and in no more.
//
// Whatever is newer than its file lies in a common one, which is replaced as a whole. Its own file it gets later, one
// at a time, so that nobody waits long for the disk. A file that cannot be written stays as it is, and keeps no other
// back.

#include <map>
#include <set>
#include <string>

namespace standin {

class KeptFiles {
public:
    // Without a folder nothing is kept.
    explicit KeptFiles(std::string folder);
    KeptFiles(const KeptFiles&) = delete;
    KeptFiles& operator=(const KeptFiles&) = delete;
    ~KeptFiles() { Write(true); }

    // All that are kept.
    std::set<std::string> List() const;
    // What is to be read in place of that file; null when there is nothing newer.
    const std::string* FindNewer(const std::string& name) const;

    // It is written at the next turn, with whatever else is set until then.
    void Set(const std::string& name, std::string text);
    void Turn() { Write(false); }

private:
    struct Kept {
        std::string text;
        bool isFresh = false;  // since the last turn: what changes all the time can wait for its own file
        bool isInFile = false;
    };

    void Write(bool toAllFiles);
    bool WriteNews();
    void Settle(bool all);
    // Says it once, when it cannot be written.
    bool WriteFile(const std::string& name, const std::string& text);

    const std::string folder;
    std::map<std::string, Kept> texts;  // by the names of their files
    std::set<std::string> failed;
    bool isNews = false;
};

}  // namespace standin
