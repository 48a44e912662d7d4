#include <pdf/MeasureWriting.h>
