#pragma once
#include <deque>
#include <future>
#include <string>
#include <vector>

#include "mainprog/configuration/settings_window.h"

namespace shop::mainprog {

/** The pages of the station window on which each kind of document gets its format and its printer. */
class PrintingPages {
  public:
    explicit PrintingPages(SettingsWindow& w);
    PrintingPages(const PrintingPages&) = delete;

    /** Puts the formats that were typed or chosen into the station's settings. */
    void takeFormats() const;

  private:
    /** A format is edited apart from its setting, which would cut a long path without a word. */
    struct Format {
        qv::Variable setting;
        std::string typed;
    };
    static qv::Verdict checkNewFormat(const Format& format, const std::string& typed);
    void addPage(PrintedKind::Tab tab, const char* caption, const char* title);
    void addKind(const PrintedKind& kind);
    ui::Control& addFormat(ui::Label caption, qv::Variable setting);
    bool isMissing(const PrintedKind& kind);

    SettingsWindow& w_;
    std::deque<Format> formats_;
    std::shared_future<std::vector<std::string>>
        systemPrinters_;  // asking takes a while, so the window opens meanwhile
};

}  // namespace shop::mainprog
