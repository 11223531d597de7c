#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

/** What tests need of the system. Where Windows cannot give it, the test that asks is skipped there. */
namespace tests {

/** On Windows the present test ends here, as skipped. */
void onlyOnLinux(const char* because);

std::filesystem::path newFolder(const std::filesystem::path& below = std::filesystem::temp_directory_path());

/** An empty folder that goes with this object. */
class Folder {
  public:
    Folder() = default;
    ~Folder();
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    const std::filesystem::path path = newFolder();
};

/** A copy of this program that does some work: another station. It is killed with this object, at the latest. */
class Child {
  public:
    explicit Child(const std::function<void()>& work);
    ~Child() { kill(); }
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    bool kill();      // as when somebody pulls the plug; false: it had ended by itself
    bool finishes();  // waits for its end; false: its work threw, or it was killed

  private:
    int id_ = 0;
};

void kill(int process);
[[noreturn]] void killSelf();

void setVariable(const char* name, const std::string& value);  // of the environment
int numberFrom(const char* variable, int usual);               // where it is not set

/** Starts a script for the shell in a folder, without waiting. Wine hands it on to the system below. */
bool startScript(const std::filesystem::path& folder, const std::string& script);

}  // namespace tests
