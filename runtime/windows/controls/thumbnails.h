#pragma once
#include <functional>
#include <memory>
#include <QImage>
#include <QThreadPool>
#include <string>

namespace ui {

/**
 * Small copies of picture files for tiles. A file is read on a thread of its own, so that neither a large photo nor a
 * slow folder holds up the window, and its copy is kept until the file changes.
 */
class Thumbnails {
  public:
    /** All tiles share one. What is still waiting to be read is dropped with the last of them. */
    static std::shared_ptr<Thumbnails> shared();
    ~Thumbnails() { reader_.clear(); }

    /** The copy that was made last; null when there is none yet, or the file is no picture. */
    static QImage known(const std::string& file);
    /** Looks at the file again. `changed` runs on the thread of the windows when known() has another answer. */
    void read(const std::string& file, std::function<void()> changed);

  private:
    QThreadPool reader_;
};

}  // namespace ui
