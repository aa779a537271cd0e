#include "tests/content_folder.h"

const std::string SourceContentFolder = SOURCE_CONTENT_DIR, TestContentFolder = TEST_CONTENT_DIR;
