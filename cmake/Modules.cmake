# With VEXMOOR_TOGETHER up to six files of a folder are compiled as one, in half the time: most of it goes into
# headers that they share. Those with names of their own that a neighbour has too stay apart. Without, each
# file shows that it includes what it needs.
function(vexmoor_together name)
  set_target_properties(${name} PROPERTIES UNITY_BUILD ${VEXMOOR_TOGETHER} UNITY_BUILD_MODE GROUP)
  get_target_property(sources ${name} SOURCES)
  foreach(source IN LISTS sources)
    cmake_path(RELATIVE_PATH source BASE_DIRECTORY ${CMAKE_SOURCE_DIR} OUTPUT_VARIABLE path)
    if(path IN_LIST VEXMOOR_APART)
      continue()
    endif()
    cmake_path(GET path PARENT_PATH folder)
    string(MAKE_C_IDENTIFIER ${folder} folder)
    math(EXPR group "${count_${folder}} + 0")
    math(EXPR count_${folder} "${group} + 1")
    math(EXPR group "${group} / 6")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${folder}_${group})
  endforeach()
endfunction()

# One library for each module: all sources below its folders. A module without sources yet is an
# interface library, so that everything above it can name it from the start.
#
#   vexmoor_module(NAME "FOLDER;..." [USES MODULE...])
function(vexmoor_module name folders)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  set(sources)
  foreach(folder IN LISTS folders)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    list(FILTER found EXCLUDE REGEX "/main\\.cpp$")
    list(APPEND sources ${found})
  endforeach()
  if(sources)
    add_library(${name} STATIC ${sources})
    vexmoor_together(${name})
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} ${scope} ${ARG_USES})
  set_property(GLOBAL APPEND PROPERTY VEXMOOR_MODULES ${name})
  set_property(GLOBAL PROPERTY VEXMOOR_FOLDERS_${name} ${folders})
  set_property(GLOBAL PROPERTY VEXMOOR_SCOPE_${name} ${scope})
endfunction()

# Links a module with outside libraries, whatever kind of library it is by now.
function(vexmoor_link name)
  get_property(scope GLOBAL PROPERTY VEXMOOR_SCOPE_${name})
  target_link_libraries(${name} ${scope} ${ARGN})
endfunction()

