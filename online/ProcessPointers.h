#pragma once

// Pointers that the libraries of one process share, by name.

#include "online/Counted.h"

namespace online {

// Null takes the name away. False when that failed, as it does for names of more than 1000 characters.
bool SetProcessEnvPointer(const char* name, void* value);
void* GetProcessEnvPointer(const char* name);  // null when there is none

// The process's one object of that name: `make` makes it for whoever asks first, and its destructor takes the name
// away. Null when there is no memory. To be called on one thread.
template <class T, class Make>
Ref<T> ShareInProcess(const char* name, Make make) {
    if (void* shared = GetProcessEnvPointer(name)) return Ref<T>::Share(static_cast<T*>(shared));
    Ref<T> made(make());
    return made && SetProcessEnvPointer(name, made.Get()) ? made : Ref<T>();
}

}  // namespace online
