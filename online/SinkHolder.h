#pragma once

// Owns an interface that may be missing, and passes calls on to it: holder.Call(&Client::Get, url). A missing one
// answers failure or false.

#include <memory>
#include <type_traits>
#include <utility>

#include "online/Result.h"

namespace online {

template <class Interface>
class SinkHolder {
public:
    explicit SinkHolder(std::unique_ptr<Interface> sink = nullptr) : sink(std::move(sink)) {}

    Interface* Get() const { return sink.get(); }

    template <class Answer, class... Parameters, class... Arguments>
    Answer Call(Answer (Interface::*method)(Parameters...), Arguments&&... arguments) const {
        if (sink) return (sink.get()->*method)(std::forward<Arguments>(arguments)...);
        if constexpr (std::is_same_v<Answer, Result>) {
            return Failure;
        } else {
            return Answer();
        }
    }

private:
    std::unique_ptr<Interface> sink;
};

}  // namespace online
