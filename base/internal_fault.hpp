// A mistake of our own, no matter of the book or its author. It is thrown where the mistake shows and caught once,
// where a request or a thread begins, so that an open window with unsaved words lives on.
#pragma once

#include <stdexcept>

namespace folvane {

class InternalFault : public std::logic_error {
public:
    using std::logic_error::logic_error;
};

}
