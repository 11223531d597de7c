#pragma once
#include <string>
#include <vector>

#include "data/tables/clientesampliada.h"
#include "data/tables/procliml.h"
#include "runtime/windows/window.h"

namespace shop {

/** What the company calls its own fields. */
std::string additionalName();
/** Reads their names, and which of them are used, again: another station may have changed them. */
void loadAdditionalSettings();

/** Rows of the company's own fields that wait until their customer is stored. */
void additionalFields(const ProCliML& pro, std::vector<ClientesAmpliada>& waiting);
/** The rows of a stored customer. */
void additionalFields(ui::Request request, const ProCliML& pro);

}  // namespace shop
