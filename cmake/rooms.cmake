# Each folder of src/ is a library, a "room". It can include its own headers, those of the rooms that it names after
# SEES, and what those rooms can include.

# room(<name> [HOT] [SOURCES_FROM folder...] [SEES room...] [PACKAGES pkg-config module...])
# HOT is for rooms that read files of hundreds of megabytes: they are compiled for more speed, which takes longer.
function(room name)
    cmake_parse_arguments(ARG "HOT" "" "SOURCES_FROM;SEES;PACKAGES" ${ARGN})
    set(patterns *.cpp *.h)
    foreach(folder ${ARG_SOURCES_FROM})
        list(APPEND patterns ${folder}/*.cpp ${folder}/*.h)
    endforeach()
    file(GLOB sources CONFIGURE_DEPENDS ${patterns})
    if(NOT sources)
        add_library(${name} INTERFACE)
        return()
    endif()
    add_library(${name} STATIC ${sources})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
    target_compile_options(${name} PRIVATE -Wall -Wextra -Werror=switch -Wno-missing-field-initializers -Wno-restrict
                           $<$<AND:$<BOOL:${ARG_HOT}>,$<CONFIG:Release>>:-O3>)
    target_link_libraries(${name} PUBLIC ${ARG_SEES} Threads::Threads)
    foreach(package ${ARG_PACKAGES})
        if(NOT TARGET PkgConfig::${package})
            pkg_check_modules(${package} REQUIRED IMPORTED_TARGET GLOBAL ${package})
        endif()
        target_link_libraries(${name} PRIVATE PkgConfig::${package})  # only this room includes the package's headers
    endforeach()
endfunction()

# room_tests(<room> [SEES room...]): tests/<room>/*_test.cpp become one executable and one CTest entry.
function(room_tests name)
    cmake_parse_arguments(ARG "" "" "SEES" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS ${name}/*_test.cpp)
    if(NOT sources)
        return()
    endif()
    add_executable(test-${name} ${sources})
    target_include_directories(test-${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    # Tests are built more often than they run, so the build is made fast.
    target_compile_options(test-${name} PRIVATE -O0)
    target_link_libraries(test-${name} PRIVATE ${name} ${ARG_SEES} GTest::gmock GTest::gtest_main)
    add_test(NAME ${name} COMMAND test-${name} --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
endfunction()
