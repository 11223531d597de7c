#include "sales/core/lab_tests.h"

#include <algorithm>

#include "data/documents/line_store.h"
#include "sales/core/loading.h"

namespace shop::sales {

namespace {

std::map<std::string, InventML> productsCoded(const std::vector<std::string>& codes) {
    std::vector<Line> named(codes.size());
    for (std::size_t i = 0; i < codes.size(); ++i) named[i].det.codpro = codes[i];
    return lineStore::products(lineStore::all(named));
}

}  // namespace

qv::Verdict addLabTests(Draft& draft, std::vector<std::string> codes, const SellerLimits& limits) {
    if (codes.empty()) return {};
    if (qv::Verdict room = checkLineLimit(draft, static_cast<int>(codes.size()), limits); room.refused()) return room;
    std::ranges::sort(codes);
    const std::map<std::string, InventML> products = productsCoded(codes);
    std::vector<Line> lines;
    lines.reserve(codes.size());
    for (const std::string& code : codes) {
        const auto product = products.find(code);
        if (product == products.end()) return "El producto " + code + " ya no existe.";
        Loaded loaded = loadProduct(draft, product->second, 1, LoadRules::direct(draft.rules), limits);
        if (loaded.verdict.refused()) return loaded.verdict;
        lines.push_back(std::move(loaded.line));
    }
    draft.put(std::move(lines));
    return {};
}

}  // namespace shop::sales
