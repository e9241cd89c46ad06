/* What a scene is built from: pieces, lights and a camera. x runs to the right, y up, z towards the viewer. */
#include <assert.h>
#include <stdlib.h>
#include <string.h>

#define COUNT(list) (int)(sizeof(list) / sizeof *(list))
#define EACH(i, count) for (int i = 0; i < (count); i++)
/* Once with -1 and once with 1. */
#define BOTH(side) for (int side = -1; side < 2; side += 2)

/* Where something stands: its origin and its three axes, which carry its turn and its scale. */
typedef struct { V o, x, y, z; } Frame;
I V along(Frame f, V p) { return add(mul(f.x, p.x), add(mul(f.y, p.y), mul(f.z, p.z))); }
I V placed(Frame f, V p) { return add(f.o, along(f, p)); }
I Frame within(Frame f, Frame g) { return (Frame){placed(f, g.o), along(f, g.x), along(f, g.y), along(f, g.z)}; }
I Frame moved(V o) { return (Frame){o, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}; }
I Frame stretched(V o, V s) { return (Frame){o, {s.x, 0, 0}, {0, s.y, 0}, {0, 0, s.z}}; }
I Frame turned(V (*about)(V, float), float a) {
  return (Frame){{0}, about(v(1, 0, 0), a), about(v(0, 1, 0), a), about(v(0, 0, 1), a)};
}
/* Its y axis points along `way`, its face as far as it can to the viewer. */
I Frame pointing(V o, V way) {
  V y = norm(way), x = norm(cross(y, v(.001f, .2f, 1)));
  return (Frame){o, x, y, cross(x, y)};
}

/* The statement after one of these is built in that place: AT(1, 0, .5) TURN(.3) chair(…); */
static Frame here;
#define IN(frame) for (Frame _was = here, *_once = (here = within(here, frame), &_was); _once; here = _was, _once = 0)
#define AT(x, y, z) IN(moved(v(x, y, z)))
#define STRETCH(x, y, z) IN(stretched(v(0, 0, 0), v(x, y, z)))
#define SIZE(s) STRETCH(s, s, s)
/* About the upright, with the top towards the viewer, and with the top to the left. */
#define TURN(a) IN(turned(ry, a))
#define TIP(a) IN(turned(rx, a))
#define LEAN(a) IN(turned(rz, a))

typedef enum { Block, Drum, Orb, Hoop, Arch, Plate, Figure } Kind;
typedef struct Piece {
  Kind kind;
  int material;
  Frame frame;
  /* Half the size of the box around it, its rounding, and a drum's two radii. */
  V half;
  float r, foot, top;
  float corners[32];
  int count;
  /* The first of the holes cut out of it; in a hole, the next. */
  struct Piece *hole;
  int isHole;
  /* Worked out when the scene is complete: the rows that undo `frame`, and the box around it in the world. */
  V undo[3], low, high;
} Piece;
/* `panes`: it shines through a window on the left, outside the picture. */
typedef struct { V at, c; float r; int panes; } Light;

static struct {
  Piece pieces[30000];
  int count;
  Light lights[40];
  int lightCount;
  H (*figure)(V);
  /* The camera stays upright and sees `height` at the point that it looks at. */
  V eye, at;
  float height;
  /* The light from above and from below. */
  V sky, ground;
} scene;

static Piece *piece(Kind kind, Frame frame, V half, float r, int material) {
  assert(scene.count < COUNT(scene.pieces));
  Piece *p = &scene.pieces[scene.count++];
  *p = (Piece){kind, material, within(here, frame), half, r};
  return p;
}

