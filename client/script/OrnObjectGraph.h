#pragma once

// Objects with everything that can be reached from them, as bytes: how instances of classes are stored, and how scripts
// send objects. OrnObjectTable::PackGraph and LoadGraph are the two directions.
//
// First come the numbers of the packed entries, the root's first, then the entries in this order. Handles in them are
// the old numbers; loading gives each entry a new handle, and renumbers. An object that is itself stored elsewhere is
// packed as its data id (see GraphRoot), and one that was made for a process, unless it is the root, as nothing but its
// flags.

#include <cstdint>
#include <span>
#include <vector>

#include "client/script/OrnObjectTable.h"

// Empty when the graph cannot be packed.
std::vector<uint8_t> GraphBytes(OrnObjectTable& objects, OrnHandle root, GraphRoot as = GraphRoot::AsReferred);

// The same graph numbered as from a new table, so that equal graphs have equal bytes. Empty when the bytes are damaged.
std::vector<uint8_t> ReencodeGraph(OrnInterpreter& machine, std::span<const uint8_t> bytes);

// A second object like the first, with copies of all that it refers to. Null for a dead or null handle, and for a graph
// that cannot be packed.
OrnHandle CopyGraph(OrnObjectTable& objects, OrnHandle root);
