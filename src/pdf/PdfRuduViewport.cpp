#include <pdf/PdfRuduViewport.h>
