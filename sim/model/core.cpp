#include "sim/model/component_list.h"
