#pragma once
#include <string>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/view.h"

namespace shop::reports {

/** The invoice that a credit note or a return concerns, read beside its header in a view. */
class AffectedDocument {
  public:
    void joinTo(qv::View& headers, CpdocuML& cpd) {
        headers.join(settled_, {{settled_.control, cpd.controldoc}});
        headers.join(returned_, {{returned_.control, cpd.controldev}});
    }
    std::vector<qv::Variable> fields() {
        return {settled_.control, settled_.com_fiscal, returned_.control, returned_.com_fiscal};
    }

    /** Its number on the fiscal receipt; 0 where it has none. */
    std::int32_t fiscalNumber(const CpdocuML& cpd) const {
        return cpd.tiptran == docKind::invoiceReturn ? returned_.com_fiscal : settled_.com_fiscal;
    }

  private:
    CpdocuML settled_{"ACP"}, returned_{"ACDP2"};
};

}  // namespace shop::reports
