/* A person from the head to the hips, and how clothes are cut to fit.  */

typedef struct {
  V p;
  /* Mirrored: the same on both sides. */
  V e;
  float torso, hips, arm, top;
  int woman;
} Body;

static const V shoulder = {1.16f, .28f, -.14f}, elbow = {1.62f, -1.14f, -.22f}, wrist = {1.46f, -2.38f, .36f};

I Body stand(V p, int woman) {
  Body b = {p, v(fabsf(p.x), p.y, p.z)};
  float s = woman ? .9f : 1;
  b.woman = woman;
  float t = cap(b.e, v(0, .42f, -.14f), v(.92f * s, .4f, -.14f), .5f * s);
  t = smin(t, ell(sub(p, v(0, -.62f, -.08f)), v(1.2f * s, 1.45f, .76f)), .5f);
  t = smin(t, ell(sub(p, v(0, -1.7f, -.1f)), v(woman ? .86f : 1.06f, 1.2f, .66f)), .5f);
  b.hips = ell(sub(p, v(0, -3.2f, -.1f)), v(1.24f, 1.5f, .78f));
  /* Cloth never hangs quite smoothly. */
  b.torso = smin(t, b.hips, .45f) + .012f * sinf(p.y * 5.2f + 2.2f * sinf(p.x * 1.7f));
  V a = v(shoulder.x * s, shoulder.y, shoulder.z);
  b.arm = smin(cap(b.e, a, elbow, .33f * s), cap(b.e, elbow, wrist, .25f * s), .12f);
  b.arm += .012f * sinf(p.y * 9 + p.x * 3);
  b.top = smin(b.torso, b.arm, .16f);
  return b;
}

/* A sleeve that ends on the upper arm (below 1) or on the forearm (up to 2), `off` thicker than the arm. */
I float sleeve(Body b, float off, float length) {
  int isShort = length < 1;
  V from = isShort ? shoulder : elbow, to = isShort ? elbow : wrist, way = sub(to, from);
  float t = isShort ? length : length - 1;
  return smax(b.arm - off, dot(sub(b.e, add(from, mul(way, t))), norm(way)) - (isShort ? 0 : .02f), .05f);
}

/* The last `width` of such a sleeve. */
I float cuff(Body b, float off, float length, float width) {
  V from = length < 1 ? shoulder : elbow, to = length < 1 ? elbow : wrist, way = sub(to, from);
  float t = (length < 1 ? length : length - 1) - width / len(way);
  return smax(sleeve(b, off, length), -dot(sub(b.e, add(from, mul(way, t))), norm(way)), .04f);
}
/* A stripe down the outside of the sleeves. */
I float sleeveStripe(Body b, float off, float length, float width) {
  float z = b.p.y > elbow.y ? -.18f : -.22f + .45f * (elbow.y - b.p.y);
  return mx(mx(sleeve(b, off, length), fabsf(b.p.z - z - .12f) - width), 1.25f - b.e.x + .28f * mx(b.p.y, 0));
}

/* Room for the neck: round and as wide as `r`. */
I float neckline(V p, float r) { return ell(sub(p, v(0, 1.22f, .2f)), v(r, r * .9f, r * 1.15f)); }

/* The upper body down to `hem`, with sleeves. */
I float shirt(Body b, float off, float neck, float hem, float arms) {
  float d = smax(b.torso - off, hem - b.p.y, .05f);
  if (arms > 0) d = smin(d, sleeve(b, off, arms), .14f);
  return neck > 0 ? smax(d, -neckline(b.p, neck), .05f) : d;
}

/* The V between the two sides of a coat: `w` wide at the collar, closed from `low` on but for a `gap`. Negative inside. */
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
I float buttonAt(Body b, float x, float y, float off) { return patch(b, hypotf(x, b.p.y - y) - .062f, off, .035f); }
/* A row of buttons down from `top`. */
I float buttons(Body b, float x, float top, float step, int count, float off) {
  return patch(b, hypotf(x, copies(top - b.p.y, step, 0, count - 1)) - .06f, off, .035f);
}
/* The seam of a pocket with its flap. */
I float pocket(Body b, float x, float y, float w, float h, float off) {
  return patch(b, flatBox(x, b.p.y - y, w, h, .05f), off, .03f);
}

