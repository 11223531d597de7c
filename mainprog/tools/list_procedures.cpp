#include <fstream>

#include "data/menu/registry.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"

using namespace shop;

/** list_procedures FILE: writes the names that the main program registers as C++ literals, for the portal to include. */
int main(int count, char** words) {
    mainprog::startLibraries();
    mainprog::registerFrame();
    std::ofstream file(words[count - 1]);
    for (const std::string& name : procedureNames()) file << '"' << name << "\",\n";
    mainprog::endLibraries();
    return file.flush() ? 0 : 1;
}
