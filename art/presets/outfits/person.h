/* A person from the head to the hips, and how clothes are cut to fit. The head is two units high. */

typedef struct {
  V p;
  /* Mirrored: the same on both sides. */
  V e, limb;
  float torso, arm, top;
} Body;

static const V shoulder = {1.12f, .2f, -.14f}, elbow = {1.5f, -1.2f, -.2f}, wrist = {1.62f, -2.42f, .2f};

I Body stand(V p, int woman) {
  Body b = {p, v(fabsf(p.x), p.y, p.z)};
  float s = woman ? .9f : 1;
  float t = cap(b.e, v(0, .56f, -.14f), v(.92f * s, .26f, -.14f), .47f * s);
  t = smin(t, ell(sub(p, v(0, -.62f, -.08f)), v(1.14f * s, 1.45f, .76f)), .5f);
  t = smin(t, ell(sub(p, v(0, -1.7f, -.1f)), v(woman ? .86f : 1.06f, 1.2f, .66f)), .5f);
  float hips = ell(sub(p, v(0, -3.2f, -.1f)), v(1.16f, 1.5f, .76f));
  /* Cloth never hangs quite smoothly. */
  b.torso = smin(t, hips, .45f) + .012f * sinf(p.y * 5.2f + 2.2f * sinf(p.x * 1.7f));
  /* A woman's arms hang closer. */
  b.limb = v(b.e.x + (woman ? .13f : 0), p.y, p.z);
  b.arm = smin(cap(b.limb, shoulder, elbow, 0), cap(b.limb, elbow, wrist, 0), .02f);
  b.arm -= (.32f + .05f * smin(p.y, 0, .5f)) * s;
  b.arm += .012f * sinf(p.y * 9 + p.x * 3);
  b.top = smin(b.torso, b.arm, .16f);
  return b;
}

/* A sleeve that ends on the upper arm (below 1) or on the forearm (up to 2), `off` thicker than the arm. */
I float sleeve(Body b, float off, float length) {
  int isShort = length < 1;
  V from = isShort ? shoulder : elbow, to = isShort ? elbow : wrist, way = sub(to, from);
  float t = isShort ? length : length - 1;
  return smax(b.arm - off, dot(sub(b.limb, add(from, mul(way, t))), norm(way)) - (isShort ? 0 : .02f), .05f);
}

/* The last `width` of such a sleeve. */
I float cuff(Body b, float off, float length, float width) {
  V from = length < 1 ? shoulder : elbow, to = length < 1 ? elbow : wrist, way = sub(to, from);
  float t = (length < 1 ? length : length - 1) - width / len(way);
  return smax(sleeve(b, off, length), -dot(sub(b.limb, add(from, mul(way, t))), norm(way)), .04f);
}
/* A stripe down the outside of the sleeves. */
I float sleeveStripe(Body b, float off, float length, float width) {
  float z = b.p.y > elbow.y ? -.18f : -.2f + .33f * (elbow.y - b.p.y);
  return mx(mx(sleeve(b, off, length), fabsf(b.p.z - z - .12f) - width), 1.22f - .22f * b.p.y - b.limb.x);
}

/* How high a point of the chest lies over a seam that rises to the shoulders. */
I float overSeam(V p) { return p.y + .25f - .35f * fabsf(p.x); }

/* Room for the neck: round and as wide as `r`. */
I float neckline(V p, float r) { return cap(p, v(0, 1.12f, -.04f), v(0, 2, -.04f), r * .9f); }

/* The upper body down to `hem`, with sleeves. */
I float shirt(Body b, float off, float neck, float hem, float arms) {
  float d = smax(b.torso - off, hem - b.p.y, .05f);
  if (arms > 0) d = smin(d, sleeve(b, off, arms), .14f);
  return neck > 0 ? smax(d, -neckline(b.p, neck), .05f) : d;
}

I float trousers(Body b, float off, float waist) { return smax(b.torso - off, b.p.y - waist, .03f); }
/* A belt or a ribbed hem. */
I float belt(Body b, float off, float top, float bottom) { return smax(trousers(b, off, top), bottom - b.p.y, .03f); }

/* The V at a coat's front: `w` wide at the collar, closed from `low` on but for a `gap`. Negative inside. */
I float opening(Body b, float w, float low, float gap) {
  return mn(mx(rightOf(b.e.x, b.e.y, gap, low, w, 1), low - b.p.y), b.e.x - gap);
}

/* Along both sides of such an opening, down to the hem. */
I float edge(Body b, float open, float hem, float width) { return mx(mx(-open, open - width), hem - b.p.y); }

/* Something worn over the rest and open at the front as `open` says. */
I float coat(Body b, float off, float open, float hem, float arms) {
  float d = smax(b.torso - off, hem - b.p.y, .05f);
  d = smax(d, -mx(open, .05f - b.p.z), .06f);
  if (arms > 0) d = smin(d, sleeve(b, off, arms), .1f);
  return smax(d, -neckline(b.p, .46f), .04f);
}

