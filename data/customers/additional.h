#pragma once
#include <string>
#include <vector>

#include "data/tables/clientesampliada.h"
#include "data/tables/procliml.h"
#include "runtime/windows/window.h"

namespace shop {

/** The name that the company gave to its additional customer fields. */
std::string additionalName();
/** Reloads the names of the additional fields and which are in use, since another station may have changed them. */
void loadAdditionalSettings();

/** Edits the additional fields of a new customer. The rows wait in memory until the customer is stored. */
void additionalFields(const ProCliML& pro, std::vector<ClientesAmpliada>& waiting);
/** Edits the additional fields of a stored customer. */
void additionalFields(ui::Request request, const ProCliML& pro);

}  // namespace shop
