/*
 * Puts one line of each given product on a draft, and tells beforehand what one of them would
 * cost. The codes are sorted, their products and tariff prices are read for all of them together,
 * and the lines are built aside, so that a refusal halfway through leaves no part of them on the
 * draft.
 */
#include "sales/core/lab_tests.h"

#include <algorithm>

#include "data/documents/line_store.h"
#include "sales/core/loading.h"

namespace shop::sales {

namespace {

std::vector<Line> linesOf(const std::vector<std::string>& codes) {
    std::vector<Line> named(codes.size());
    for (std::size_t i = 0; i < codes.size(); ++i) named[i].det.codpro = codes[i];
    return named;
}

}  // namespace

qv::Verdict addLabTests(Draft& draft, std::vector<std::string> codes, const SellerLimits& limits) {
    if (codes.empty()) return {};
    if (qv::Verdict room = checkLineLimit(draft, static_cast<int>(codes.size()), limits); room.refused()) return room;
    std::ranges::sort(codes);
    // lineStore::all() gives pointers to these lines, so they need a vector that lives through
    // both reads.
    const std::vector<Line> named = linesOf(codes);
    const std::map<std::string, InventML> products = lineStore::products(lineStore::all(named));
    std::map<std::string, Money> tariff;
    // Without a tariff the map stays empty, and a code that the tariff lacks gets no agreed price
    // either.
    if (const auto& scale = draft.pro.nombrebaremo; !scale.empty())
        tariff = lineStore::tariffPrices(scale.str(), lineStore::all(named));
    std::vector<Line> lines;
    lines.reserve(codes.size());
    for (const std::string& code : codes) {
        const auto product = products.find(code);
        if (product == products.end()) return "El producto " + code + " ya no existe.";
        LoadRules rules = LoadRules::direct(draft.rules);
        if (const auto agreed = tariff.find(code); agreed != tariff.end()) rules.agreed = agreed->second;
        Loaded loaded = loadProduct(draft, product->second, 1, rules, limits);
        if (loaded.verdict.refused()) return loaded.verdict;
        lines.push_back(std::move(loaded.line));
    }
    draft.put(std::move(lines));
    return {};
}

Money labTestPrice(const Draft& draft, const InventML& test) {
    DetMovML det;
    det.codpro = test.codpro;
    det.precosuni = priceOfOne(draft, test, LoadRules::direct(draft.rules));
    // A product outside the tariff keeps the list price set just before, so the result can be
    // ignored.
    tariffLine(det, draft.pro.nombrebaremo.str());
    return det.precosuni;
}

}  // namespace shop::sales