# A program for each src/app/NAME/main.cpp, tools/NAME/main.cpp and samples/NAME/main.cpp.
function(vexmoor_programs)
  file(GLOB mains CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/app/*/main.cpp
       ${CMAKE_SOURCE_DIR}/tools/*/main.cpp ${CMAKE_SOURCE_DIR}/samples/*/main.cpp)
  foreach(main IN LISTS mains)
    cmake_path(GET main PARENT_PATH folder)
    cmake_path(GET folder FILENAME name)
    # A tool that is a module too, so that tests reach it, has its other sources there.
    get_property(module GLOBAL PROPERTY VEXMOOR_FOLDERS_${name})
    if(module STREQUAL "tools/${name}")
      set(sources ${main})
    else()
      file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    endif()
    add_executable(vexmoor-${name} ${sources})
    # Programs say in a file uses.txt beside their main.cpp which modules they stand on.
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${folder}/uses.txt)
    file(STRINGS ${folder}/uses.txt uses)
    target_link_libraries(vexmoor-${name} PRIVATE ${uses})
    # A sample plays through itself without a screen.
    if(folder MATCHES "/samples/")
      add_test(NAME sample_${name} COMMAND vexmoor-${name} --check WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
      set_tests_properties(sample_${name} PROPERTIES PROCESSORS 4)
    endif()
  endforeach()
endfunction()

# The schemas (*.proto) below a module's folders, compiled by the protocol-buffers library. Only tests use
# the result: they hold our own messages against it.
function(vexmoor_schemas name)
  get_property(folders GLOBAL PROPERTY VEXMOOR_FOLDERS_${name})
  set(generated ${CMAKE_BINARY_DIR}/schemas)
  set(sources)
  foreach(folder IN LISTS folders)
    file(GLOB_RECURSE schemas CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.proto)
    foreach(schema IN LISTS schemas)
      cmake_path(RELATIVE_PATH schema BASE_DIRECTORY ${CMAKE_SOURCE_DIR}/src OUTPUT_VARIABLE path)
      cmake_path(REMOVE_EXTENSION path)
      add_custom_command(
        OUTPUT ${generated}/${path}.pb.cc ${generated}/${path}.pb.h
        COMMAND ${CMAKE_COMMAND} -E make_directory ${generated}
        COMMAND protobuf::protoc -I${CMAKE_SOURCE_DIR}/src --cpp_out=${generated} ${schema}
        DEPENDS ${schema} VERBATIM)
      list(APPEND sources ${generated}/${path}.pb.cc)
    endforeach()
  endforeach()
  if(sources)
    add_library(schemas_${name} STATIC ${sources})
    target_compile_options(schemas_${name} PRIVATE -w)
    target_include_directories(schemas_${name} SYSTEM PUBLIC ${generated})
    target_link_libraries(schemas_${name} PUBLIC protobuf::libprotobuf)
  endif()
endfunction()

# tests/ and bench/ are laid out like the source tree. A module has a program of its own there; one of several
# folders has one for each of them.
function(vexmoor_programs_of module result)
  get_property(folders GLOBAL PROPERTY VEXMOOR_FOLDERS_${module})
  list(LENGTH folders count)
  set(names ${module})
  if(count GREATER 1)
    list(TRANSFORM folders REPLACE ".*/" "" OUTPUT_VARIABLE names)
  endif()
  set(${result} ${names} PARENT_SCOPE)
endfunction()

function(vexmoor_tests)
  get_property(modules GLOBAL PROPERTY VEXMOOR_MODULES)
  # The only file that knows where this checkout lies: everything else can come from the cache.
  add_library(test_support STATIC ${CMAKE_SOURCE_DIR}/tests/support/Paths.cpp)
  target_include_directories(test_support PUBLIC ${CMAKE_SOURCE_DIR}/tests)
  target_compile_definitions(test_support PRIVATE VEXMOOR_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
  # What tests of the client share and needn't each compile.
  add_library(test_client STATIC ${CMAKE_SOURCE_DIR}/tests/support/Buttons.cpp)
  target_include_directories(test_client PUBLIC ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(test_client PUBLIC client)
  # Replaces operator new, so only the programs that count allocations have it.
  add_library(test_allocations OBJECT ${CMAKE_SOURCE_DIR}/tests/support/Allocations.cpp)
  target_include_directories(test_allocations PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  add_library(fuzz_main OBJECT ${CMAKE_SOURCE_DIR}/tests/support/FuzzMain.cpp)
  foreach(module IN LISTS modules)
    vexmoor_programs_of(${module} names)
    vexmoor_schemas(${module})
    foreach(name IN LISTS names)
      file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
      list(FILTER sources EXCLUDE REGEX "/fuzz/")
      if(sources)
        add_executable(test_${name} ${sources})
        vexmoor_together(test_${name})
        target_link_libraries(test_${name} PRIVATE ${module} test_support GTest::gmock GTest::gtest_main)
        if(name MATCHES "^(platform|vexmoorcore|netplay|config|model|ui|gameplay|scenes)$")
          target_link_libraries(test_${name} PRIVATE test_allocations)
        endif()
        if(name STREQUAL config)
          target_link_libraries(test_config PRIVATE servers)  # which must take the data, too
        endif()
        if(name MATCHES "^(practice|scenes)$")
          target_link_libraries(test_${name} PRIVATE test_client)
        endif()
        if(TARGET schemas_${module})
          target_link_libraries(test_${name} PRIVATE schemas_${module})
        endif()
        if(name STREQUAL practice)
          add_dependencies(test_practice vexmoor-play)  # which it starts
          # Whole games, several side by side, each with room for the frames of a game and for its servers. One
          # is the program itself, in real time.
          set(parts 4)
          foreach(part RANGE 1 ${parts})
            math(EXPR index "${part} - 1")
            add_test(NAME ${name}_${part} COMMAND test_${name} --gtest_brief=1)
            set_tests_properties(${name}_${part} PROPERTIES PROCESSORS 2 COST 1000
                                 ENVIRONMENT "GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${index}")
          endforeach()
        else()
          add_test(NAME ${name} COMMAND test_${name} --gtest_brief=1)
        endif()
      endif()
    endforeach()
    # A fuzz target is one file that defines LLVMFuzzerTestOneInput. In ordinary builds a small
    # main feeds it seeded garbage for a moment, so that it always builds and always runs.
    set(fuzzers)
    foreach(name IN LISTS names)
      file(GLOB found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/fuzz/*.cpp)
      list(APPEND fuzzers ${found})
    endforeach()
    foreach(fuzzer IN LISTS fuzzers)
      cmake_path(GET fuzzer STEM name)
      add_executable(fuzz_${name} ${fuzzer})
      target_link_libraries(fuzz_${name} PRIVATE ${module} test_support)
      if(VEXMOOR_FUZZ)
        target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
      else()
        target_link_libraries(fuzz_${name} PRIVATE fuzz_main)
        add_test(NAME fuzz_${name} COMMAND fuzz_${name})
      endif()
    endforeach()
  endforeach()
endfunction()

function(vexmoor_benchmarks)
  get_property(modules GLOBAL PROPERTY VEXMOOR_MODULES)
  foreach(module IN LISTS modules)
    vexmoor_programs_of(${module} names)
    foreach(name IN LISTS names)
      file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/${name}/*.cpp)
      if(sources)
        add_executable(bench_${name} ${sources})
        target_link_libraries(bench_${name} PRIVATE ${module} test_support benchmark::benchmark_main)
        if(name MATCHES "^(platform|config|model|gameplay|scenes|practice)$")
          target_link_libraries(bench_${name} PRIVATE test_allocations)
        endif()
      endif()
    endforeach()
  endforeach()
endfunction()

# The match rules as the game reads them: data/rules with the maps of data/maps compiled in.
function(vexmoor_rules)
  set(data ${CMAKE_SOURCE_DIR}/data)
  set(sources ${data}/rules/vornGameConfig.json ${data}/maps/tiles.tsj)
  file(GLOB maps CONFIGURE_DEPENDS ${data}/maps/*.tmj)
  add_custom_command(
    OUTPUT ${data}/config/vornGameConfig.json
    COMMAND vexmoor-maps ${data}/config/vornGameConfig.json ${sources} ${maps}
    DEPENDS vexmoor-maps ${sources} ${maps}
    COMMENT "Compiling the maps"
    VERBATIM)
  add_custom_target(rules ALL DEPENDS ${data}/config/vornGameConfig.json)
  foreach(user vexmoor-play vexmoor-look vexmoor-economy vexmoor-balance test_netplay test_servers test_maps test_balance test_config fuzz_SocialRequests
          bench_config bench_practice bench_servers test_model test_ui test_gameplay test_practice test_scenes)
    if(TARGET ${user})
      add_dependencies(${user} rules)
    endif()
  endforeach()
endfunction()
