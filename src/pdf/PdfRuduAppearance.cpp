#include <pdf/PdfRuduAppearance.h>
