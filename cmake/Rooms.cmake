# What every room of the house is built with: warnings, ccache, a fast linker, one precompiled header.

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# No contraction to fused multiply-add: every machine must cut lines at the same place.
add_compile_options(-ffp-contract=off)
# Some libraries bring -pthread along. GCC reads the precompiled header only where all files have it, or none.
add_compile_options(-pthread)
add_compile_definitions(QT_NO_CAST_FROM_BYTEARRAY QT_NO_KEYWORDS)

add_library(gransyn_rules INTERFACE)
target_include_directories(gransyn_rules INTERFACE ${CMAKE_SOURCE_DIR})
target_compile_options(gransyn_rules INTERFACE -Wall -Wextra -Werror -Wno-error=deprecated-declarations)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # GCC 12 sees these where they are not, once it has inlined.
  target_compile_options(gransyn_rules INTERFACE -Winvalid-pch -Werror=invalid-pch
    -Wno-error=maybe-uninitialized -Wno-error=stringop-overflow -Wno-error=stringop-overread
    -Wno-error=array-bounds -Wno-error=restrict -Wno-error=null-dereference -Wno-error=free-nonheap-object)
  if(CMAKE_UNITY_BUILD) # a file's own types look like a header's there
    target_compile_options(gransyn_rules INTERFACE -Wno-subobject-linkage)
  endif()
else()
  # Where & stands between truths both sides are to be asked.
  target_compile_options(gransyn_rules INTERFACE -Wno-bitwise-instead-of-logical)
endif()

# cmake/House.h comes first in every file. GCC reads it precompiled, which takes a third off a build. Two such files are
# never alike, so ccache knows them by the sum of what they are made from; that is how work trees share their objects.
set(house_header ${CMAKE_BINARY_DIR}/house/House.h)
configure_file(${CMAKE_SOURCE_DIR}/cmake/House.h ${house_header} COPYONLY)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_BUILD_TYPE STREQUAL "Release")
  set(house_flags -DQT_CORE_LIB -DQT_NO_DEBUG -DQT_NO_CAST_FROM_BYTEARRAY -DQT_NO_KEYWORDS -std=c++20 -fPIC -ffp-contract=off -pthread)
  separate_arguments(release_flags UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_RELEASE}")
  file(SHA256 ${CMAKE_SOURCE_DIR}/cmake/House.h house_sum)
  file(WRITE ${house_header}.gch.sum "${house_sum} ${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION} ${release_flags}")
  add_custom_command(OUTPUT ${house_header}.gch
    COMMAND ${CMAKE_CXX_COMPILER} ${house_flags} ${release_flags}
            "-I$<JOIN:$<TARGET_PROPERTY:Qt6::Core,INTERFACE_INCLUDE_DIRECTORIES>,;-I>"
            -x c++-header ${house_header} -o ${house_header}.gch
    DEPENDS ${CMAKE_SOURCE_DIR}/cmake/House.h COMMAND_EXPAND_LISTS VERBATIM COMMENT "Precompiling House.h")
  add_custom_target(house_header DEPENDS ${house_header}.gch)
  add_dependencies(gransyn_rules house_header)
endif()
# Plain C++ does without it.
set(uses_qt "$<IN_LIST:QT_CORE_LIB,$<TARGET_PROPERTY:COMPILE_DEFINITIONS>>")
target_compile_options(gransyn_rules INTERFACE
  "$<$<AND:$<COMPILE_LANGUAGE:CXX>,${uses_qt}>:SHELL:-include ${house_header}>")

# Sources lie flat in the room's folder; FOLDERS names subfolders that belong to the same library.
function(gransyn_sources out)
  set(patterns "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp" "${CMAKE_CURRENT_SOURCE_DIR}/*.h" "${CMAKE_CURRENT_SOURCE_DIR}/*.ui")
  foreach(folder ${ARGN})
    list(APPEND patterns "${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.cpp" "${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.h"
                         "${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.ui")
  endforeach()
  file(GLOB found CONFIGURE_DEPENDS ${patterns})
  list(FILTER found EXCLUDE REGEX "(^|/)main(_[a-z]+)?\\.cpp$")
  set(${out} ${found} PARENT_SCOPE)
endfunction()

