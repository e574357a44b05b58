// See tbb/task_group.h.
#pragma once

#include "../../tbb/parallel_for.h"
