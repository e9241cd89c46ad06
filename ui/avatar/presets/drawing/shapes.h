/* Distances to shapes, in the units of the scenes: a person is about eight units tall. */
#include <math.h>

typedef struct { float x, y, z; } V;
#define I static inline __attribute__((always_inline))

I V v(float x, float y, float z) { return (V){x, y, z}; }
I V add(V a, V b) { return v(a.x + b.x, a.y + b.y, a.z + b.z); }
I V sub(V a, V b) { return v(a.x - b.x, a.y - b.y, a.z - b.z); }
I V mul(V a, float s) { return v(a.x * s, a.y * s, a.z * s); }
I V mulv(V a, V b) { return v(a.x * b.x, a.y * b.y, a.z * b.z); }
I float dot(V a, V b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
I float len(V a) { return sqrtf(dot(a, a)); }
I V norm(V a) { return mul(a, 1 / (len(a) + 1e-12f)); }
I V cross(V a, V b) { return v(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x); }

I float mn(float a, float b) { return a < b ? a : b; }
I float mx(float a, float b) { return a > b ? a : b; }
I float cl(float a, float low, float high) { return mn(mx(a, low), high); }
/* Joins and cuts with a rounded seam of width k. */
I float smin(float a, float b, float k) { float h = mx(k - fabsf(a - b), 0) / k; return mn(a, b) - h * h * k * .25f; }
I float smax(float a, float b, float k) { return -smin(-a, -b, k); }
I float wave(float a) { return .5f + .5f * sinf(a); }
/* The nearest of copies that stand `step` apart, numbered from `first` to `last`. */
I float copies(float x, float step, int first, int last) { return x - step * cl(roundf(x / step), first, last); }

I V rx(V p, float a) { float c = cosf(a), s = sinf(a); return v(p.x, c * p.y - s * p.z, s * p.y + c * p.z); }
I V ry(V p, float a) { float c = cosf(a), s = sinf(a); return v(c * p.x + s * p.z, p.y, -s * p.x + c * p.z); }
I V rz(V p, float a) { float c = cosf(a), s = sinf(a); return v(c * p.x - s * p.y, s * p.x + c * p.y, p.z); }
/* Seen from the front, what stood upright lies with its axis towards the viewer. */
I V facing(V p) { return v(p.x, p.z, p.y); }

I float sphere(V p, float r) { return len(p) - r; }
I float ell(V p, V r) {
  float k0 = len(v(p.x / r.x, p.y / r.y, p.z / r.z));
  float k1 = len(v(p.x / (r.x * r.x), p.y / (r.y * r.y), p.z / (r.z * r.z)));
  return k0 * (k0 - 1) / (k1 + 1e-9f);
}
/* Half sizes `b`, corners rounded by `r`. */
I float box(V p, V b, float r) {
  V q = v(fabsf(p.x) - b.x + r, fabsf(p.y) - b.y + r, fabsf(p.z) - b.z + r);
  return len(v(mx(q.x, 0), mx(q.y, 0), mx(q.z, 0))) + mn(mx(q.x, mx(q.y, q.z)), 0) - r;
}
I float corner(float a, float b, float r) {
  return mn(mx(a, b), 0) + sqrtf(mx(a, 0) * mx(a, 0) + mx(b, 0) * mx(b, 0)) - r;
}
/* Upright, `h` is half its height. */
I float cyl(V p, float R, float h, float r) {
  return corner(sqrtf(p.x * p.x + p.z * p.z) - R + r, fabsf(p.y) - h + r, r);
}
/* Upright, with the radius r1 at its foot and r2 at its top. */
I float cone(V p, float r1, float r2, float h, float r) {
  float t = cl((p.y + h) / (2 * h), 0, 1), slope = (r2 - r1) / (2 * h);
  float side = (sqrtf(p.x * p.x + p.z * p.z) - r1 - (r2 - r1) * t + r) / sqrtf(1 + slope * slope);
  return corner(side, fabsf(p.y) - h + r, r);
}
I float torus(V p, float R, float r) {
  float q = sqrtf(p.x * p.x + p.z * p.z) - R;
  return sqrtf(q * q + p.y * p.y) - r;
}
I float cap(V p, V a, V b, float r) {
  V pa = sub(p, a), ba = sub(b, a);
  return len(sub(pa, mul(ba, cl(dot(pa, ba) / dot(ba, ba), 0, 1)))) - r;
}

/* Flat shapes, for what is cut out of cloth. */
I float flatBox(float x, float y, float w, float h, float r) { return corner(fabsf(x) - w + r, fabsf(y) - h + r, r); }
I float flatLine(float x, float y, float ax, float ay, float bx, float by) {
  float ux = bx - ax, uy = by - ay, t = cl(((x - ax) * ux + (y - ay) * uy) / (ux * ux + uy * uy), 0, 1);
  return hypotf(x - ax - ux * t, y - ay - uy * t);
}
/* How far a point lies to the right of the way from a to b. */
I float rightOf(float x, float y, float ax, float ay, float bx, float by) {
  float ux = bx - ax, uy = by - ay;
  return ((x - ax) * uy - (y - ay) * ux) / hypotf(ux, uy);
}

/* What a surface is like: colour, how much it mirrors and how dully, and its own light. */
typedef struct { V c; float gloss, rough, emit; } Mat;
/* The camera, one big lamp, and the light of sky and ground. */
typedef struct { V eye, at; float fov, lens, focus; V key, keyc; float keyr; V sky, low; float expo; } Set;

/* The nearest surface. Its material is a finish with a colour: SATIN(0xB4513F). */
typedef struct { float d; int m; } H;
#define U(distance, material) do { float _d = (distance); if (_d < h.d) { h.d = _d; h.m = (material); } } while (0)
#define PLAIN(c) (c)
#define CLOTH(c) (1 << 24 | (c))
#define SATIN(c) (2 << 24 | (c))
#define SHINY(c) (3 << 24 | (c))
#define SKIN(c) (4 << 24 | (c))
#define HAIR(c) (5 << 24 | (c))
/* Shines by itself, from faintly to as bright as a lamp. */
#define SCREEN(c) (6 << 24 | (c))
#define LAMP(c) (7 << 24 | (c))

static const float finishes[8][3] = {
  {0, 1, 0}, {.12f, .6f, 0}, {.45f, .25f, 0}, {1, .06f, 0}, {.35f, .35f, 0}, {.6f, .35f, 0}, {0, 0, .9f}, {0, 0, 2.4f},
};

I float linear(int s) { float c = s / 255.f; return c <= .04045f ? c / 12.92f : powf((c + .055f) / 1.055f, 2.4f); }
I Mat material(int m, V p) {
  const float *f = finishes[m >> 24];
  Mat a = {v(linear(m >> 16 & 255), linear(m >> 8 & 255), linear(m & 255)), f[0], f[1], f[2]};
  /* Cheeks. */
  float blush = .3f - hypotf(fabsf(p.x) - .5f, p.y - 2.42f);
  if (m >> 24 == 4 && blush > 0 && p.z > .3f) a.c = mulv(a.c, v(1, 1 - .5f * blush, 1 - .4f * blush));
  return a;
}
