#pragma once
#include <memory>
#include <QPixmap>
#include <QRect>
#include <QStringList>
#include <unordered_map>
#include <vector>

#include "runtime/print/pages.h"
#include "runtime/windows/window.h"

namespace print {

/** Pages below each other with small ones at their side, to scroll, zoom and search. */
class PageView : public ui::Drawing {
  public:
    enum Fit : std::int32_t { free, width, page };

    explicit PageView(std::shared_ptr<const Pages> pages) : pages_(std::move(pages)) {}

    int current() const;  // the page in view, from 0
    int count() const;
    void go(int page);
    void zoom(double factor);
    void begin(int percent);  // of the real size, where the window is wide enough
    Fit fit() const { return fit_; }
    void fit(Fit fit) { fit_ = fit, usual_ = 0, placed_ = false; }

    void search(const std::string& text);  // the same text again: the next place
    int hits() const { return static_cast<int>(hits_.size()); }
    int hit() const { return hit_; }

    std::function<void(int object)> chose;

    void paint(QPainter& painter, int width, int height) override;
    bool mouse(const ui::Mouse& mouse) override;
    bool key(int key, const std::string& text) override;

  private:
    struct Bar {
        QRect track, handle;
        int most = 0;
    };
    bool asText() const { return pages_->columns > 0; }
    const QStringList& lines() const;  // of text pages
    QSizeF size(int page) const;       // millimetres
    void place();
    int placedPages() const;
    QRect leaf(int page) const;
    QRect small(int page) const;
    Bar bar(const QRect& area, int all, int at) const;
    int smallHeight() const;
    void scroll(int by);
    void scrollSideways(int by);
    int hiddenWidth() const;  // of a page that is wider than the window
    void reveal(const Hit& hit);
    void paintLeaf(QPainter& p, int page);
    void paintText(QPainter& p, const QRect& paper) const;
    void paintSmall(QPainter& p, int page);
    int objectAt(int x, int y) const;

    std::shared_ptr<const Pages> pages_;
    mutable QStringList lines_;
    QSize room_;
    Fit fit_ = width;
    double scale_ = 4;  // pixels a millimetre
    bool placed_ = false;
    double usual_ = 0;       // the scale it opened with, until the user chooses another
    std::vector<int> tops_;  // of the pages, and the end
    int top_ = 0, smallTop_ = 0, left_ = 0;
    std::string sought_;
    std::vector<Hit> hits_;
    int hit_ = -1;
    std::unordered_map<int, QPixmap> small_;
    enum { none, pages, smalls } dragged_ = none;
    QPoint grab_;
};

}  // namespace print
