#include "mainprog/libraries.h"

#define LIBRARY(name)   \
    void name##_INIT(); \
    void name##_KILL();
#include "mainprog/libraries.inc"
#undef LIBRARY

void shop::mainprog::startLibraries() {
#define LIBRARY(name) name##_INIT();
#include "mainprog/libraries.inc"
#undef LIBRARY
}

void shop::mainprog::endLibraries() {
#define LIBRARY(name) name##_KILL();
#include "mainprog/libraries.inc"
#undef LIBRARY
}
