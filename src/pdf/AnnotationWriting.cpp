#include <pdf/AnnotationWriting.h>
