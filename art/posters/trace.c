/* Draws the subjects of the posters as bitmaps: trace FOLDER SAMPLES SHARE [NAME …], each picture SHARE of its full size. */
#include "../presets/tracer/shapes.h"
#include "../presets/tracer/materials.h"
#include "../presets/tracer/scene.h"
#include "../presets/tracer/rays.h"
#include "../presets/tracer/picture.h"

#include "../presets/rooms/room.h"
#include "../presets/rooms/plants.h"
#include "../presets/rooms/furniture.h"
#include "../presets/rooms/things.h"
#include "../presets/rooms/food.h"

#include "stage.h"
#include "scenes.h"

static const struct { const char *name; void (*build)(int second); } subjects[] = {
  {"fruit", fruit}, {"bakery", bakedGoods}, {"care", care}, {"meal", hotMeal}, {"drinks", drinks}, {"gifts", gifts},
};
/* The upright ones are for posters, which come in sets: they have both arrangements. */
static const struct { const char *name; int width, height; } formats[] = {
  {"1x1", 1080, 1080}, {"3x4", 1080, 1440}, {"9x16", 1080, 1920},
  {"4x3", 1200, 900}, {"16x9", 1280, 720}, {"235x100", 1200, 511},
};

int main(int count, char **given) {
  if (count < 4) return 1;
  float share = atof(given[3]);
  EACH(i, COUNT(subjects)) EACH(k, COUNT(formats)) EACH(second, k < 3 ? 2 : 1) {
    char name[64], file[1024];
    snprintf(name, sizeof name, "%s-%s%s", subjects[i].name, formats[k].name, second ? "-b" : "");
    int wanted = count == 4;
    for (int n = 4; n < count; n++) wanted |= !strncmp(name, given[n], strlen(given[n]));
    if (!wanted) continue;
    scene.count = scene.lightCount = 0;
    here = moved(v(0, 0, 0));
    seed = 1;
    int width = formats[k].width * share, height = formats[k].height * share;
    aspect = (float)width / height;
    subjects[i].build(second);
    snprintf(file, sizeof file, "%s/%s.bmp", given[1], name);
    if (draw(file, width, height, atoi(given[2]))) return 1;
    puts(name);
    fflush(stdout);
  }
}
