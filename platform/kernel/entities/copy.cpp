#include "platform/kernel/entities/copy.h"
