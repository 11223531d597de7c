#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "runtime/values/variable.h"

namespace shop::inventory {

/**
 * What was typed into a product's form, in its order, and what follows from each value. So a corrected cost leaves nothing of
 * the wrong one: the form goes back to before it, and what was typed since is typed again, which keeps a price's amount and a
 * margin's rate.
 */
class TypedValues {
  public:
    using Follow = std::function<void()>;

    /** The fields are all that a cost can change, and all on which that depends. */
    explicit TypedValues(std::vector<qv::Variable> fields = {});
    /** The fields got other values than typed ones: nothing from before can be corrected. */
    void beginAnew();

    /** Notes a value whose consequences the form works out itself. It may be typed again, but takes nothing back. */
    void note(qv::Variable field, Follow follow);
    /**
     * Works out what follows from a cost. The same one again takes the place of the one before. Its value over itself changes
     * nothing, unless another `kind` of product was chosen meanwhile, for which it counts.
     */
    void costTyped(qv::Variable cost, Follow follow, qv::Variable kind = {});
    /** The same for the components of a kit, which only take something back when they are as they have been before. */
    void partsChanged(qv::Variable parts, Follow follow);
    /**
     * The same for a service, whose cost is an amount or a percentage: the last one typed counts. Once it is deleted, the one
     * before it counts again. An amount leaves the prices that were typed since the first of them; a percentage clears them.
     */
    void serviceCostTyped(qv::Variable cost, Follow follow, bool isAmount);

  private:
    using Values = std::map<const void*, std::string>;  // of the fields, by their places
    struct Typed {
        qv::Variable field;
        std::string value;
        Follow follow;
        Values before;          // of a cost and of components
        std::size_t place = 0;  // of a service's cost: how many other values come before it

        void typeAgain() const;
    };
    using Place = std::vector<Typed>::iterator;

    Values values() const;
    void write(const Values& values) const;
    void add(qv::Variable field, Follow follow, bool replaces, bool isNew);
    bool correct(const Typed& typed, bool replaces);

    const std::vector<qv::Variable> fields_;
    std::vector<Typed> typed_;
    std::vector<Typed> serviceCosts_;  // amounts and percentages that were not deleted again
    Values last_;                      // after the last cost
};

}  // namespace shop::inventory