# Moc runs only where it has work. A room's first Q_OBJECT in a file that was there already needs cmake again.
function(gransyn_moc target)
  foreach(file ${ARGN})
    if(NOT EXISTS ${file}) # a form's header, made by the build
      continue()
    endif()
    file(STRINGS ${file} found REGEX "Q_OBJECT|Q_GADGET|Q_NAMESPACE" LIMIT_COUNT 1)
    if(found)
      set_target_properties(${target} PROPERTIES AUTOMOC ON)
      return()
    endif()
  endforeach()
endfunction()

# Forms become headers by commands of their own: with AUTOUIC a changed form reaches its sources one build late.
function(gransyn_forms sources)
  set(forms ${${sources}})
  list(FILTER forms INCLUDE REGEX "\\.ui$")
  if(forms)
    qt6_wrap_ui(headers ${forms})
    set(${sources} ${${sources}} ${headers} PARENT_SCOPE)
  endif()
endfunction()

# gransyn_room(NAME [FOLDERS a b] [APART a.cpp "b/*.cpp"] LIBS x y): a room's static library from the files in its folder.
# ./run and ./test compile twelve of them as one (CMakePresets.json); files with helpers of the same name as others stay
# APART.
function(gransyn_room name)
  cmake_parse_arguments(R "" "" "FOLDERS;APART;LIBS" ${ARGN})
  gransyn_sources(files ${R_FOLDERS})
  if(R_APART)
    list(TRANSFORM R_APART PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    file(GLOB apart CONFIGURE_DEPENDS ${R_APART})
    set_source_files_properties(${apart} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
  endif()
  gransyn_forms(files)
  add_library(${name} STATIC ${files})
  gransyn_moc(${name} ${files})
  target_include_directories(${name} PRIVATE ${CMAKE_CURRENT_BINARY_DIR})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_link_libraries(${name} PUBLIC gransyn_rules ${R_LIBS})
endfunction()

# gransyn_program(NAME MAIN file.cpp LIBS x y): a program in the runnable folder.
function(gransyn_program name)
  cmake_parse_arguments(R "" "MAIN" "LIBS" ${ARGN})
  add_executable(${name} ${R_MAIN})
  target_link_libraries(${name} PRIVATE gransyn_rules ${R_LIBS})
  set_property(GLOBAL APPEND PROPERTY GRANSYN_PROGRAMS ${name})
endfunction()

# gransyn_program_of_rooms(NAME ADDS Commands ROOMS a b LIBS x y): a program from main.cpp and the rooms that are there. A
# room with a Commands.cpp has a function add_ROOM_commands(); main calls them all with addRoomCommands().
function(gransyn_program_of_rooms name)
  cmake_parse_arguments(R "" "ADDS" "ROOMS;LIBS" ${ARGN})
  string(TOLOWER ${R_ADDS} adds)
  foreach(room ${R_ROOMS})
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${room}/CMakeLists.txt)
      add_subdirectory(${room})
      list(APPEND R_LIBS ${name}_${room})
      if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${room}/${R_ADDS}.cpp)
        string(APPEND declarations "void add_${room}_${adds}();\n")
        string(APPEND calls "    add_${room}_${adds}();\n")
      endif()
    endif()
  endforeach()
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/Room${R_ADDS}.cpp
       CONTENT "${declarations}\nvoid addRoom${R_ADDS}() {\n${calls}}\n" @ONLY)
  gransyn_program(${name} MAIN main.cpp LIBS ${R_LIBS})
  target_sources(${name} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/Room${R_ADDS}.cpp)
endfunction()

# gransyn_tests(NAME LIBS x y): every .cpp of the folder in one GoogleTest program; each TEST is known to CTest as
# NAME.Suite.Case, so that "./test NAME" runs one room.
function(gransyn_tests name)
  cmake_parse_arguments(R "" "" "FOLDERS;LIBS" ${ARGN})
  gransyn_sources(files ${R_FOLDERS})
  add_executable(test_${name} ${files})
  gransyn_moc(test_${name} ${files})
  set_target_properties(test_${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  target_link_libraries(test_${name} PRIVATE gransyn_rules ${R_LIBS} test_support GTest::gtest GTest::gmock)
  target_compile_options(test_${name} PRIVATE "SHELL:-include ${CMAKE_SOURCE_DIR}/tests/support/Print.h")
  gtest_discover_tests(test_${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST
    PROPERTIES TIMEOUT 120 LABELS ${name}
    ENVIRONMENT "QT_QPA_PLATFORM=offscreen;LC_ALL=C.UTF-8")
endfunction()
include(GoogleTest)
