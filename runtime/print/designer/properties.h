#pragma once
#include <filesystem>

#include "runtime/print/designer/edited_format.h"
#include "runtime/windows/window.h"

namespace print {

/** Colours to click on. */
struct Colors : ui::Drawing {
    std::function<std::vector<std::pair<std::string, std::string>>()> list;  // name, "#1F5FBF"
    std::function<std::string()> now;
    std::function<void(const std::string&)> chose;

    void paint(QPainter& painter, int width, int height) override;
    bool mouse(const ui::Mouse& mouse) override;
    bool key(int key, const std::string& text) override;
    int across = 7;
};

/** The right side of the designer: the chosen object in plain words, or the sheet while none is chosen. */
class Properties {
  public:
    /** `folder` is the format's own. Pictures are copied there, so that every station finds them. */
    Properties(Draft& draft, std::filesystem::path folder) : draft_(draft), folder_(std::move(folder)) {}

    void show(ui::Window& w);
    void follow();
    /** Lets the user choose a picture for this object; without one, for a new one. */
    void choosePicture(Draft::Spot spot);

  private:
    bool is(std::string_view kind) const { return draft_.object() && draft_.object()->kind == kind; }
    void addContent(ui::Window& w);
    void addLetters(ui::Window& w);
    void addPlacement(ui::Window& w);
    void addPaper(ui::Window& w);
    void addRows(ui::Window& w);
    void addLooks(ui::Window& w);
    void colors();
    void chooseStyle();
    void set(const char* key, const std::string& value);
    void setPaper();
    Draft::Spot firstPicture() const;

    Draft& draft_;
    const std::filesystem::path folder_;
    Colors colors_, brand_;
    std::string text_, code_, picture_, size_, weight_, side_, when_, box_[4];
    std::string title_, paper_, sheet_[2], filter_, order_, question_;
    bool grows_ = false, across_ = false, hidden_ = false;
};

}  // namespace print
