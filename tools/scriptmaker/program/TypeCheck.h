#pragma once

// Lists all types of native objects, takes each whose class exists through what it can do, and names those that wait.
// False when one fails.
[[nodiscard]] bool CheckTypes();
