#pragma once
#include <array>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "inventory/rules/stock_document.h"
#include "receivables/rules/receipt.h"
#include "sales/core/draft.h"

namespace tests {

/** What the shop of the stations has. A kit is sold and never charged, and a television has a serial. */
inline constexpr std::array goods = {"CABLE", "PINTURA", "LICOR", "SEMILLA"};
inline constexpr std::array warehouses = {"01", "02"};
inline constexpr auto kit = "KIT", television = "TV";

/** What the stations tell about each document that they tried to save, in one file for all. */
class Journal {
  public:
    explicit Journal(const std::filesystem::path& file) : file_(file, std::ios::app) {}
    void add(const std::string& work, std::chrono::milliseconds took, const std::string& refusal);

    struct Entry {
        std::string work;
        int milliseconds = 0;
        std::string refusal;  // what the user was told; empty: it was saved
    };
    static std::vector<Entry> read(const std::filesystem::path& file);

  private:
    std::ofstream file_;
};

/** A station from its start to its end, whose user does whatever the seed says. He is signed in. */
class Station {
  public:
    /** `name` begins the serials that it charges. Those of the same `owner` are sold nowhere else. */
    Station(const std::string& owner, const std::string& name, unsigned seed, Journal& journal)
        : owner_(owner), name_(owner + name), dice_(seed), journal_(journal) {}

    /** As the windows offer it: each document that was being written is taken up again, or given up. */
    void finishWhatTheLastRunLeft();
    /** Does anything until then, and in the end everything once. */
    void workUntil(std::chrono::steady_clock::time_point end);

  private:
    void sell();
    void takeOrder();
    void sellAnOrder();
    void takeBack();
    void collect();
    void takeAdvance();
    void charge() { move(shop::inventory::stockKind::charge()); }
    void transfer() { move(shop::inventory::stockKind::transfer()); }
    void deposit();

    void write(shop::sales::Draft& draft);
    void pay();
    void move(const shop::inventory::StockKind& kind);
    shop::receivables::Receipt receiptOf(const ProCliML& pro) const;
    ProCliML anyCustomer();
    std::vector<std::string> ownTelevisions(const std::string& warehouse, int most) const;
    /** `work` answers why nothing was saved. */
    void save(const char* what, const std::function<std::string()>& work);

    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }
    bool oneIn(int count) { return !below(count); }
    template <class List>
    auto oneOf(const List& all) {
        return all[static_cast<std::size_t>(below(static_cast<int>(all.size())))];
    }

    const std::string owner_, name_;
    std::mt19937 dice_;
    Journal& journal_;
    shop::sales::Draft sale_{shop::sales::SaleKind::invoice}, order_{shop::sales::SaleKind::order};
    int televisions_ = 0, deposits_ = 0;
};

}  // namespace tests
