/* A small path tracer for scenes that are given as distances: trace FOLDER WIDTH HEIGHT SAMPLES [SCENE …] */
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include "shapes.h"
#include "outfits.h"
#include "rooms.h"

typedef struct { const char *name; H (*map)(V); Set (*set)(void); } Scene;
#define SCENE(file, name) {file, name##_map, name##_set}
static const Scene scenes[] = {
  SCENE("suit", suit), SCENE("shirt", shirt), SCENE("sport", sport), SCENE("chinese", chinese), SCENE("chef", chef),
  SCENE("apron", apron), SCENE("beauty", beauty), SCENE("medical", medical), SCENE("workwear", workwear),
  SCENE("knit", knit),
  SCENE("fashion-men-blue-v3", fashion_men_blue), SCENE("fashion-men-cream-v3", fashion_men_cream),
  SCENE("fashion-men-black-v3", fashion_men_black), SCENE("fashion-men-sport-v3", fashion_men_sport),
  SCENE("fashion-men-plum-v3", fashion_men_plum), SCENE("fashion-women-red-v3", fashion_women_red),
  SCENE("fashion-women-denim-v3", fashion_women_denim), SCENE("fashion-women-black-v3", fashion_women_black),
  SCENE("fashion-women-sage-v3", fashion_women_sage), SCENE("fashion-women-lilac-v3", fashion_women_lilac),
};
static const Scene *scene;

/* Distances known beforehand, a cell of space each: a ray asks the scene itself only near its surfaces. */
enum { CELLS = 100 };
static const float cell = .2f;
static const V low = {-10, -6, -11};
static float known[CELLS][CELLS][CELLS];
static void learn(void) {
  #pragma omp parallel for
  for (int z = 0; z < CELLS; z++) for (int y = 0; y < CELLS; y++) for (int x = 0; x < CELLS; x++)
    known[z][y][x] = scene->map(add(low, mul(v(x + .5f, y + .5f, z + .5f), cell))).d - .87f * cell;
}
static float clear(V p) {
  V q = mul(sub(p, low), 1 / cell);
  unsigned x = (int)floorf(q.x), y = (int)floorf(q.y), z = (int)floorf(q.z);
  return x < CELLS && y < CELLS && z < CELLS ? known[z][y][x] : 0;
}

static __thread uint64_t seed;
I float rnd(void) {
  seed = seed * 6364136223846793005ULL + 1442695040888963407ULL;
  uint32_t x = ((seed >> 18) ^ seed) >> 27, r = seed >> 59;
  return (((x >> r) | (x << ((-r) & 31))) >> 8) * (1 / 16777216.f);
}

static V normal(V p, float e) {
  V k[4] = {{1, -1, -1}, {-1, -1, 1}, {-1, 1, -1}, {1, 1, 1}}, n = {0, 0, 0};
  for (int i = 0; i < 4; i++) n = add(n, mul(k[i], scene->map(add(p, mul(k[i], e))).d));
  return norm(n);
}
static float march(V o, V d, float most, int *m) {
  float t = .004f;
  for (int i = 0; i < 150 && t < most; i++) {
    V p = add(o, mul(d, t));
    float free = clear(p);
    if (free > .12f) { t += free; continue; }
    H h = scene->map(p);
    if (h.d < .0006f * (1 + t * .3f)) { *m = h.m; return t; }
    t += h.d * .92f;
  }
  return -1;
}
static V hemisphere(V n) {
  float a = 6.2831853f * rnd(), u = rnd(), r = sqrtf(u);
  V t = norm(fabsf(n.x) > .5f ? cross(n, v(0, 1, 0)) : cross(n, v(1, 0, 0))), b = cross(n, t);
  return add(add(mul(t, r * cosf(a)), mul(b, r * sinf(a))), mul(n, sqrtf(1 - u)));
}
static V ball(void) {
  float z = 2 * rnd() - 1, a = 6.2831853f * rnd(), r = sqrtf(1 - z * z);
  return v(r * cosf(a), r * sinf(a), z);
}

/* What a ray sees first: the filter below keeps its edges. */
typedef struct { V c, n; float d; } First;

static V trace(const Set *s, V o, V d, First *first) {
  V T = {1, 1, 1}, L = {0, 0, 0};
  int mirrored = 1;
  for (int b = 0; b < 5; b++) {
    int m = 0;
    float t = march(o, d, 80, &m);
    if (t < 0) {
      float up = cl(d.y * .5f + .5f, 0, 1);
      V light = add(mul(s->low, 1 - up), mul(s->sky, up)), way = sub(s->key, o);
      float lamp = s->keyr / len(way);
      if (mirrored && b > 0 && dot(d, norm(way)) > 1 - lamp * lamp * .5f) light = add(light, mul(s->keyc, .25f));
      L = add(L, mulv(T, light));
      if (!b) { first->c = add(first->c, v(1, 1, 1)); first->d += 80; }
      break;
    }
    V p = add(o, mul(d, t)), n = normal(p, .0008f * (1 + t * .2f));
    Mat M = material(m, p);
    if (!b) { first->c = add(first->c, M.c); first->n = add(first->n, n); first->d += t; }
    if (M.emit > 0) { L = add(L, mulv(T, mul(M.c, M.emit))); if (M.emit >= 1) break; }
    p = add(p, mul(n, .003f));
    if (rnd() < M.gloss * (.04f + .96f * powf(1 - cl(-dot(d, n), 0, 1), 5))) {
      d = norm(add(sub(d, mul(n, 2 * dot(d, n))), mul(ball(), M.rough)));
      if (dot(d, n) <= 0) break;
      o = p;
      mirrored = 1;
      continue;
    }
    V way = sub(add(s->key, mul(ball(), s->keyr)), p);
    float far = len(way), facing;
    way = mul(way, 1 / far);
    facing = dot(n, way);
    if (facing > 0 && march(p, way, far - .1f, &m) < 0)
      L = add(L, mulv(T, mul(mulv(M.c, s->keyc), facing * 60 / (far * far))));
    T = mulv(T, M.c);
    d = hemisphere(n);
    o = p;
    mirrored = 0;
    if (b > 1) {
      float goesOn = mx(T.x, mx(T.y, T.z));
      if (rnd() > goesOn) break;
      T = mul(T, 1 / goesOn);
    }
  }
  float most = mx(L.x, mx(L.y, L.z));
  return most == most ? (most > 6 ? mul(L, 6 / most) : L) : v(0, 0, 0);
}

