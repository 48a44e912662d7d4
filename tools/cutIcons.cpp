#include <fstream>
#include <harfbuzz/hb-subset.h>
#include <iostream>
#include <regex>

// cutIcons FONT MAP TARGET: writes a subset of the font, because the complete font would take several megabytes of
// memory. The subset contains the characters that occur in the map as escape sequences, such as "\uf267".
int main(int, char** arguments)
{
    hb_subset_input_t* const wanted = hb_subset_input_create_or_fail();
    std::ifstream map(arguments[2]);
    const std::regex letter(R"(\\u([0-9a-f]{4}))");
    for (std::string line; std::getline(map, line);)
        for (std::sregex_iterator found(line.begin(), line.end(), letter), end; found != end; ++found)
            hb_set_add(hb_subset_input_unicode_set(wanted), hb_codepoint_t(std::stoul((*found)[1], nullptr, 16)));

    hb_blob_t* const file = hb_blob_create_from_file_or_fail(arguments[1]);
    hb_face_t* const font = hb_face_create(file, 0);
    hb_face_t* const subset = hb_subset_or_fail(font, wanted);
    if (!subset) {
        std::cerr << "Cannot create a subset of " << arguments[1] << ".\n";
        return 1;
    }
    hb_blob_t* const content = hb_face_reference_blob(subset);
    unsigned int length = 0;
    const char* const data = hb_blob_get_data(content, &length);
    std::ofstream(arguments[3], std::ios::binary).write(data, length);
    for (hb_blob_t* const blob : {content, file})
        hb_blob_destroy(blob);
    for (hb_face_t* const face : {subset, font})
        hb_face_destroy(face);
    hb_subset_input_destroy(wanted);
}
