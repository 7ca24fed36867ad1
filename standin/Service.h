#pragma once

// One of the servers of this program. A new one gets a folder of its own, and a row in Main.cpp.

namespace standin {

class Service {
public:
    virtual ~Service() = default;

    // Again and again, some hundred times a second. `now` is in seconds.
    virtual void Turn(double now) = 0;
};

}  // namespace standin
