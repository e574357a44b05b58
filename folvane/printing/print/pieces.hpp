// A book that is too long for the machine's memory is set a few chapters at a time.
#pragma once

#include "folvane/render/pdf.hpp"

namespace folvane::print {

// Front matter never begins a piece, and no piece is without body matter. One piece: the book can be set whole.
std::vector<render::pdf::Piece> plan_pieces(ir::Book const& book, std::uint64_t memory);

// Keeps what balancing has found for each piece from one setting to the next.
class BookInPieces {
public:
    using Inputs = render::pdf::SettingInputs;
    using Setting = render::pdf::Setting;

    explicit BookInPieces(std::vector<render::pdf::Piece> plan);

    Result<Setting> set_and_balance(Inputs const& inputs); // begins anew
    Result<Setting> settle_contents(Inputs const& inputs, Setting setting); // the first piece can't see the pages of the others
    Result<Setting> set_again(Inputs const& inputs); // as balanced as it is, in other colours for one

private:
    Result<Setting> set(Inputs const& inputs, std::vector<render::LayoutFixes>& fixes, bool balancing) const;

    std::vector<render::pdf::Piece> plan_;
    std::vector<render::LayoutFixes> fixes_;
};

}
