#pragma once
#include <vector>

#include "data/tables/clientesampliada.h"
#include "data/tables/procliml.h"
#include "runtime/windows/window.h"

/** Rows of the company's own fields that wait until their customer is stored. */
void additionalFields(const ProCliML& pro, std::vector<ClientesAmpliada>& waiting);
/** The rows of a stored customer. */
void additionalFields(ui::Request request, const ProCliML& pro);
