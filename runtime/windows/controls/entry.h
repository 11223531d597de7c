#pragma once
#include "runtime/windows/controls/common.h"

namespace ui {

/** The width that an entry's box wishes, without the icon and the name beside it. */
int boxWidth(const ControlState& control);

/**
 * One line of text. With the focus it holds an editor; without it paints its text itself, so a form of many fields opens
 * at once. A lookup has its icon and the found name after the box, other pickers have their icon inside.
 */
class Entry : public Widget {
  public:
    Entry(ControlState& control, QWidget* parent);

    void refresh() override;
    bool typed() const override;
    bool typedOver() const override;
    bool accept() override;
    void revert() override { show(taken_); }
    std::optional<QString> typing() const override { return typed() ? std::optional(text()) : std::nullopt; }
    void goBackTo(const std::optional<QString>& typing) override;
    bool key(QKeyEvent& event) override;
    void focusChanged() override;
    QSize wished() const override;
    QString shown() const override { return text(); }
    QRect place(int n) const override;

  protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

  private:
    class Editor;
    struct State {
        bool locked = false, enabled = true, refused = false, focused = false;
        QString name;
        bool operator==(const State&) const = default;
    };

    QString text() const;
    bool editing() const;
    bool refuses(const QKeyEvent& event) const;
    void show(const QString& text);
    void select();
    void placeEditor();
    QString shownName() const;
    QRect box() const;
    QRect textPlace() const;

    QString text_, taken_;  // what is read in it without an editor; what the variable holds
    Editor* editor_ = nullptr;
    State painted_;
};

}  // namespace ui
