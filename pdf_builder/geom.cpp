#include "pdf_builder/geom.hpp"
