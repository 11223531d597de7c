#pragma once
#include <optional>
#include <QPointer>
#include <QRect>
#include <QTextEdit>

#include "runtime/print/designer/columns.h"
#include "runtime/windows/window.h"

namespace print {

/** The designer's paper. It shows real values, which can be moved, sized and edited. */
class DesignCanvas : public ui::Drawing {
  public:
    explicit DesignCanvas(Draft& draft) : draft_(draft) {}

    void paint(QPainter& painter, int width, int height) override;
    bool mouse(const ui::Mouse& mouse) override;
    bool key(int key, const std::string& text) override;

    /** Shows where a datum that is dragged from the list would land. Positions are pixels of this drawing. */
    void hover(const Datum* datum, const QPoint& at);
    void drop(const Datum& datum, const QPoint& at);
    std::function<void()> picture;  // the chosen image is opened

    std::function<QWidget*()> surface;  // on which this is drawn
    void write(bool anew = false);      // on the chosen text, or in its place
    void leave(bool keep);              // what was written, or is being dragged
    void zoom(double factor);           // what is chosen stays where it is

  private:
    QPoint onPaper(int x, int y) const;  // hundredths of a millimetre
    QRect onScreen(const Box& box) const;
    Draft::Spot at(const QPoint& point) const;
    int handleAt(int x, int y) const;
    int edgeAt(int x, int y) const;
    QRect tab(int band) const;
    bool reachable(const Draft::Spot& spot) const;
    void zoom(double factor, const QPoint& fixed);
    void open();
    void press(const ui::Mouse& mouse);
    bool follow(const ui::Mouse& mouse);
    void release(const QPoint& point);
    void drag(const QPoint& to, bool free);
    Box dragged(const Box& from, QPoint by, bool free);
    int snapped(int value, bool across) const;
    bool keyWriting(int key, const std::string& typed);
    bool keyChosen(int key);
    void chooseNext(int objects, int bands);
    void move(int x, int y, bool size, bool fine);

    void measure(int width, int height);
    void paintRuler(QPainter& p) const;
    void paintBands(QPainter& p) const;
    void paintChosen(QPainter& p) const;
    QRect placeField();
    void paintWriting(QPainter& p);
    std::vector<const Datum*> offers() const;  // for what follows the last open brace
    void take(const Datum& datum);

    Draft& draft_;
    QSize room_;
    double zoom_ = 1, scale_ = 3;  // pixels a millimetre
    int left_ = 0, top_ = 0;       // of the paper
    QPoint scroll_;
    int deep_ = 0;  // of the paper

    enum { none, moving, sizing, banding, edging, panning } act_ = none;
    int handle_ = -1;
    bool moved_ = false;
    QPoint grab_;
    std::vector<Draft::Spot> held_;  // what was chosen when the mouse was pressed
    std::vector<Box> from_;          // of the chosen objects
    QPoint origin_;                  // on the paper, from where the first of them is measured
    std::vector<Column> columns_;    // as they were
    int column_ = -1;                // that is dragged, or whose edge is
    int height_ = 0;                 // of the band
    int guideX_ = -1, guideY_ = -1;
    std::string measure_;
    std::optional<QPoint> hover_;
    std::string hovered_;

    QPointer<QTextEdit> field_;  // while a text is written
    int offer_ = 0;
};

}  // namespace print