/* A flat shape, as if sewn on the front at a height of `off` over the body. */
I float patch(Body b, float flat, float off, float thick) {
  return smax(smax(flat, fabsf(b.top - off) - thick, .025f), -b.p.z, .02f) * .9f;
}
I float buttonAt(Body b, float x, float y, float off) { return patch(b, hypot2(x, b.p.y - y) - .062f, off, .035f); }
/* A row of buttons down from `top`. */
I float buttons(Body b, float x, float top, float step, int count, float off) {
  return patch(b, hypot2(x, copies(top - b.p.y, step, 0, count - 1)) - .06f, off, .035f);
}
/* The seam of a pocket with its flap. */
I float pocket(Body b, float x, float y, float w, float h, float off) {
  return patch(b, flatBox(x, b.p.y - y, w, h, .05f), off, .03f);
}

/* The part of the collar that stands around the neck. */
I float band(V p, float r, float h, float gap) {
  V q = rx(sub(p, v(0, 1.06f, -.1f)), -.22f);
  float d = fabsf(cone(q, r + .06f, r, h, .02f)) - .035f;
  d = mx(d, fabsf(q.y) - h);
  return gap > 0 ? smax(d, -mx(fabsf(p.x) - gap, -p.z), .03f) : d;
}
/* The two points of a collar, lying `off` over the body and `apart` from the middle. */
I float points(Body b, float apart, float off) {
  static const float outline[] = {.03f, .84f, .3f, .42f, .52f, .78f, .4f, 1.08f, .28f, .98f};
  return patch(b, flatPolygon(b.e.x - apart, b.p.y, outline, 5), off, .045f);
}
/* A line around the neck that hangs down to `low`. */
I float necklace(Body b, float low, float r, float off) {
  return patch(b, fabsf(hypot2(b.p.x, (b.p.y - 1.1f) * .46f / (1.1f - low)) - .46f) - r, off, .03f);
}
I float rollneck(V p) {
  V q = rx(sub(p, v(0, 1.02f, -.08f)), -.16f);
  return smin(torus(q, .36f, .15f), torus(sub(q, v(0, .18f, 0)), .33f, .12f), .05f);
}
/* The lapels of a coat, as wide as `w` where they are widest. */
I float lapel(Body b, float open, float low, float w) {
  float y = b.p.y, rise = cl((y - low) / (.3f - low), 0, 1);
  float leaf = mx(mx(-open, open - w * rise), mx(low - y, y - .36f));
  float collar = mx(mx(-open, open - w * .72f), mx(.44f - y, y - 1.05f));
  return mn(leaf, collar);
}

I float zip(Body b, float top, float bottom, float off) {
  float line = patch(b, flatBox(b.p.x, b.p.y - (top + bottom) / 2, .035f, (top - bottom) / 2, .01f), off, .03f);
  return mn(line, patch(b, flatBox(b.p.x, b.p.y - top + .14f, .05f, .12f, .04f), off + .03f, .03f));
}
I float hood(V p) {
  V q = rx(sub(p, v(0, 1.02f, -.2f)), -.36f);
  float d = smin(torus(q, .66f, .2f), ell(sub(q, v(0, -.12f, -.4f)), v(.62f, .34f, .42f)), .2f);
  return smax(d, -cap(p, v(0, .4f, .9f), v(0, 1.4f, .9f), .36f), .12f);
}
/* What sits on the head moves with it. */
I V onHead(V p) { return rx(rz(sub(p, v(0, 1.1f, .04f)), .05f), -.03f); }

typedef enum { CROP, PART, CAPPED, BOB, BUN, LONG, TAIL } Hair;

/* The colour of the skin at a point of the mirrored head. */
I int blushing(int skin, V e) {
  float red = e.z > 0 ? cl(1 - hypot2(e.x - .5f, e.y - 1) / .26f, 0, 1) : 0;
  return skin - ((int)(red * 34) << 8) - (int)(red * 14);
}

