/*
 * Ties the type number of ValidModes to the function that makes one.
 */
#include "client/anim/ValidModes.h"

static const DataClass validModes(ValidModes::Type, NewDataObject<ValidModes>);
