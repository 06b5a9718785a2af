# Outside libraries, all from the distribution's packages (scripts/packages.txt), each linked to the
# lowest module that needs it.
find_package(fmt REQUIRED)
find_package(nlohmann_json REQUIRED)
find_package(Threads REQUIRED)
find_package(CURL REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(SQLite3 REQUIRED)
find_package(PkgConfig REQUIRED)

vexmoor_link(describe fmt::fmt nlohmann_json::nlohmann_json)
vexmoor_link(core CURL::libcurl OpenSSL::SSL Threads::Threads)
vexmoor_link(servers SQLite::SQLite3)

# Results of the simulation's arithmetic wrap by contract.
get_property(scope GLOBAL PROPERTY VEXMOOR_SCOPE_hux)
target_compile_options(hux ${scope} -fwrapv)

pkg_check_modules(PLATFORM REQUIRED IMPORTED_TARGET sdl2 glesv2 freetype2 harfbuzz fribidi stb tinygltf openal
                  vorbisfile)
vexmoor_link(platform PkgConfig::PLATFORM OpenSSL::Crypto)
