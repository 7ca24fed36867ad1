/*
 * Loads the library behind the movies at the first request and leaves the making of readers and
 * writers to the functions found in it.
 */
#include "platform/Movie.h"

#include "platform/Process.h"

namespace platform {

namespace {

template <class Function>
Function* FindInLibrary(const char* name, std::string& problem) {
    // Set up once, even when several threads come first together; later calls for either function
    // use the same Library.
    static const Library& movies = *new Library("movies.dll");  // closed, it would leak what its own libraries keep
    Function* const function = movies.Find<Function>(name);
    if (!function) problem = "the library for movies is missing";
    return function;
}

}  // namespace

std::unique_ptr<MovieReader> MovieReader::Open(const std::string& path, std::string& problem) {
    OpenMovieFunction* const open = FindInLibrary<OpenMovieFunction>("OpenMovie", problem);
    // The library's function returns a bare pointer, which the unique_ptr owns from here on. A
    // missing function gives null, with `problem` already set.
    return std::unique_ptr<MovieReader>(open ? open(path.c_str(), problem) : nullptr);
}

std::unique_ptr<MovieWriter> MovieWriter::Create(const std::string& path, const MovieFormat& format,
                                                 std::string& problem) {
    CreateMovieFunction* const create = FindInLibrary<CreateMovieFunction>("CreateMovie", problem);
    return std::unique_ptr<MovieWriter>(create ? create(path.c_str(), format, problem) : nullptr);
}

}  // namespace platform
