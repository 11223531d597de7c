#pragma once
#include <cups/cups.h>

#include <memory>
#include <string_view>

#include "runtime/host/printers.h"
#include "runtime/host/programs.h"

namespace host {

/** A job's way into the printing system, which first tells on what paper the pages will lie. */
class Queue {
  public:
    explicit Queue(const PrintJob& job);

    /** The station's paper, where the printer has it, else the user's, else the printer's usual one. Width 0: nobody tells. */
    const Paper& paper() const { return paper_; }
    /** The same paper in another length, where the driver takes sizes of its own; else as it is. */
    Paper paper(double length) const;

    /**
     * Hands a PDF or a text over, with options such as "cpi=12". Answers what went wrong; empty: the spooler has it.
     */
    std::string print(std::string_view document, const Paper& paper, Arguments options = {}) const;

  private:
    bool takes(const std::string& media) const;

    const PrintJob job_;
    std::unique_ptr<cups_dest_t, void (*)(cups_dest_t*)> printer_;
    std::unique_ptr<cups_dinfo_t, void (*)(cups_dinfo_t*)> about_;
    bool silent_ = false;
    bool keepsSize_ = false;  // the user has set a paper of the driver's, by "PageSize" or "PageRegion"
    std::string media_;       // the station's paper as the printing system calls it
    Paper paper_;
};

}  // namespace host
