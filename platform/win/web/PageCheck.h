#pragma once

// Whether a page may be given to the parser and the layout, which follow its nesting by calling themselves.

#include <string_view>

namespace platform {

// False when its elements lie deeper in each other than any page needs, or when unclosed ones would be repeated
// without measure.
[[nodiscard]] bool IsSoundPage(std::string_view html);

}  // namespace platform
