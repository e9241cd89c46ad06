/* Draws the presets as bitmaps with a small path tracer: trace FOLDER WIDTH HEIGHT SAMPLES [PRESET …] */
#include "tracer/shapes.h"
#include "tracer/materials.h"
#include "tracer/scene.h"
#include "tracer/rays.h"
#include "tracer/picture.h"

#include "outfits/person.h"
#include "outfits/trades.h"
#include "outfits/fashion.h"

#include "rooms/room.h"
#include "rooms/plants.h"
#include "rooms/furniture.h"
#include "rooms/things.h"
#include "rooms/everyday.h"
#include "rooms/food.h"
#include "rooms/care.h"
#include "rooms/shops.h"

static const struct { const char *id; void (*build)(void); } presets[] = {
  {"suit", suit}, {"shirt", casualShirt}, {"sport", sport}, {"chinese", chinese}, {"chef", chef}, {"apron", apron},
  {"beauty", beauty}, {"medical", medical}, {"workwear", workwear}, {"knit", knit},
  {"fashion-men-blue-v3", menBlue}, {"fashion-men-cream-v3", menCream}, {"fashion-men-black-v3", menBlack},
  {"fashion-men-sport-v3", menSport}, {"fashion-men-plum-v3", menPlum},
  {"fashion-women-red-v3", womenRed}, {"fashion-women-denim-v3", womenDenim}, {"fashion-women-black-v3", womenBlack},
  {"fashion-women-sage-v3", womenSage}, {"fashion-women-lilac-v3", womenLilac},
  {"office", office}, {"studio", studio}, {"home", home}, {"hotel", hotel},
  {"restaurant", restaurant}, {"cafe", cafe}, {"bakery", bakery}, {"tea", tea},
  {"salon", salon}, {"clinic", clinic}, {"education", education}, {"gym", gym},
  {"street", street}, {"retail", retail}, {"auto", garage}, {"flowers", flowers},
};

static int render(const char *id, const char *folder, int width, int height, int samples) {
  EACH(i, COUNT(presets)) {
    if (strcmp(id, presets[i].id)) continue;
    scene.count = scene.lightCount = 0;
    here = moved(v(0, 0, 0));
    seed = 1;
    presets[i].build();
    char file[1024];
    snprintf(file, sizeof file, "%s/%s.bmp", folder, id);
    return draw(file, width, height, samples);
  }
  return 1;
}

int main(int count, char **given) {
  if (count < 5) return 1;
  EACH(i, count > 5 ? count - 5 : COUNT(presets)) {
    const char *id = count > 5 ? given[5 + i] : presets[i].id;
    if (!render(id, given[1], atoi(given[2]), atoi(given[3]), atoi(given[4]))) continue;
    fprintf(stderr, "Could not draw %s.\n", id);
    return 1;
  }
}
