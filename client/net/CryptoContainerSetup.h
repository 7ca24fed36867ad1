#pragma once

// Makes and deletes the user's key container of the game connection. With `verbose` it tells on the standard output
// what it does.

#include <string>

enum class ContainerMode : uint8_t { Create, CreateToo, Delete };

// 0 on success, as a program's exit code.
int CryptoContainerSetup(const std::string& name, bool verbose, ContainerMode mode);
