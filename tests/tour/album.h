#pragma once
#include <filesystem>
#include <string>
#include <string_view>

/** The folder that a tour of the windows fills with pictures. Its station and its data lie in "datos" below it. */
class Album {
  public:
    explicit Album(const std::filesystem::path& folder);
    /** The file of the next picture, "07-menu.png". The numbers go on from those that another tour left there. */
    std::string next(std::string_view name);

  private:
    std::filesystem::path folder_;
    int last_ = 0;
};
