#pragma once

// The calling thread's stack of function calls, for reports.

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

constexpr size_t MostStackFrames = 512;

// Where each function will go on, from the caller outwards without the first `skip`. Quick: no name is looked up.
std::vector<uint64_t> TakeStack(size_t skip = 0);
// A line for each: address, file, function, and the source's line where the file tells it.
std::string DescribeStack(const std::vector<uint64_t>& stack);

}  // namespace platform
