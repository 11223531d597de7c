#include <sodium.h>

/**
 * Takes the library's place in this program. A password is meant to cost a moment and 64 MB, and these tests check
 * hundreds of them. A hash names its own effort, so that all of them are still checked for real.
 */
extern "C" int crypto_pwhash_str(char* hash, const char* secret, unsigned long long length, unsigned long long,
                                 size_t) {
    return crypto_pwhash_str_alg(hash, secret, length, crypto_pwhash_OPSLIMIT_MIN, crypto_pwhash_MEMLIMIT_MIN,
                                 crypto_pwhash_ALG_DEFAULT);
}
