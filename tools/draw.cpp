#include <cstdio>
#include <cstdlib>
#include <exception>
#include <map>
#include <string>
#include <vector>

#include "tools/pictures/pictures.h"

// Arguments: FOLDER [KIND [WHICH]]. Without KIND pictures of a battle, else of all assets or scenes of this kind.
static int Draw(const std::vector<std::string>& arguments) {
    using namespace tools;
    static const std::map<std::string, int (*)(const std::string&)> Sheets = {
        {"widgets", TakeWidgetPictures}, {"maps", TakeMapPictures},         {"sights", TakeSightPictures},
        {"panels", TakePanelPictures},   {"controls", TakeControlPictures}, {"heroes", TakeHeroPictures},
        {"weapons", TakeWeaponPictures}, {"things", TakeThingPictures},     {"moves", TakeMovePictures},
        {"effects", TakeEffectPictures}, {"sounds", TakeSoundPictures},     {"welcome", TakeWelcomePicture},
        {"readme", TakeReadmePicture},
    };
    setenv("SDL_NO_SIGNAL_HANDLERS", "1", 0); // else SDL catches SIGINT, and Ctrl+C doesn't end the program
    if (arguments.size() == 1 && !arguments[0].starts_with("-")) return TakePictures(arguments[0]);
    const std::string which = arguments.size() > 2 ? arguments[2] : "";
    if (arguments.size() >= 2 && arguments[1] == "films") return TakeFilms(arguments[0], which);
    if (arguments.size() >= 2 && arguments[1] == "hud") return TakeHudPictures(arguments[0], which);
    if (arguments.size() >= 2 && arguments[1] == "modes") return TakeModePictures(arguments[0], which);
    if (arguments.size() == 2)
        if (auto sheet = Sheets.find(arguments[1]); sheet != Sheets.end()) return sheet->second(arguments[0]);
    std::string kinds;
    for (const auto& [kind, draw] : Sheets) kinds += kind + "|";
    std::fprintf(stderr, "./play pictures FOLDER [%sfilms|hud|modes]\n", kinds.c_str());
    return 2;
}

// Draws the game into image files, without a display.
int main(int count, char** arguments) {
    try {
        return Draw({arguments + 1, arguments + count});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
