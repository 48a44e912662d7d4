#pragma once

#include <mupdf/fitz.h>
#include <mupdf/pdf.h>

// The engine uses the API of MuPDF 1.25 (Debian 13). These definitions make it work with MuPDF 1.21 (Debian 12), where
// some functions have fewer parameters.
#if FZ_VERSION_MINOR < 25

constexpr auto FZ_ERROR_SYSTEM = FZ_ERROR_MEMORY;

inline fz_buffer* fz_compress_ccitt_fax_g4(
    fz_context* context, const unsigned char* dots, int width, int height, std::ptrdiff_t)
{
    return fz_compress_ccitt_fax_g4(context, dots, width, height);
}

inline void pdf_print_encrypted_obj(fz_context* context, fz_output* output, pdf_obj* object, int isTight, int isAscii,
    pdf_crypt* crypt, int number, int generation, int*)
{
    pdf_print_encrypted_obj(context, output, object, isTight, isAscii, crypt, number, generation);
}

inline pdf_processor* pdf_new_run_processor(fz_context* context, pdf_document*, fz_device* device, fz_matrix transform,
    int, const char* usage, pdf_gstate* state, fz_default_colorspaces* colors, fz_cookie* cookie)
{
    return pdf_new_run_processor(context, device, transform, usage, state, colors, cookie);
}

inline void pdf_process_contents(fz_context* context, pdf_processor* processor, pdf_document* pdf, pdf_obj* resources,
    pdf_obj* content, fz_cookie* cookie, pdf_obj**)
{
    pdf_process_contents(context, processor, pdf, resources, content, cookie);
}

inline fz_compressed_buffer* fz_new_compressed_buffer(fz_context* context)
{
    return fz_malloc_struct(context, fz_compressed_buffer);
}

inline void completeProcessor(pdf_processor&) { }
inline void restoreLegacyMetrics(fz_text_span&) { }

#else

void completeProcessor(pdf_processor& processor); // without this, custom processors get no images and crash
void restoreLegacyMetrics(fz_text_span& span); // sets the values that MuPDF 1.21 uses to extract text

#endif
