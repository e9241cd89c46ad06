/* Tells what of an outfit's picture is the person: silhouettes WIDTH HEIGHT PRESET writes a byte a pixel, top row first. */
#define main drawPresets
#include "trace.c"
#undef main

int main(int count, char **given) {
  if (count < 4) return 1;
  int width = atoi(given[1]), height = atoi(given[2]);
  here = moved(v(0, 0, 0));
  EACH(i, COUNT(presets)) if (!strcmp(given[3], presets[i].id)) presets[i].build();
  if (!scene.figure) return 1;
  prepare();
  V right = norm(cross(sub(scene.at, scene.eye), v(0, 1, 0)));
  float pixel = scene.height / height;
  EACH(y, height) EACH(x, width) {
    V aim = add(scene.at, mul(right, (x + .5f - width / 2.f) * pixel));
    aim.y += (height / 2.f - y - .5f) * pixel;
    Hit hit = cast(scene.eye, norm(sub(aim, scene.eye)), 200, 0);
    putchar(hit.face && hit.face->kind == Figure ? 255 : 0);
  }
}
