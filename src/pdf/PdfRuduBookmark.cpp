#include <pdf/PdfRuduBookmark.h>
