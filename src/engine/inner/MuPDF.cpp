#include <engine/inner/MuPDF.h>

#if FZ_VERSION_MINOR >= 25

void completeProcessor(pdf_processor& processor)
{
    processor.requirements = PDF_PROCESSOR_REQUIRES_DECODED_IMAGES;
    processor.push_resources = [](fz_context*, pdf_processor*, pdf_obj*) { };
    processor.pop_resources = [](fz_context*, pdf_processor*) -> pdf_obj* { return nullptr; };
}

#endif
