/*
 * Collects the symbols that an object file, or an archive of them, defines and needs, together
 * with a fingerprint of its contents. ReadObjectCode maps the file and gives each object to an
 * ObjectReader of its own. All these readers add to the same ObjectCode, so names pile up and each
 * fingerprint builds on the one before. After a false result the output may hold what was read up
 * to then.
 */
#include "platform/ObjectCode.h"

#include <ar.h>
#include <cstdlib>
#include <elf.h>
#include <span>

#include "platform/File.h"
#include "platform/Fingerprint.h"

namespace platform {

namespace {

// Of one object. The file may say anything, so each place is held against its size.
class ObjectReader {
public:
    ObjectReader(std::string_view object, ObjectCode& out) : bytes(object), code(out) {}

    bool Read() {
        Elf64_Ehdr header;
        // The section table is copied as Elf64_Shdr records, so a table with entries of another
        // size, such as that of a 32-bit object, is refused.
        if (!bytes.starts_with(ELFMAG) || !Copy(0, header) || header.e_shentsize != sizeof(Elf64_Shdr)) return false;
        // The count has 16 bits, so a wrong one costs at most 65535 records before Copy fails.
        sections.resize(header.e_shnum);
        for (size_t i = 0; i < sections.size(); i++) {
            if (!Copy(header.e_shoff + i * sizeof(Elf64_Shdr), sections[i])) return false;
        }
        Fingerprint print;
        for (const Elf64_Shdr& section : sections) {
            const std::string_view name = TextAt(header.e_shstrndx, section.sh_name);
            // Sections left out here can change without changing the fingerprint.
            if (name.starts_with(".debug") || name.starts_with(".rela.debug")) continue;
            // The size is added by itself because a section such as .bss has no bytes in the file,
            // and ContentsOf gives nothing for it.
            print.Add(name).Add(section.sh_size).Add(ContentsOf(section));
            if (section.sh_type == SHT_SYMTAB) ReadNames(section);
        }
        // Builds on the value left by the objects before, so their order counts.
        code.fingerprint = Fingerprint().Add(code.fingerprint).Add(print.Value()).Value();
        return true;
    }

private:
    template <class Record>
    bool Copy(uint64_t offset, Record& out) const {
        // Subtracting avoids a sum that could wrap around. In 100 bytes, a record of 64 fits at
        // offset 36 but not at 37.
        if (offset > bytes.size() || bytes.size() - offset < sizeof(out)) return false;
        std::memcpy(&out, &bytes[offset], sizeof(out));
        return true;
    }
    std::string_view ContentsOf(const Elf64_Shdr& section) const {
        if (section.sh_type == SHT_NOBITS || section.sh_offset > bytes.size()) return {};
        // substr cuts a size that runs past the end but throws for an offset beyond it, hence the
        // test before.
        return bytes.substr(section.sh_offset, section.sh_size);
    }
    std::string_view TextAt(size_t section, size_t offset) const {
        const std::string_view texts = section < sections.size() ? ContentsOf(sections[section]) : std::string_view();
        // Without a closing zero, the text runs to the end of the section.
        return offset < texts.size() ? texts.substr(offset, texts.find('\0', offset) - offset) : std::string_view();
    }
    void ReadNames(const Elf64_Shdr& table) {
        Elf64_Sym symbol;
        for (uint64_t at = 0; at + sizeof(symbol) <= table.sh_size && Copy(table.sh_offset + at, symbol);
             at += sizeof(symbol)) {
            // This also skips the empty entry at the start of a symbol table, whose binding counts
            // as local.
            if (ELF64_ST_BIND(symbol.st_info) == STB_LOCAL) continue;
            // An undefined section index marks a symbol that another object must supply. The name
            // lies in the text section that the table's sh_link gives.
            const bool isNeeded = symbol.st_shndx == SHN_UNDEF;
            (isNeeded ? code.needed : code.defined).emplace_back(TextAt(table.sh_link, symbol.st_name));
        }
    }

    const std::string_view bytes;
    ObjectCode& code;
    std::vector<Elf64_Shdr> sections;
};

}  // namespace

bool ReadObjectCode(const std::string& path, ObjectCode& out) {
    out = {};
    File file;
    FileMapping mapping;
    if (!file.Open(path, {.sharing = Sharing::All}) || !mapping.Map(file, Access::Read)) return false;
    const std::span<std::byte> view = mapping.View();
    std::string_view bytes(reinterpret_cast<const char*>(view.data()), view.size());
    if (!bytes.starts_with(ARMAG)) return ObjectReader(bytes, out).Read();

    // Each member stands behind a header of texts, at an even place. The table of names, and long names, are no
    // objects.
    bytes.remove_prefix(SARMAG);
    while (bytes.size() >= sizeof(ar_hdr)) {
        const auto* const header = reinterpret_cast<const ar_hdr*>(bytes.data());
        // The field is padded with blanks and has no closing zero, so it is copied into a string
        // before it is read.
        const size_t size = std::strtoull(std::string(header->ar_size, sizeof(header->ar_size)).c_str(), nullptr, 10);
        // "/" and "//" are the tables; "/123" is an object whose long name stands at 123 in the
        // table of long names.
        const bool isObject = header->ar_name[0] != '/' || (header->ar_name[1] >= '0' && header->ar_name[1] <= '9');
        bytes.remove_prefix(sizeof(ar_hdr));
        // One member that is not a readable object fails the whole archive.
        if (size > bytes.size() || (isObject && !ObjectReader(bytes.substr(0, size), out).Read())) return false;
        // A member of 7 bytes takes up 8. The limit lets the last one come without its filler
        // byte.
        bytes.remove_prefix(std::min(bytes.size(), size + size % 2));
    }
    return true;
}

}  // namespace platform
