#include "gallery.h"

Application* makeApplication() {
    static Gallery* gallery = new Gallery;
    return gallery;
}
