/*
 * Hashes a file piece by piece, so that a long one is never held whole in memory.
 */
#include "base/sha256.hpp"

#include "base/owned.hpp"

#include <fstream>
#include <glib.h>
#include <vector>

namespace folvane {

Result<std::string> sha256_of_file(std::filesystem::path const& file)
{
    Owned<GChecksum, g_checksum_free> const sum(g_checksum_new(G_CHECKSUM_SHA256));
    std::ifstream bytes(file, std::ios::binary);
    std::vector<char> piece(1 << 20);
    // A last piece shorter than the buffer makes read fail, yet gcount tells of bytes still to
    // hash.
    while (bytes.read(piece.data(), std::ssize(piece)) || bytes.gcount() > 0)
        g_checksum_update(sum.get(), reinterpret_cast<guchar const*>(piece.data()), bytes.gcount());
    // A file that couldn't be opened never reaches its end either, so it fails here too.
    if (!bytes.eof())
        return fail("reading " + file.string() + ": it can't be read to its end");
    return g_checksum_get_string(sum.get());
}

}