I void person(H *out, Body b, Hair style, int skin, int hairs) {
  H h = *out;
  V p = b.p, q = onHead(p), e = v(fabsf(q.x), q.y, q.z);
  float head = ell(sub(q, v(0, 1.32f, 0)), v(.86f, .98f, .9f));
  head = smin(head, ell(sub(q, v(0, .9f, .14f)), v(.62f, .6f, .62f)), .35f);
  head = smin(head, cap(q, v(0, 1.16f, .88f), v(0, 1.06f, .93f), .055f), .14f);
  head = smin(head, sphere(sub(e, v(.86f, 1.14f, .04f)), .13f), .06f);
  U(smin(head, cap(p, v(0, .9f, -.14f), v(0, 2, -.08f), .32f), .12f), SKIN(blushing(skin, e)));
  U(mx(b.torso + .03f, -p.y), SKIN(skin));

  float hair = ell(sub(q, v(0, 1.5f, -.16f)), v(.98f, 1.04f, 1));
  if (style == CROP || style == PART || style == CAPPED) {
    V m = style == PART ? v(-q.x, q.y, q.z) : q;
    hair = smax(hair, -ell(sub(q, v(0, .78f, .7f)), v(.98f, 1.12f, 1)), .12f);
    hair = smax(hair, 1 - q.y, .2f);
    V lock = style == PART ? v(.3f, 2.1f, .5f) : v(.16f, 2.18f, .42f);
    if (style == CAPPED) hair = smax(hair, q.y - 1.95f, .05f);
    else hair = smin(hair, ell(sub(m, lock), style == PART ? v(.62f, .26f, .5f) : v(.66f, .32f, .56f)), .28f);
  } else if (style == BUN || style == TAIL) {
    hair = smax(hair, -ell(sub(q, v(0, .84f, .86f)), v(.82f, 1.12f, .92f)), .1f);
    hair = smax(hair, .75f - q.y, .25f);
    if (style == BUN) hair = smin(hair, sphere(sub(q, v(0, 2.58f, -.35f)), .38f), .1f);
    else hair = smin(hair, cap(q, v(.62f, 1.5f, -.85f), v(1.12f, .1f, -.7f), .3f), .2f);
  } else {
    hair = smin(hair, ell(sub(q, v(0, .95f, -.25f)), v(1.06f, 1.15f, .86f)), .3f);
    if (style == LONG) hair = smin(hair, cap(e, v(.78f, .6f, -.3f), v(.82f, -1.1f, -.42f), .36f), .3f);
    else hair = smax(hair, .28f - q.y + .02f * q.x, .25f);
    hair = smax(hair, -ell(sub(q, v(.06f, .92f, 1.02f)), v(.74f, .98f, .86f)), .1f);
    if (style == LONG) hair = smax(hair, -cap(q, v(0, .4f, .5f), v(0, -2, .5f), .62f), .2f);
  }
  U(hair, hairs);
  /* Brows and mouth are arcs, laid on the face from the front. */
  float onFace = mx(fabsf(head) - .02f, -q.z);
  float brow = mx(fabsf(hypot2(e.x - .32f, e.y - 1.25f) - .3f) - .022f, 1.515f - e.y);
  U(smax(brow, onFace, .02f), hairs);
  U(ell(sub(e, v(.32f, 1.27f, .82f)), v(.072f, .095f, .05f)), SHINY(0x1B1513));
  U(sphere(sub(v(fabsf(q.x + .02f), q.y, q.z), v(.32f, 1.305f, .858f)), .018f), LIT(0xFFFFFF));
  float smile = mx(hypot2(q.x, q.y - 1.02f) - .26f, .36f - hypot2(q.x, q.y - 1.2f));
  U(mx(smile, onFace + .008f), SATIN(0xB8483E));

  /* Hands, with the thumb in front. */
  V g = rz(sub(b.limb, add(wrist, v(0, -.12f, .05f))), -.12f);
  float thumb = cap(g, v(-.08f, 0, .08f), v(-.16f, -.24f, .16f), .055f);
  float hand = smin(ell(sub(g, v(0, -.2f, 0)), v(.17f, .3f, .13f)), thumb, .06f);
  U(smin(hand, b.arm + .03f, .06f), SKIN(skin));
  *out = h;
}

/* Stands a figure before a wall with a pale disc. */
static void portrait(H (*figure)(V), int wall, int round) {
  scene.figure = figure;
  piece(Figure, moved(v(0, 0, 0)), v(2.3f, 4.4f, 1.7f), 0, 0);
  block(0, -9, -3.1f, 18, 18, 1, wall);
  disc(-.37f, .5f, -2.6f, 2.9f, .16f, round);
  camera(v(2.4f, 1, 17), v(0, .42f, 0), 7.5f);
  light(v(-7.5f, 8, 10), 4, 0xFFF6EA, 155);
  scene.sky = v(.74f, .75f, .78f);
  scene.ground = v(.56f, .53f, .5f);
}

/* Declares the scene `name`. What follows the colours dresses the body `b` in the materials A, B, C …;
   `x` is the distance from its middle. */
#define OUTFIT(name, woman, hairstyle, skin, hair, wall, round, ...) \
  static H name##Figure(V p) { \
    H h = {1e9, 0}; \
    Body b = stand(p, woman); \
    __attribute__((unused)) float x = b.e.x, y = p.y; \
    person(&h, b, hairstyle, skin, HAIR(hair)); \
    __VA_ARGS__ \
    return h; \
  } \
  static void name(void) { portrait(name##Figure, wall, round); }
