// The definitions of everything that headers declare with RECORDED. A new header with such declarations is added to
// this list; where it is missing, the linker names the variables that nobody defined.

#define DEFINE_RECORDED_DATA

#include "base/recorded.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
