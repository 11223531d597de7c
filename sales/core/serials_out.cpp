/*
 * Answers for a whole batch of serials whether each still is where a document took it. Stock rows
 * and serial rows are looked up by number alone, so keyOf tells products with the same number
 * apart afterwards. usedSince gathers what rules a serial out, and areOut sets that against the
 * stock, in the order asked.
 */
#include "sales/core/serials_out.h"

#include <map>
#include <set>
#include <string>

#include "data/documents/kinds.h"
#include "runtime/store/among.h"

namespace shop::sales {

namespace {

// The line feed keeps the parts apart: without it "AB" with "C" and "A" with "BC" could give the
// same key.
std::string keyOf(std::string_view product, std::string_view serial) {
    return serialKey(product) + '\n' + serialKey(serial);
}

/** The invoices of this side among these documents. */
std::set<std::string> invoicesAmong(const std::vector<std::string>& controls, std::uint8_t side) {
    std::set<std::string> invoices;
    for (const CpdocuML& cpd : qv::among<CpdocuML>(CpdocuML::keycpd01, controls, {"CONTROL", "TIPTRAN", "TIPREG"}))
        if (cpd.tiptran == docKind::invoice && cpd.tipreg == side) invoices.insert(cpd.control.str());
    return invoices;
}

/** The keys of the serials that came back on the document, or that a later invoice has sold. */
std::set<std::string> usedSince(const CpdocuML& source, const std::vector<std::string>& numbers) {
    const std::vector<DetSeriales> rows = qv::among<DetSeriales>(DetSeriales::keydes08, numbers);
    std::map<std::string, std::int64_t> own;
    std::set<std::string> used;
    for (const DetSeriales& des : rows) {
        if (des.control != source.control) continue;
        const std::string key = keyOf(des.codpro.str(), des.serial.str());
        own[key] = des.rid;
        if (des.devuelta) used.insert(key);
    }
    std::vector<std::string> controls;
    std::vector<std::pair<std::string, std::string>> later;  // a serial and the document that named it
    for (const DetSeriales& des : rows) {
        const auto mine = own.find(keyOf(des.codpro.str(), des.serial.str()));
        // A higher rid counts as later. If this document's row has rid 40, a row with 35 is passed
        // over and one with 52 is looked into. Serials that the document does not name have no
        // entry in own.
        if (mine == own.end() || des.rid <= mine->second) continue;
        controls.push_back(des.control.str());
        later.emplace_back(mine->first, des.control.str());
    }
    const std::set<std::string> invoices = invoicesAmong(controls, source.tipreg);
    for (const auto& [key, control] : later)
        if (invoices.contains(control)) used.insert(key);
    return used;
}

}  // namespace

std::vector<bool> areOut(const CpdocuML& source, const SerialsAt& serials) {
    if (serials.empty()) return {};
    std::vector<std::string> numbers;
    for (const SerialAt& one : serials) numbers.push_back(one.serial);
    std::set<std::string> onHand;
    for (const Seriales& ser : qv::among<Seriales>(Seriales::keyser01, numbers))
        onHand.insert(keyOf(ser.codpro.str(), ser.serial.str()));
    const std::set<std::string> used = usedSince(source, numbers);
    std::vector<bool> answers;
    for (const SerialAt& one : serials) {
        const std::string key = keyOf(one.product, one.serial);
        // What was bought has to be on hand, what was sold must not be: a sold serial found in
        // stock compares true with false, so it is not out.
        answers.push_back(!used.contains(key) && onHand.contains(key) == (source.tipreg == docSide::supplier));
    }
    return answers;
}

}  // namespace shop::sales
