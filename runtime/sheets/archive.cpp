/*
 * Walks through a zip archive from its first byte, inflating one entry after another in pieces of
 * at most 64 KiB. isWhole() feeds these pieces to one outline per file, which keeps only the
 * beginning, the end and a count of rows, and then compares the results with what was expected.
 */
#include "runtime/sheets/archive.h"

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <map>
#include <string>

namespace sheets {

namespace {

constexpr std::string_view fileMark = "PK\3\4", endMark = "PK\5\6";
constexpr std::size_t fileHeadSize = 30, nameSizeAt = 26, extraSizeAt = 28, endSize = 22;

// The low byte comes first: 0x02 0x01 gives 2 + 256 = 258. The caller makes sure that both bytes
// exist.
std::size_t twoBytes(std::string_view bytes, std::size_t at) {
    return static_cast<unsigned char>(bytes[at]) + 256u * static_cast<unsigned char>(bytes[at + 1]);
}

/** Inflates what stands at the beginning of `packed`, and leaves the rest there. */
bool inflateNext(std::string_view& packed, const std::function<void(std::string_view)>& take) {
    z_stream stream{};
    // Negative window bits mean a bare deflate stream without zlib's own header, as zip entries
    // hold it.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
    stream.next_in = reinterpret_cast<const Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    std::string piece(1 << 16, '\0');
    int state = Z_OK;
    // Input that is cut off ends the loop too: inflate() then makes no progress and returns
    // Z_BUF_ERROR.
    while (state == Z_OK) {
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = static_cast<uInt>(piece.size());
        state = inflate(&stream, Z_NO_FLUSH);
        take(std::string_view(piece).substr(0, piece.size() - stream.avail_out));
    }
    // What zlib has not consumed begins right after this entry's data.
    packed.remove_prefix(packed.size() - stream.avail_in);
    inflateEnd(&stream);
    return state == Z_STREAM_END;
}

/** Keeps of an XML file what tells whether it is whole. */
class XmlOutline {
  public:
    void add(std::string_view piece) {
        if (head_.size() < kept) head_ += piece.substr(0, kept);
        // Only the last 5 characters of the old tail are searched again. So "</r" and "ow>" from
        // two pieces make one row, while a whole 6-character tag is never counted twice.
        const std::size_t counted = tail_.size() - std::min(tail_.size(), rowEnd.size() - 1);
        tail_ += piece;
        for (std::size_t at = counted; (at = tail_.find(rowEnd, at)) != tail_.npos; ++at) ++rows_;
        tail_.erase(0, tail_.size() - std::min(tail_.size(), kept));
    }
    bool isClosed() const {
        // The search starts at 1 to pass the declaration's own "<". For a root "<worksheet
        // xmlns=...>" the tail must end with "</worksheet>"; an empty file has no root and is not
        // closed.
        const std::size_t root = head_.find('<', 1);  // the declaration comes first
        if (root == head_.npos) return false;
        const std::string name = head_.substr(root + 1, head_.find_first_of(" >", root) - root - 1);
        return tail_.substr(0, tail_.find_last_not_of("\r\n") + 1).ends_with("</" + name + ">");
    }
    int rows() const { return rows_; }

  private:
    static constexpr std::size_t kept = 128;
    static constexpr std::string_view rowEnd = "</row>";
    std::string head_, tail_;
    int rows_ = 0;
};

}  // namespace

bool unpack(std::string_view archive, const std::function<void(std::string_view, std::string_view)>& take) {
    while (archive.starts_with(fileMark) && archive.size() >= fileHeadSize) {
        const std::string_view name = archive.substr(fileHeadSize, twoBytes(archive, nameSizeAt));
        // The lengths come from the archive and may reach past its end; the smaller size keeps the
        // view within it.
        archive.remove_prefix(std::min(archive.size(), fileHeadSize + name.size() + twoBytes(archive, extraSizeAt)));
        if (!inflateNext(archive, [&](std::string_view piece) { take(name, piece); })) return false;
    }
    // The loop stops at the directory behind the entries. The end record must be exactly the last
    // 22 bytes.
    return archive.size() >= endSize && archive.substr(archive.size() - endSize).starts_with(endMark);
}

bool isWhole(std::string_view archive, int rows) {
    std::map<std::string_view, XmlOutline> files;
    // unpack() has to run first to fill the map. A missing sheet is then added here as an empty
    // outline, which is not closed.
    return unpack(archive, [&](std::string_view file, std::string_view piece) { files[file].add(piece); }) &&
           files["xl/worksheets/sheet1.xml"].rows() == rows &&
           std::ranges::all_of(files, [](const auto& file) { return file.second.isClosed(); });
}

}  // namespace sheets
