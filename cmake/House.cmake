# How every folder of the house is built. A folder's own CMake file names only what it leans on.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

# Programs and the libraries that they load by name lie in one folder.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1 -fno-omit-frame-pointer")

# -ffp-contract=off: the same land must grow on every machine, so no multiplication is fused with an addition.
add_compile_options(-Wall -Wextra -Wpedantic -Werror -ffp-contract=off -ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_compile_options(-Wshadow=local)
else()
    # The first is about the standard library's own use of what it will lose. Stack traces look lines up by the second.
    add_compile_options(-Wno-deprecated-declarations -gdwarf-aranges)
endif()
include_directories(${CMAKE_SOURCE_DIR})

# Most of a file's compile time is its headers, so the presets but `quick` (CMAKE_UNITY_BUILD) compile up to sixteen
# files as one. Files of a folder thus see each other's unnamed namespaces, and names there are told apart; tests/house
# looks after those that no compiler would mind. CMake's own batches name files by where this checkout lies, and so
# would never be found in the compiler cache of another one.
set(BATCHES ${CMAKE_UNITY_BUILD})
set(CMAKE_UNITY_BUILD OFF)
if(BATCHES AND CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    # It takes what such a file declares for a header's.
    # So much may a compiled file grow by inlining; by default a batch may no more than a single file.
    add_compile_options(-Wno-subobject-linkage --param=inline-unit-growth=400)
endif()

# house_batches(TARGET): makes batches, all of one size, of the sources that a target has by now, and settles how much is
# done to make them fast.
function(house_batches target)
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    if(SANITIZE AND folder MATCHES "${CALM_FOLDERS}")
        target_compile_options(${target} PRIVATE -O0)
    endif()
    if(NOT BATCHES)
        return()
    endif()
    get_target_property(sources ${target} SOURCES)
    set(together "")
    foreach(source IN LISTS sources)
        get_source_file_property(is_alone "${source}" SKIP_UNITY_BUILD_INCLUSION)
        get_source_file_property(options "${source}" COMPILE_OPTIONS)
        # Main.cpp names its commands as users do.
        if(source MATCHES "\\.cpp$" AND NOT source MATCHES "Main\\.cpp$" AND NOT is_alone AND NOT options)
            list(APPEND together ${source})
        endif()
    endforeach()
    list(LENGTH together left)
    math(EXPR batches "(${left} + 15) / 16")
    while(batches GREATER 0)
        math(EXPR size "(${left} + ${batches} - 1) / ${batches}")
        set(text "")
        foreach(number RANGE 1 ${size})
            list(POP_FRONT together source)
            set_source_files_properties(${source} PROPERTIES HEADER_FILE_ONLY ON)
            get_filename_component(path ${source} ABSOLUTE)
            file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${path})
            string(APPEND text "#include \"${path}\"\n")
        endforeach()
        math(EXPR left "${left} - ${size}")
        math(EXPR batches "${batches} - 1")
        set(file ${CMAKE_CURRENT_BINARY_DIR}/${target}_${batches}.cpp)
        file(CONFIGURE OUTPUT ${file} CONTENT "${text}" @ONLY)
        target_sources(${target} PRIVATE ${file})
    endwhile()
endfunction()

# house_alone(file...): what cannot share a batch, with the reason beside the call. Before the target is made.
function(house_alone)
    set_source_files_properties(${ARGN} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
endfunction()

set(SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize takes them")
if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all)
    add_compile_definitions(_GLIBCXX_ASSERTIONS)
    if(SANITIZE MATCHES address)
        add_compile_definitions(ADDRESS_SANITIZER)
    endif()
    add_link_options(-fsanitize=${SANITIZE})
    # Their descriptions of the code hold millions of addresses. Programs that lie where they were linked need not
    # adjust them at every start, and tests start many.
    add_link_options($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()

# With sanitizers, code compiles in half of the time when nothing is optimized. That pays for folders whose work no test
# waits for.
set(CALM_FOLDERS
    "^(tests|standin|launcher|client/(app|events|gameui|glue|input|outside|ui)|tools/(scriptmaker|show))(/|$)")

# The compiler cache serves every build folder and every checkout alike.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()

# Links in less than half of the time.
find_program(LLD ld.lld)
if(LLD)
    add_link_options(-fuse-ld=lld)
endif()

find_package(Threads REQUIRED)
enable_testing()

# house_library(NAME [SHARED] [USES library...]): the folder's sources as one library. In those of the client, objects
# join some list before the program begins (types of data, options, messages); nothing names them, so programs take
# these libraries whole.
function(house_library name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "SHARED" "" "USES")
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    set(kind STATIC)
    if(ARG_SHARED)
        set(kind SHARED)
    endif()
    add_library(${name} ${kind} ${sources})
    house_batches(${name})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    target_link_libraries(${name} PUBLIC ${ARG_USES})
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    if(folder MATCHES "^client/" AND NOT ARG_SHARED)
        target_link_options(
            ${name} INTERFACE
            "SHELL:-Wl,--push-state,--whole-archive $<TARGET_FILE:${name}> -Wl,--pop-state")
    endif()
endfunction()

# house_program(NAME [SOURCES file...] [USES library...]): without a list, of all sources of the folder.
function(house_program name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "SOURCES;USES")
    if(NOT ARG_SOURCES)
        file(GLOB ARG_SOURCES CONFIGURE_DEPENDS *.cpp)
    endif()
    add_executable(${name} ${ARG_SOURCES})
    house_batches(${name})
    target_link_libraries(${name} PRIVATE ${ARG_USES})
endfunction()

# house_version(TARGET NAME=VALUE...): texts, without semicolons, that a program or shared library tells of itself;
# platform::ReadVersionText reads them out of the file.
function(house_version target)
    set(texts "")
    foreach(text IN LISTS ARGN)
        string(APPEND texts "\n    R\"text(${text})text\" \"\\0\"")
    endforeach()
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${target}_version.cpp)
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
"[[gnu::section(\"version_texts\"), gnu::used, gnu::retain]] static const char Texts[] =${texts};\n")
    target_sources(${target} PRIVATE ${source})
endfunction()

# house_test(NAME [THREADED] [SHARDS count] [USES library...]): the folder's sources as one test program, NAME_tests. A
# threaded one runs under the thread sanitizer too. One of the longest runs so many times side by side, each time with
# its share of the tests, and begins before the others.
function(house_test name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "THREADED" "SHARDS" "USES")
    find_package(GTest REQUIRED)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp)
    if(NOT sources)
        return()
    endif()
    add_executable(${name}_tests ${sources})
    house_batches(${name}_tests)
    target_link_libraries(${name}_tests PRIVATE ${ARG_USES} GTest::gmock GTest::gtest_main)
    set(tests ${name})
    if(ARG_SHARDS)
        list(TRANSFORM tests APPEND _1)
        foreach(number RANGE 2 ${ARG_SHARDS})
            list(APPEND tests ${name}_${number})
        endforeach()
    endif()
    set(index 0)
    foreach(test IN LISTS tests)
        add_test(NAME ${test} COMMAND ${name}_tests --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        # Many run side by side, so each draws on its own thread, and the sanitizer's heap keeps what is freed: pages
        # that come and go cost all processors that a program runs on.
        set(environment LP_NUM_THREADS=0 ASAN_OPTIONS=allocator_release_to_os_interval_ms=-1)
        if(ARG_SHARDS)
            list(APPEND environment GTEST_TOTAL_SHARDS=${ARG_SHARDS} GTEST_SHARD_INDEX=${index})
            set_tests_properties(${test} PROPERTIES COST 2)
        endif()
        set_tests_properties(${test} PROPERTIES TIMEOUT 600 ENVIRONMENT "${environment}")
        math(EXPR index "${index} + 1")
    endforeach()
    if(ARG_THREADED)
        set_tests_properties(${tests} PROPERTIES LABELS threaded)
        set_property(GLOBAL APPEND PROPERTY threaded_tests ${name}_tests)
    endif()
endfunction()

# house_bench(NAME [USES library...]): NAME.cpp as the program that `bench/run NAME` starts.
function(house_bench name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "USES")
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${name}.cpp)
    target_link_libraries(bench_${name} PRIVATE ${ARG_USES})
endfunction()
