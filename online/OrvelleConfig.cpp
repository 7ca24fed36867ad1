#include "online/OrvelleConfig.h"

#include <algorithm>

#include "online/FilePath.h"
#include "online/TextTools.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/IniFile.h"
#include "platform/Text.h"

namespace online {

namespace {

constexpr size_t LongestValue = 4095;  // as of a caller's buffer

PSWideString FromUtf8(const std::string& text) {
    return PSWideString(std::u16string_view(platform::FromUtf8(text)));
}

// The sections as the file has them: 8-bit text of the process's code page.
struct IniReader {
    IniReader(const PSWideString& path, const PSWideString& section, const PSWideString& subSection,
              const PSWideString& wantedKey)
        : key(platform::Narrow(wantedKey)), source(platform::Narrow(section)) {
        static_cast<void>(file.Load(platform::ToUtf8(path)));
        if (subSection.IsEmpty()) return;
        const std::string overriding = source + "_" + platform::Narrow(subSection);
        if (file.Has(overriding, key)) source = overriding;
    }

    platform::IniFile file;
    const std::string key;
    std::string source;  // the section whose value counts
};

// Variables may name other variables. So that one that names itself comes to an end, what was put in is searched for
// references only a limited number of times.
std::u16string ExpandEnvironment(std::u16string text) {
    constexpr int MostSearched = 100;
    int expanded = 0;
    for (size_t start = 0; (start = text.find(u'%', start)) != text.npos;) {
        const size_t end = text.find(u'%', start + 1);
        if (start + 1 == text.size() || end == start + 1) {
            text.erase(start, 1);
            if (start < text.size()) start++;
            continue;
        }
        const std::string name = platform::ToUtf8(text.substr(start + 1, end == text.npos ? end : end - start - 1));
        std::string value;
        static_cast<void>(platform::ReadEnvironment(name.c_str(), value));
        const std::u16string inserted = platform::FromUtf8(value);
        text.replace(start, end == text.npos ? end : end + 1 - start, inserted);
        if (++expanded > MostSearched) start += inserted.size();
    }
    return text;
}

}  // namespace

void OrvelleConfig::SetSource(const PSWideString& newSection, const PSWideString& newSubSection,
                              const PSWideString& newFileName) {
    section = newSection;
    subSection = newSubSection;
    fileName = newFileName;
}

PSWideString OrvelleConfig::ResolveFile() const {
    if (FileNamePart(fileName) != fileName.GetView()) return fileName;
    std::string variable;
    if (platform::ReadEnvironment("ORVELLEINI", variable) && platform::FileExists(variable)) return FromUtf8(variable);
    const FilePath program(FromUtf8(platform::ProgramPath()));
    for (const FilePath& folder : {FilePath(), program.Parent()}) {
        FilePath file = folder.Joined(fileName);
        if (file.QueryAttributes()) return file.Path();
    }
    return fileName;
}

int32_t OrvelleConfig::GetInt(const PSWideString& fromSection, const PSWideString& key, int32_t missing) const {
    const IniReader reader(ResolveFile(), fromSection, subSection, key);
    return reader.file.GetInt(reader.source, reader.key, missing);
}

PSWideString OrvelleConfig::GetString(const PSWideString& fromSection, const PSWideString& key,
                                      const PSWideString& missing) const {
    const IniReader reader(ResolveFile(), fromSection, subSection, key);
    std::u16string value(missing.GetView());
    if (reader.file.Has(reader.source, reader.key)) {
        value = platform::Widen(reader.file.Get(reader.source, reader.key));
    }
    value.resize(std::min(value.size(), LongestValue));
    return PSWideString(std::u16string_view(ExpandEnvironment(std::move(value))));
}

bool OrvelleConfig::ParseBool(const PSWideString& text, bool missing) {
    static constexpr const char16_t* Words[][2] = {{u"yes", u"no"}, {u"true", u"false"}, {u"y", u"n"},
                                                   {u"t", u"f"},    {u"1", u"0"},        {u"on", u"off"}};
    for (const auto& [yes, no] : Words) {
        if (platform::CompareNoCase(text.CString(), yes) == 0) return true;
        if (platform::CompareNoCase(text.CString(), no) == 0) return false;
    }
    return missing;
}

}  // namespace online
