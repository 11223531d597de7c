#include <dlfcn.h>

#include <filesystem>

#include "runtime/host/folders.h"
#include "runtime/store/login_methods.h"

namespace qv {
namespace fs = std::filesystem;
namespace {

/** The driver's own folder for methods, which lies beside its library. */
fs::path installedMethods() {
    void* const library = dlopen("libmariadb.so.3", RTLD_LAZY);
    void* const function = library ? dlsym(library, "mysql_init") : nullptr;
    Dl_info place{};
    return function && dladdr(function, &place) ? fs::path(place.dli_fname).parent_path() / "libmariadb3/plugin"
                                                : fs::path();
}

}  // namespace

/** The usual method is built into the driver. The other one is linked, where it is installed. */
std::string provingMethods() {
    static const fs::path folder = [] {
        const fs::path own = host::cacheFolder() / "odbc", method = installedMethods() / "client_ed25519.so";
        std::error_code ignored;  // without it the usual method still works
        fs::create_directories(own, ignored);
        if (!fs::exists(own / method.filename(), ignored)) {
            fs::remove(own / method.filename(), ignored);  // of a driver that is gone
            if (fs::exists(method, ignored)) fs::create_symlink(method, own / method.filename(), ignored);
        }
        return own;
    }();
    return folder.string();
}

}  // namespace qv
