/* Points, chance, and distances to shapes. */
#include <math.h>
#include <stdint.h>

typedef struct { float x, y, z; } V;
#define PI 3.14159265f
#define I static inline __attribute__((always_inline))

I V v(float x, float y, float z) { return (V){x, y, z}; }
I V add(V a, V b) { return v(a.x + b.x, a.y + b.y, a.z + b.z); }
I V sub(V a, V b) { return v(a.x - b.x, a.y - b.y, a.z - b.z); }
I V mul(V a, float s) { return v(a.x * s, a.y * s, a.z * s); }
I V mulv(V a, V b) { return v(a.x * b.x, a.y * b.y, a.z * b.z); }
I float dot(V a, V b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
I float hypot2(float x, float y) { return sqrtf(x * x + y * y); }
I float len(V a) { return sqrtf(dot(a, a)); }
I V norm(V a) { return mul(a, 1 / (len(a) + 1e-12f)); }
I V cross(V a, V b) { return v(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x); }
I V mix(V a, V b, float t) { return add(a, mul(sub(b, a), t)); }

I float mn(float a, float b) { return a < b ? a : b; }
I float mx(float a, float b) { return a > b ? a : b; }
I float cl(float a, float low, float high) { return mn(mx(a, low), high); }
/* Joins and cuts with a rounded seam of width k. */
I float smin(float a, float b, float k) { float h = mx(k - fabsf(a - b), 0) / k; return mn(a, b) - h * h * k * .25f; }
I float smax(float a, float b, float k) { return -smin(-a, -b, k); }
I float most(V a) { return mx(a.x, mx(a.y, a.z)); }
I float fract(float x) { return x - floorf(x); }
/* The nearest of copies that stand `step` apart, numbered from `first` to `last`. */
I float copies(float x, float step, int first, int last) { return x - step * cl(roundf(x / step), first, last); }

/* Chance starts anew for each scene and each pixel, so a picture comes out the same on any number of threads. */
static __thread uint64_t seed;
I float rnd(void) {
  seed = seed * 6364136223846793005ULL + 1442695040888963407ULL;
  uint32_t x = ((seed >> 18) ^ seed) >> 27, r = seed >> 59;
  return (((x >> r) | (x << ((-r) & 31))) >> 8) * (1 / 16777216.f);
}
I float between(float a, float b) { return a + (b - a) * rnd(); }
I V anyWay(void) {
  float z = between(-1, 1), a = between(0, 2 * PI), r = sqrtf(1 - z * z);
  return v(r * cosf(a), r * sinf(a), z);
}

I V rx(V p, float a) { float c = cosf(a), s = sinf(a); return v(p.x, c * p.y - s * p.z, s * p.y + c * p.z); }
I V ry(V p, float a) { float c = cosf(a), s = sinf(a); return v(c * p.x + s * p.z, p.y, -s * p.x + c * p.z); }
I V rz(V p, float a) { float c = cosf(a), s = sinf(a); return v(c * p.x - s * p.y, s * p.x + c * p.y, p.z); }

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
  return hypot2(x - ax - ux * t, y - ay - uy * t);
}
/* How far a point lies to the right of the way from a to b. */
I float rightOf(float x, float y, float ax, float ay, float bx, float by) {
  float ux = bx - ax, uy = by - ay;
  return ((x - ax) * uy - (y - ay) * ux) / hypot2(ux, uy);
}
/* A polygon of `count` corners, given as x, y, x, y … */
I float flatPolygon(float x, float y, const float *corners, int count) {
  float d = 1e9f, side = 1;
  for (int i = 0, j = count - 1; i < count; j = i++) {
    float ax = corners[2 * i], ay = corners[2 * i + 1], bx = corners[2 * j], by = corners[2 * j + 1];
    d = mn(d, flatLine(x, y, ax, ay, bx, by));
    if ((ay > y) != (by > y) && x < ax + (y - ay) / (by - ay) * (bx - ax)) side = -side;
  }
  return d * side;
}
