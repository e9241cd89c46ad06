/* From a scene to a bitmap: follows paths of light, smooths what they bring, and writes it down. */
#include <stdio.h>

/* What a pixel sees first (colour, direction, depth): the smoothing keeps its edges. */
typedef struct { V c, n; float d; } First;

/* Whether the way from `p` to the sun leads through one of six panes. */
I int throughPanes(V p, V way) {
  V q = add(p, mul(way, (-2.6f - p.x) / way.x));
  float across = (q.z - 1.1f) / .85f, up = (q.y - 1.2f) / 1.15f;
  return across > 0 && across < 3 && up > 0 && up < 2 && fract(across) > .09f && fract(up) > .06f;
}
/* What the lights give to a point. Those that add little to the picture are asked only now and then. */
static V lightAt(V p, V n, V share) {
  V sum = {0};
  EACH(i, scene.lightCount) {
    const Light *l = &scene.lights[i];
    V way = sub(add(l->at, mul(anyWay(), l->r)), p);
    float far = len(way);
    way = mul(way, 1 / far);
    V gift = mul(mulv(share, l->c), dot(n, way) / (far * far + .04f));
    float chance = mn(most(gift) * 8, 1);
    if (rnd() >= chance || (l->panes && !throughPanes(p, way)) || cast(p, way, far, 1).face) continue;
    sum = add(sum, mul(gift, 1 / chance));
  }
  return sum;
}

/* `choice` decides whether the first surface mirrors: spread evenly over a pixel's paths, it leaves no speckles. */
static V follow(V o, V d, float choice, First *first) {
  V share = {1, 1, 1}, sum = {0};
  EACH(bounce, 6) {
    Hit hit = cast(o, d, 200, 0);
    if (!hit.face) {
      sum = add(sum, mulv(share, mix(scene.ground, scene.sky, d.y * .5f + .5f)));
      break;
    }
    V p = add(o, mul(d, hit.t)), n = normalAt(hit.face, p);
    Surface s = surface(materialAt(hit.face, p), p);
    if (!bounce) *first = (First){add(first->c, s.c), add(first->n, n), first->d + hit.t};
    sum = add(sum, mulv(share, mul(s.c, bounce ? mn(s.emit, 1.2f) : s.emit)));
    if (s.emit >= 1) break;
    o = add(p, mul(n, hit.face->kind == Figure ? .005f : .0015f));
    if (bounce) choice = rnd();
    float gleam = s.gloss * (.04f + .96f * powf(1 - cl(-dot(d, n), 0, 1), 5));
    if (choice < s.metal + (1 - s.metal) * gleam) {
      if (choice < s.metal) share = mulv(share, s.c);
      d = norm(add(sub(d, mul(n, 2 * dot(d, n))), mul(anyWay(), s.rough)));
      if (dot(d, n) < 0) d = sub(d, mul(n, 2 * dot(d, n)));
      continue;
    }
    share = mulv(share, s.c);
    sum = add(sum, lightAt(o, n, share));
    d = norm(add(n, mul(anyWay(), .999f)));
    if (bounce) {
      if (rnd() >= most(share)) break;
      share = mul(share, 1 / mn(most(share), 1));
    }
  }
  return most(sum) > 3 ? mul(sum, 3 / most(sum)) : sum;
}

/* The light is kept apart from the colour that it falls on, so that patterns stay sharp. */
I V tint(First seen) { return add(seen.c, v(.12f, .12f, .12f)); }

static void expose(V *light, First *seen, int width, int height, int samples) {
  V right = norm(cross(sub(scene.at, scene.eye), v(0, 1, 0)));
  float pixel = scene.height / height;
  #pragma omp parallel for schedule(dynamic, 1)
  for (int y = 0; y < height; y++) EACH(x, width) {
    int i = y * width + x;
    V sum = {0};
    First first = {0};
    seed = i * 9781237ULL + 12345;
    rnd();
    EACH(sample, samples) {
      V aim = add(scene.at, mul(right, (x + fract(sample * .7548777f) - width / 2.f) * pixel));
      aim.y += (y + fract(sample * .5698403f) - height / 2.f) * pixel;
      sum = add(sum, follow(scene.eye, norm(sub(aim, scene.eye)), (sample + rnd()) / samples, &first));
    }
    float w = 1.f / samples;
    seen[i] = (First){mul(first.c, w), mul(first.n, w), first.d * w};
    light[i] = mulv(mul(sum, w), inverse(tint(seen[i])));
  }
}

/* One round of smoothing between pixels `step` apart, never across an edge of colour, direction or depth. */
static void smooth(V *to, const V *light, const First *seen, int width, int height, int step, float allowed) {
  static const float weights[] = {.375f, .25f, .0625f};
  #pragma omp parallel for
  for (int y = 0; y < height; y++) EACH(x, width) {
    int i = y * width + x;
    V sum = {0};
    float total = 0;
    for (int j = -2; j <= 2; j++) for (int k = -2; k <= 2; k++) {
      int X = x + k * step, Y = y + j * step, q = Y * width + X;
      if (X < 0 || Y < 0 || X >= width || Y >= height) continue;
      V dl = sub(light[q], light[i]), dn = sub(seen[q].n, seen[i].n), dc = sub(seen[q].c, seen[i].c);
      float dd = (seen[q].d - seen[i].d) / (.01f * seen[i].d * step + .01f);
      float far = dot(dl, dl) / (allowed * allowed) + dot(dn, dn) * 30 + dot(dc, dc) * 100 + dd * dd * .5f;
      float w = weights[abs(j)] * weights[abs(k)] * expf(-far);
      sum = add(sum, mul(light[q], w));
      total += w;
    }
    to[i] = mul(sum, 1 / total);
  }
}

/* Bright light rolls off towards white instead of being cut. */
I int shade(float e) {
  if (e > .6f) e = 1 - .4f * expf((.6f - e) / .4f);
  e = e <= .0031308f ? 12.92f * e : 1.055f * powf(e, 1 / 2.4f) - .055f;
  return cl(e, 0, 1) * 255 + .5f;
}

/* Returns 0 when the bitmap is written. */
static int draw(const char *file, int width, int height, int samples) {
  FILE *out = fopen(file, "wb");
  if (!out) return 1;
  V *light = calloc(width * height, sizeof(V)), *other = calloc(width * height, sizeof(V));
  First *seen = calloc(width * height, sizeof(First));
  prepare();
  expose(light, seen, width, height, samples);
  for (int step = 1; step <= 8; step *= 2) {
    smooth(other, light, seen, width, height, step, 3 / sqrtf(samples) / step);
    memcpy(light, other, width * height * sizeof(V));
  }

  /* Rows from the bottom, blue first, each filled up to a multiple of four bytes. */
  int row = (width * 3 + 3) & ~3;
  uint32_t head[] = {54 + row * height, 0, 54, 40, width, height, 24 << 16 | 1, 0, row * height, 2835, 2835, 0, 0};
  fputs("BM", out);
  fwrite(head, sizeof head, 1, out);
  EACH(y, height) {
    EACH(x, width) {
      V c = mulv(light[y * width + x], tint(seen[y * width + x]));
      fwrite((uint8_t[]){shade(c.z), shade(c.y), shade(c.x)}, 3, 1, out);
    }
    EACH(i, row - width * 3) fputc(0, out);
  }
  free(light);
  free(other);
  free(seen);
  return fclose(out);
}
