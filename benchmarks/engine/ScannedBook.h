#pragma once

#include <array>
#include <engine/PDFDoc.h>
#include <openjpeg-2.5/openjpeg.h>
#include <QBuffer>

// Returns a page with lines of handwriting on paper, as a JPEG 2000 image.
inline QByteArray scannedPage(int width, int height)
{
    std::array<opj_image_cmptparm_t, 3> components = {};
    for (opj_image_cmptparm_t& component : components) {
        component.dx = component.dy = 1;
        component.w = OPJ_UINT32(width);
        component.h = OPJ_UINT32(height);
        component.prec = 8;
    }
    opj_image_t* const image = opj_image_create(OPJ_UINT32(components.size()), components.data(), OPJ_CLRSPC_SRGB);
    image->x1 = OPJ_UINT32(width);
    image->y1 = OPJ_UINT32(height);
    quint32 chance = 1;
    for (int pixel = 0; pixel < width * height; ++pixel) {
        chance = chance * 1664525 + 1013904223;
        const int x = pixel % width;
        const int y = pixel / width;
        const bool isInk = y % 60 < 25 && x * 7 % 60 < 30 && (x / 9 + y / 60) % 5 != 0;
        for (int i = 0; i < 3; ++i)
            image->comps[i].data[pixel] = (isInk ? 60 : 225 - 10 * i) + int(chance >> 28);
    }

    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tcp_numlayers = 1;
    parameters.tcp_rates[0] = 60; // compression ratio
    parameters.cp_disto_alloc = 1;
    parameters.tcp_mct = 1;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opj_stream_t* const stream = opj_stream_default_create(OPJ_FALSE);
    opj_stream_set_user_data(stream, &file, nullptr);
    opj_stream_set_write_function(stream, [](void* data, OPJ_SIZE_T size, void* file) {
        return OPJ_SIZE_T(static_cast<QBuffer*>(file)->write(static_cast<const char*>(data), qint64(size)));
    });
    opj_stream_set_seek_function(
        stream, [](OPJ_OFF_T place, void* file) { return OPJ_BOOL(static_cast<QBuffer*>(file)->seek(place)); });
    opj_stream_set_skip_function(stream, [](OPJ_OFF_T count, void* file) {
        auto* const buffer = static_cast<QBuffer*>(file);
        return buffer->seek(buffer->pos() + count) ? count : OPJ_OFF_T(-1);
    });
    opj_codec_t* const codec = opj_create_compress(OPJ_CODEC_JP2);
    if (!opj_setup_encoder(codec, &parameters, image) || !opj_start_compress(codec, image, stream)
        || !opj_encode(codec, stream) || !opj_end_compress(codec, stream))
        qFatal("The picture cannot be written.");
    opj_destroy_codec(codec);
    opj_stream_destroy(stream);
    opj_image_destroy(image);
    return file.data();
}

// Returns a PDF file with a JPEG 2000 image on each page, like the scanned books that large libraries publish.
inline QByteArray scannedBook(int pageCount)
{
    constexpr int width = 2000;
    constexpr int height = 2800;
    const QByteArray scan = scannedPage(width, height);
    const auto document = rudu::PDFDoc::create();
    for (int i = 0; i < pageCount; ++i) {
        rudu::Obj picture = document->createStream(scan);
        picture.put("Subtype", rudu::Name{"Image"});
        picture.put("Width", width);
        picture.put("Height", height);
        picture.put("Filter", rudu::Name{"JPXDecode"});
        const rudu::Page page = document->createPage({0, 0, 500, 700});
        page.obj().find("Resources").put("XObject", rudu::NewDict()).put("P", picture);
        page.obj().put("Contents", document->createStream("500 0 0 700 0 0 cm /P Do"));
        document->appendPage(page);
    }
    return document->saveToBuffer();
}
