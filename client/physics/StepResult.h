#pragma once

// What cells, trees and obstacles answer to one step of a moving body.

enum class StepResult {
    Ok = 1,        // nothing is in the way
    Collided = 2,  // the step is not made
    Adjusted = 3,  // the body was moved: ask again
    Slid = 4,      // it was moved along a surface, and no longer stands on what it stood on: ask again
};
