#pragma once
#include <functional>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "runtime/store/records.h"

namespace qv {

/**
 * What one line of work sees: its databases and its shared variables. The windows of the program share one session; each
 * report runs on a thread of its own with a copy, so that two reports never see each other's dates. current() is right
 * at every moment, also in the handlers of a window that a report opened.
 */
class Session {
  public:
    Session();
    /** Copies a session for a report: the shared variables as they are now, and new connections opened by `connect`. */
    Session(const Session& from);
    Session& operator=(const Session&) = delete;
    ~Session();

    static Session& current();

    std::string user;  // whose window positions and column widths are used
    Stores& stores;    // a report has its own; all other work shares those of the process
    /** This callback opens the databases of a copy. It fills in `stores` and hands its connections to own(). */
    std::function<void(Session&)> connect;
    Connection* own(std::unique_ptr<Connection> connection);

    /** The shared variables of one library, made when first asked for: session.shared<Globals>().coduser */
    template <class T>
    T& shared() {
        return *static_cast<T*>(place(typeid(T).name(), [](const void* from) -> std::shared_ptr<void> {
            return from ? std::make_shared<T>(*static_cast<const T*>(from)) : std::make_shared<T>();
        }));
    }

    /** Makes a session the current one of this thread while it lives. */
    class Scope {
      public:
        explicit Scope(Session& session);
        ~Scope();
        Scope(const Scope&) = delete;

      private:
        Session* before_;
        Stores* storesBefore_;
    };

  private:
    using Make = std::shared_ptr<void> (*)(const void* from);
    struct Shared {
        const char* type;
        Make make;
        std::shared_ptr<void> value;
    };
    void* place(const char* type, Make make);

    Stores ownStores_;
    std::vector<Shared> shared_;
    std::vector<std::unique_ptr<Connection>> connections_;
};

/** Runs the work on a thread of its own, with a copy of the present session. What it throws is told in a message. */
void runInBackground(std::function<void()> work);
/** Waits for all worker threads at the program's end. Their queries are cancelled and their windows closed. */
void endBackgroundWork();

}  // namespace qv