static int draw(const char *file, int W, int Y, int samples) {
  size_t N = (size_t)W * Y;
  Set s = scene->set();
  learn();
  V *light = calloc(N, sizeof(V)), *other = calloc(N, sizeof(V));
  First *seen = calloc(N, sizeof(First));
  V f = norm(sub(s.at, s.eye)), r = norm(cross(f, v(0, 1, 0))), u = cross(r, f);
  float k = tanf(s.fov * .5f * 3.14159f / 180);

  #pragma omp parallel for schedule(dynamic, 1)
  for (int y = 0; y < Y; y++) for (int x = 0; x < W; x++) {
    size_t i = (size_t)y * W + x;
    seed = i * 9781237ULL + 12345;
    rnd();
    for (int q = 0; q < samples; q++) {
      float px = ((x + rnd()) / W * 2 - 1) * k * W / Y, py = (1 - (y + rnd()) / Y * 2) * k;
      V d = norm(add(f, add(mul(r, px), mul(u, py)))), o = s.eye;
      if (s.lens > 0) {
        V sharp = add(o, mul(d, s.focus / dot(d, f)));
        float a = 6.2831853f * rnd(), R = s.lens * sqrtf(rnd());
        o = add(o, add(mul(r, R * cosf(a)), mul(u, R * sinf(a))));
        d = norm(sub(sharp, o));
      }
      light[i] = add(light[i], trace(&s, o, d, &seen[i]));
    }
    float w = 1.f / samples;
    seen[i] = (First){mul(seen[i].c, w), mul(seen[i].n, w), seen[i].d * w};
    V c = seen[i].c, l = mul(light[i], w);
    light[i] = v(l.x / (c.x + .12f), l.y / (c.y + .12f), l.z / (c.z + .12f));
  }

  /* Smooths the light alone, never across an edge of colour, direction or depth. */
  float weights[3] = {.375f, .25f, .0625f};
  for (int round = 0; round < 4; round++) {
    int step = 1 << round;
    float allowed = .5f / step * mx(1, 8 / sqrtf(samples));
    #pragma omp parallel for
    for (int y = 0; y < Y; y++) for (int x = 0; x < W; x++) {
      size_t i = (size_t)y * W + x;
      V sum = {0, 0, 0};
      float total = 0;
      for (int j = -2; j <= 2; j++) for (int l = -2; l <= 2; l++) {
        int X = x + l * step, Z = y + j * step;
        if (X < 0 || Z < 0 || X >= W || Z >= Y) continue;
        size_t q = (size_t)Z * W + X;
        V dl = sub(light[q], light[i]), dn = sub(seen[q].n, seen[i].n), dc = sub(seen[q].c, seen[i].c);
        float dd = (seen[q].d - seen[i].d) / (.02f * seen[i].d * step + .01f);
        float far = dot(dl, dl) / (allowed * allowed) + dot(dn, dn) * 40 + dot(dc, dc) * 300 + dd * dd * .5f;
        float w = weights[abs(j)] * weights[abs(l)] * expf(-far);
        sum = add(sum, mul(light[q], w));
        total += w;
      }
      other[i] = mul(sum, 1 / total);
    }
    V *swap = light; light = other; other = swap;
  }

  /* A bitmap: rows from the bottom, blue first. */
  FILE *out = fopen(file, "wb");
  if (!out) return 1;
  int row = (W * 3 + 3) & ~3;
  uint32_t head[] = {54 + row * Y, 0, 54, 40, W, Y, 24 << 16 | 1, 0, row * Y, 2835, 2835, 0, 0};
  fputs("BM", out);
  fwrite(head, 4, 13, out);
  for (int y = Y - 1; y >= 0; y--) {
    uint8_t line[row];
    for (int x = 0; x < W; x++) {
      size_t i = (size_t)y * W + x;
      V c = mul(mulv(light[i], add(seen[i].c, v(.12f, .12f, .12f))), s.expo);
      float channels[3] = {c.z, c.y, c.x};
      for (int j = 0; j < 3; j++) {
        float e = mx(channels[j], 0);
        if (e > .6f) e = .6f + (1 - expf(-(e - .6f) / .4f)) * .4f;
        e = e <= .0031308f ? 12.92f * e : 1.055f * powf(e, 1 / 2.4f) - .055f;
        line[x * 3 + j] = cl(e, 0, 1) * 255 + .5f;
      }
    }
    fwrite(line, 1, row, out);
  }
  free(light); free(other); free(seen);
  return fclose(out);
}

int main(int count, char **given) {
  if (count < 5) return 1;
  int failed = 0;
  for (size_t i = 0; i < sizeof scenes / sizeof *scenes; i++) {
    scene = &scenes[i];
    int wanted = count == 5;
    for (int k = 5; k < count; k++) wanted |= !strcmp(given[k], scene->name);
    char file[1024];
    snprintf(file, sizeof file, "%s/%s.bmp", given[1], scene->name);
    if (wanted) failed |= draw(file, atoi(given[2]), atoi(given[3]), atoi(given[4]));
  }
  return failed;
}
