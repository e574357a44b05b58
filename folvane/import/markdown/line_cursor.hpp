// A place in one line while its blocks are read. Tabs reach to every fourth column, and a container may take only a part
// of one.
#pragma once

#include "folvane/import/markdown/references.hpp"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

namespace folvane::import::markdown {

class LineCursor {
public:
    explicit LineCursor(std::string_view line)
        : line_(line)
    {
        look_ahead();
    }

    std::size_t indent() const { return visible_column_ - column_; }
    bool is_indented() const { return indent() >= 4; } // as indented code is
    bool is_blank() const { return visible_ == line_.size(); }
    char visible() const { return is_blank() ? '\0' : line_[visible_]; }
    std::size_t offset() const { return at_; }
    std::size_t visible_offset() const { return visible_; }
    std::string_view visible_rest() const { return line_.substr(visible_); }
    std::size_t column() const { return column_; }

    void skip_indent()
    {
        at_ = visible_;
        column_ = visible_column_;
        is_inside_tab_ = false;
    }
    void skip_columns(std::size_t count)
    {
        while (count > 0 && at_ < line_.size()) {
            auto taken = std::min(count, width());
            is_inside_tab_ = taken < width();
            if (!is_inside_tab_)
                ++at_;
            column_ += taken;
            count -= taken;
        }
        look_ahead();
    }
    // One blank behind a marker belongs to the marker.
    void skip_one_blank()
    {
        if (at_ < line_.size() && markdown::is_blank(line_[at_]))
            skip_columns(1);
    }

    void append_rest(std::string& text) const
    {
        auto rest = line_.substr(at_);
        if (is_inside_tab_) {
            text.append(width(), ' ');
            rest.remove_prefix(1);
        }
        text.append(rest).append(1, '\n');
    }

private:
    std::size_t width() const { return line_[at_] == '\t' ? 4 - column_ % 4 : 1; }
    void look_ahead()
    {
        visible_ = at_;
        visible_column_ = column_;
        for (; visible_ < line_.size() && markdown::is_blank(line_[visible_]); ++visible_)
            visible_column_ += line_[visible_] == '\t' ? 4 - visible_column_ % 4 : 1;
    }

    std::string_view line_;
    std::size_t at_ = 0, column_ = 0;
    bool is_inside_tab_ = false;
    std::size_t visible_ = 0, visible_column_ = 0; // the first character that is no blank
};

}
