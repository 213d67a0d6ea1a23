#pragma once

#include "tvlmain/compositing/compositing.h"
