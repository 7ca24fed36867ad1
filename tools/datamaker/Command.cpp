/*
 * Finds an object by the name or the hexadecimal id that a person gives, once the names beside the
 * data file are read.
 */
#include "tools/datamaker/Command.h"

#include <cstdlib>

#include "core/Paths.h"

ObjectNames::ObjectNames(const std::string& dataFile) {
    (void)names.Read(PString::Concat(PathGetDirectory(dataFile.c_str()), DIDNameService::FileName));
}

DataID ObjectNames::Find(const std::string& object) const {
    if (const DataID named = FindDataIDByName(object.c_str())) return named;
    char* end = nullptr;
    const unsigned long id = std::strtoul(object.c_str(), &end, 16);
    // The digits must run to the end: "2300zz" stops at the first z and gives 0.
    return *end == 0 && id <= UINT32_MAX ? static_cast<DataID>(id) : 0;
}