/* The part of the collar that stands around the neck. */
I float band(V p, float r, float h, float gap) {
  V q = rx(sub(p, v(0, 1.12f, -.12f)), .22f);
  float d = fabsf(cone(q, r + .06f, r, h, .02f)) - .035f;
  d = mx(d, fabsf(q.y) - h);
  return gap > 0 ? smax(d, -mx(fabsf(p.x) - gap, -p.z), .03f) : d;
}
/* The two points of a shirt's collar; `lean` opens them. */
I float points(V e, float lean) {
  V q = rx(rz(sub(e, v(.28f + .2f * lean, .95f, .46f)), .28f + lean), .3f);
  return mx(box(q, v(.17f, .25f, .045f), .04f), rightOf(q.x, q.y, -.17f, .02f, .17f, -.25f) - .03f);
}
I float rollneck(V p) {
  return smin(torus(rx(sub(p, v(0, 1.18f, -.1f)), .16f), .4f, .15f), torus(rx(sub(p, v(0, 1.36f, -.1f)), .16f), .37f, .12f), .05f);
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
  V q = rx(sub(p, v(0, .98f, -.34f)), .42f);
  float d = smin(torus(q, .66f, .2f), ell(sub(q, v(0, -.12f, -.4f)), v(.62f, .34f, .42f)), .2f);
  return smax(d, -cap(p, v(0, .4f, .9f), v(0, 1.4f, .9f), .36f), .12f);
}
/* What sits on the head moves with it. */
I V onHead(V p) { return rx(rz(sub(p, v(0, 1.42f, 0)), .04f), -.03f); }

typedef enum { CROP, PART, CAPPED, BOB, BUN, LONG, TAIL } Hair;

I void person(H *out, Body b, Hair style, int skin, int hairs) {
  H h = *out;
  V p = b.p, q = onHead(p), e = v(fabsf(q.x), q.y, q.z);
  float head = ell(sub(q, v(0, 1.32f, 0)), v(.82f, 1, .9f));
  head = smin(head, ell(sub(q, v(0, .86f, .16f)), v(.6f, .66f, .62f)), .35f);
  head = smin(head, cap(q, v(0, 1.22f, .88f), v(0, 1.04f, .96f), .07f), .14f);
  head = smin(head, sphere(sub(e, v(.82f, 1.14f, -.02f)), .13f), .06f);
  U(smin(head, cap(p, v(0, .9f, -.14f), v(0, 2, -.08f), .34f), .18f), skin);

  float hair = ell(sub(q, v(0, 1.5f, -.16f)), v(.98f, 1.04f, 1));
  if (style == CROP || style == PART || style == CAPPED) {
    V m = style == PART ? v(-q.x, q.y, q.z) : q;
    hair = smax(hair, -ell(sub(q, v(0, .78f, .7f)), v(.98f, 1.12f, 1)), .12f);
    hair = smax(hair, 1 - q.y, .2f);
    V lock = style == PART ? v(.3f, 2.1f, .5f) : v(.16f, 2.18f, .42f);
    if (style == CAPPED) hair = smax(hair, q.y - 2, .05f);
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
  V brow = rz(sub(e, v(.31f, 1.46f, .8f)), .14f);
  U(ell(brow, v(.17f, .03f, .06f)), hairs);
  U(ell(sub(e, v(.3f, 1.24f, .815f)), v(.062f, .085f, .05f)), SHINY(0x1B1513));
  V s = sub(q, v(0, .92f, .76f));
  float bow = fabsf(hypotf(s.x, s.y) - .2f), depth = s.z - .07f + .12f * s.x * s.x;
  U(mx(hypotf(bow, depth) - .026f, s.y + .1f), SATIN(0xB4513F));

  /* Hands, with the thumb in front. */
  V g = rz(sub(b.e, add(wrist, v(0, -.12f, .05f))), -.12f);
  float hand = smin(ell(sub(g, v(0, -.2f, 0)), v(.17f, .3f, .13f)), cap(g, v(-.08f, 0, .08f), v(-.16f, -.24f, .16f), .055f), .06f);
  U(mn(smin(hand, b.arm + .07f, .06f), 9), skin);
  *out = h;
}

I Set portrait(void) {
  return (Set){v(0, .72f, 17), v(0, .66f, 0), 26, .05f, 16.8f, v(-6, 8.5f, 9.5f), v(3.1f, 2.95f, 2.75f), 2,
    v(.5f, .53f, .58f), v(.36f, .34f, .33f), 1};
}