/* Blocks, drums and arches stand on the point given; the others have it as their centre. */
static Piece *soft(float x, float y, float z, float w, float h, float d, float r, int m) {
  return piece(Block, moved(v(x, y + h / 2, z)), v(w / 2, h / 2, d / 2), mn(r, mn(w, mn(h, d)) / 2), m);
}
static Piece *block(float x, float y, float z, float w, float h, float d, int m) {
  return soft(x, y, z, w, h, d, .008f, m);
}
static Piece *drum(float x, float y, float z, float foot, float top, float h, int m) {
  float r = mx(foot, top);
  Piece *p = piece(Drum, moved(v(x, y + h / 2, z)), v(r, h / 2, r), mn(r * .12f, h / 2), m);
  p->foot = foot;
  p->top = top;
  return p;
}
static Piece *arch(float x, float y, float z, float w, float h, float d, int m) {
  return piece(Arch, moved(v(x, y + h / 2, z)), v(w / 2, h / 2, d / 2), mn(.008f, d / 2), m);
}
static Piece *blob(float x, float y, float z, float a, float b, float c, int m) {
  return piece(Orb, stretched(v(x, y, z), v(a, b, c)), v(1, 1, 1), 0, m);
}
static Piece *orb(float x, float y, float z, float r, int m) { return blob(x, y, z, r, r, r, m); }
/* A hoop lies flat; a ring and a disc face the viewer. */
static Piece *hoop(float x, float y, float z, float R, float r, int m) {
  return piece(Hoop, moved(v(x, y, z)), v(R + r, r, R + r), r, m);
}
static Piece *ring(float x, float y, float z, float R, float r, int m) {
  Piece *p = 0;
  AT(x, y, z) TIP(PI / 2) p = hoop(0, 0, 0, R, r, m);
  return p;
}
static Piece *disc(float x, float y, float z, float r, float d, int m) {
  Piece *p = 0;
  AT(x, y, z) TIP(PI / 2) p = drum(0, -d / 2, 0, r, r, d, m);
  p->r = mn(p->r, .01f);
  return p;
}
static Piece *rod(V a, V b, float r, int m) {
  return piece(Block, pointing(mix(a, b, .5f), sub(b, a)), v(r, len(sub(b, a)) / 2 + r, r), r, m);
}
/* A polygon that faces the viewer, `d` deep, grown and rounded by `r`: PLATE(d, r, material, x, y, x, y …). */
#define PLATE(d, r, m, ...) plate(d, r, m, (float[]){__VA_ARGS__}, COUNT(((float[]){__VA_ARGS__})) / 2)
static Piece *plate(float d, float r, int m, const float *corners, int count) {
  V half = {0, 0, d / 2};
  EACH(i, count) half = v(mx(half.x, fabsf(corners[2 * i]) + r), mx(half.y, fabsf(corners[2 * i + 1]) + r), half.z);
  Piece *p = piece(Plate, moved(v(0, 0, 0)), half, r, m);
  assert(2 * count <= COUNT(p->corners));
  memcpy(p->corners, corners, 2 * count * sizeof *corners);
  p->count = count;
  return p;
}
/* Takes `hole` out of a piece; the faces of the cut have the hole's material. */
static Piece *cut(Piece *from, Piece *hole) {
  hole->isHole = 1;
  hole->hole = from->hole;
  from->hole = hole;
  return from;
}

/* A rod that leaves `a` towards `via` and bends to `b`. */
static void bend(V a, V via, V b, float r, int m) {
  V last = a;
  for (int i = 1; i <= 10; i++) {
    V next = mix(mix(a, via, i / 10.f), mix(via, b, i / 10.f), i / 10.f);
    rod(last, next, r, m);
    last = next;
  }
}
/* A drawing in lines that faces the viewer: "M x y" moves the pen, "L x y" draws straight, "Q x y x y" in a curve. */
static void strokes(const char *path, float r, int m) {
  V pen = {0};
  for (char *rest = (char *)path; *rest; rest += *rest == ' ') {
    char order = *rest++;
    V to[2] = {0};
    EACH(i, order == 'Q' ? 2 : 1) {
      to[i].x = strtof(rest, &rest);
      to[i].y = strtof(rest, &rest);
    }
    if (order == 'L') rod(pen, to[0], r, m);
    if (order == 'Q') bend(pen, to[0], to[1], r, m);
    pen = to[order == 'Q'];
  }
}

/* A round light, `power` bright at a distance of 1. It is not seen itself. */
static Light *light(V at, float r, int c, float power) {
  assert(scene.lightCount < COUNT(scene.lights));
  Light *l = &scene.lights[scene.lightCount++];
  *l = (Light){placed(here, at), mul(colour(c), power), r};
  return l;
}
static void camera(V eye, V at, float height) {
  scene.eye = eye;
  scene.at = at;
  scene.height = height;
}
