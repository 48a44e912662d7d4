#include <pdf/PdfRuduPage.h>
