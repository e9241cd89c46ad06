/* Plants and flowers. Like all furnishings they stand on the origin and face the viewer. */

static int green(void) { return SATIN(ONE_OF(0x3F8A4F, 0x549E58, 0x2F7547, 0x6DAF5E)); }
static void leaf(V from, V way, float length, float width, int m) {
  IN(pointing(from, way)) TURN(between(-.7f, .7f)) blob(0, length / 2, 0, width / 2, length / 2, width * .07f, m);
}
/* A ball of leaves about a point. */
static void foliage(V at, float r, int count, float size) {
  orb(at.x, at.y, at.z, r * .62f, PLAIN(0x3C7A45));
  EACH(i, count) {
    V way = anyWay();
    leaf(add(at, mul(way, r * between(.55f, .85f))), add(way, mul(anyWay(), .9f)), size, size * .6f, green());
  }
}
static void pot(float r, float h, int m) {
  drum(0, 0, 0, r * .76f, r, h, m);
  drum(0, h - .01f, 0, r * .85f, r * .85f, .012f, PLAIN(0x4A3528));
}
/* A pot of broad leaves on long stalks, `h` tall. */
static void tallPlant(float h, int m) {
  pot(.17f, .34f, m);
  EACH(i, 17) {
    float up = i / 16.f, spread = .24f - .16f * up;
    V out = ry(v(1, 0, 0), i * 2.4f), end = add(mul(out, spread), v(0, .5f + (h - .85f) * up, 0));
    bend(v(0, .3f, 0), v(0, end.y * .8f, 0), end, .007f, green());
    leaf(end, add(out, v(0, .6f + 1.3f * up, 0)), .38f, .19f, green());
  }
}
static void smallPlant(int m) {
  pot(.065f, .1f, m);
  EACH(i, 18) leaf(v(0, .09f, 0), add(ry(v(1, 0, 0), i * 2.4f), v(0, .5f + i * .14f, 0)), .19f, .05f, green());
}
/* Its shoots hang down in front, as far as `drop`. */
static void ivy(float drop, int m) {
  pot(.08f, .11f, m);
  foliage(v(0, .15f, 0), .1f, 40, .07f);
  EACH(i, 5) {
    float length = drop * between(.45f, 1);
    for (float y = 0; y < length; y += .028f)
      leaf(v((i - 2) * .045f + .012f * sinf(y * 20 + i), .12f - y, .11f), sub(anyWay(), v(0, .7f, 0)), .065f, .045f,
        green());
  }
}
static void tree(float h, float r) {
  drum(0, 0, 0, h * .022f, h * .014f, h - r, WALNUT);
  foliage(v(0, h - r, 0), r, 420, r * .3f);
}
static void bamboo(float h) {
  EACH(i, 4) AT((i - 1.5f) * .06f, 0, between(-.04f, .04f)) LEAN((1.5f - i) * .035f) {
    float top = h * between(.75f, 1);
    rod(v(0, 0, 0), v(0, top, 0), .012f, SATIN(0x7FA650));
    for (float y = between(.3f, .5f); y < top; y += .24f) {
      hoop(0, y, 0, .012f, .005f, SATIN(0xC9CF8A));
      if (y < h * .42f) continue;
      V twig = v(ONE_OF(-1, 1) * between(.06f, .16f), y + .12f, .03f);
      rod(v(0, y, 0), twig, .003f, green());
      EACH(k, 4) leaf(twig, v(twig.x * 7 + between(-.5f, .5f), .4f - k * .45f, .1f), .19f, .034f, green());
    }
  }
}

typedef enum { Rose, Daisy, Tulip, Spike } Bloom;
static void bloom(V at, V way, Bloom kind, int c) {
  IN(pointing(at, way)) switch (kind) {
  case Rose:
    orb(0, .012f, 0, .03f, c);
    EACH(i, 9) TURN(i * 2.4f) TIP(.25f + i * .07f) blob(0, .012f, .026f, .03f, .03f, .011f, c);
    break;
  case Daisy:
    blob(0, .008f, 0, .024f, .014f, .024f, PLAIN(c == 0xFFC526 ? 0x5B3A1E : 0xF6B92B));
    EACH(i, 12) TURN(i * PI / 6) blob(0, 0, .042f, .012f, .005f, .028f, c);
    break;
  case Tulip:
    EACH(i, 4) TURN(i * PI / 2) TIP(.1f) blob(0, .02f, .012f, .022f, .042f, .016f, c);
    break;
  case Spike:
    EACH(i, 22) TURN(i * 2.4f) orb(0, i * .008f - .04f, .018f - i * .0006f, .014f, c);
  }
}
/* Flowers of one kind, fanning out over a vessel whose rim is at the height `rim`. */
static void bunch(float rim, float spread, int count, Bloom kind, int c) {
  EACH(i, count) {
    float out = sqrtf((i + .5f) / count);
    V side = ry(v(spread * out, 0, 0), i * 2.4f);
    V head = add(side, v(0, rim + .1f + spread * (1.1f - .7f * out * out) - side.z * .35f, 0));
    rod(v(0, rim * .5f, 0), head, .004f, green());
    bloom(head, add(mul(side, 3), kind < Tulip ? v(0, .7f, .7f) : v(0, 1.5f, 0)), kind, c);
    leaf(v(side.x * .35f, rim, side.z * .35f), add(norm(side), v(0, .9f, 0)), spread * 1.15f, .05f, green());
  }
}
