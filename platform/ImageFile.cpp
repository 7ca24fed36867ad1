/*
 * Turns JPEG and PNG files in memory into rows of blue, green and red bytes and back, with libjpeg
 * and libpng. The JPEG functions wrap Decode and Encode, where each library error jumps back to a
 * setjmp and becomes false; strings are touched only outside these two. The PNG functions use
 * libpng's simplified interface, which reports errors by its return value. The encoders and
 * DecodePng change their output only on success, while DecodeJpeg may leave some rows written.
 */
#include "platform/ImageFile.h"

#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <jpeglib.h>
#include <png.h>

namespace platform {

namespace {

// The JPEG library reports errors by calling back and must not be returned to. Warnings are errors here: they mean that
// the file is cut or damaged.
struct JpegErrors : jpeg_error_mgr {
    jmp_buf escape;

    JpegErrors() {
        // Fills in all the default callbacks, so it must run before the three below are replaced.
        jpeg_std_error(this);
        error_exit = Leave;
        emit_message = [](j_common_ptr common, int level) {
            // Negative levels are warnings; the others are mere trace messages.
            if (level < 0) Leave(common);
        };
        output_message = [](j_common_ptr) {};
    }
    [[noreturn]] static void Leave(j_common_ptr common) {
        // The library knows only the base struct, and the cast leads back to the jump target. The
        // function that called setjmp must still be running.
        std::longjmp(static_cast<JpegErrors*>(common->err)->escape, 1);
    }
};

// Between setjmp and longjmp no object with a destructor may live, so each of the three jobs is a function of plain
// data.
bool Decode(std::span<const std::byte> file, JpegHeader& header, const PictureView* out) {
    JpegErrors errors;
    jpeg_decompress_struct jpeg;
    jpeg.err = &errors;
    // Answers 0 at first and 1 when Leave jumps here, with whatever the library had allocated
    // still to be freed.
    if (setjmp(errors.escape)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&jpeg, TRUE);
    // A block of 8 x 8 pixels takes a bit at least. Who claims more pixels than that shall not cost the memory for
    // them.
    if (uint64_t{jpeg.image_width} * jpeg.image_height / (8 * 64) > file.size())
        errors.Leave(reinterpret_cast<j_common_ptr>(&jpeg));
    // Reached only by sizes that the file can hold: 4096 x 4096 pixels need at least 32768 bytes.
    header = {jpeg.image_width, jpeg.image_height, static_cast<uint32_t>(jpeg.num_components)};
    if (out) {
        if (out->width != header.width || out->height != header.height || out->channels != 3)
            errors.Leave(reinterpret_cast<j_common_ptr>(&jpeg));
        // Takes effect only between reading the header and starting. Grey pictures are widened to
        // three channels by it as well, which is why out must have three whatever the header says.
        jpeg.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            JSAMPROW row = reinterpret_cast<JSAMPROW>(out->bits + jpeg.output_scanline * out->pitch);
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_decompress(&jpeg);
    }
    jpeg_destroy_decompress(&jpeg);
    return true;
}

bool Encode(const PictureView& picture, int quality, unsigned char** bytes, unsigned long* size) {
    JpegErrors errors;
    jpeg_compress_struct jpeg;
    jpeg.err = &errors;
    if (setjmp(errors.escape)) {
        jpeg_destroy_compress(&jpeg);
        return false;
    }
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, bytes, size);
    jpeg.image_width = picture.width;
    jpeg.image_height = picture.height;
    jpeg.input_components = static_cast<int>(picture.channels);
    // With BGRX the library steps over the fourth byte.
    jpeg.in_color_space = picture.channels == 4 ? JCS_EXT_BGRX : JCS_EXT_BGR;
    // The defaults depend on the colour space set above and would overwrite a quality set earlier,
    // so these lines keep their order.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW row = reinterpret_cast<JSAMPROW>(picture.bits + jpeg.next_scanline * picture.pitch);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    // Writes the last bytes and stores the buffer's final address and size, so the caller may read
    // them only after success.
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    return true;
}

bool IsDrawable(const PictureView& picture) {
    // Other channel counts have to be stopped here, since both encoders treat whatever is not 4 as
    // 3.
    return picture.width && picture.height && (picture.channels == 3 || picture.channels == 4);
}

}  // namespace

bool ReadJpegHeader(std::span<const std::byte> file, JpegHeader& out) {
    return Decode(file, out, nullptr);
}

bool DecodeJpeg(std::span<const std::byte> file, const PictureView& out) {
    JpegHeader header;
    return Decode(file, header, &out);
}

bool EncodeJpeg(const PictureView& picture, int quality, std::string& out) {
    if (!IsDrawable(picture)) return false;
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    const bool done = Encode(picture, quality, &bytes, &size);
    if (done) out.assign(reinterpret_cast<const char*>(bytes), size);
    std::free(bytes);
    return done;
}

bool DecodePng(std::span<const std::byte> file, Picture& out) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return false;
    const bool hasAlpha = png.format & PNG_FORMAT_FLAG_ALPHA;
    // Until here the format described the file; changing it asks libpng to convert grey, palette
    // and 16-bit pictures to 8 bits a channel. PNG_IMAGE_SIZE reads it too, so it comes first: 3 x
    // 2 pixels with alpha take 24 bytes.
    png.format = hasAlpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
    Picture picture{png.width, png.height, hasAlpha ? 4u : 3u, {}};
    picture.bits.resize(PNG_IMAGE_SIZE(png));
    if (!png_image_finish_read(&png, nullptr, picture.bits.data(), 0, nullptr)) return false;
    out = std::move(picture);
    return true;
}

bool EncodePng(const PictureView& picture, std::string& out) {
    if (!IsDrawable(picture)) return false;
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = picture.width;
    png.height = picture.height;
    png.format = picture.channels == 4 ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
    const auto stride = static_cast<png_int_32>(picture.pitch);
    // An upper bound for the compressed file, so one write is enough. The call then puts the true
    // length into size, and the string is cut to it.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    std::string bytes(size, '\0');
    if (!png_image_write_to_memory(&png, bytes.data(), &size, 0, picture.bits, stride, nullptr)) return false;
    bytes.resize(size);
    out = std::move(bytes);
    return true;
}

}  // namespace platform
