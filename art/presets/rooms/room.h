/* Rooms are measured in metres. The back wall is at z = 0; the picture shows it from x = -1.45 to 1.45 and up to 3, and
   the floor as far as z = 2. The middle of that floor stays free: somebody will stand there. */

enum {
  OAK = WOOD(0xD9A96E), WALNUT = WOOD(0x7E4E30), BRASS = METAL(0xF2C36B), STEEL = METAL(0xDADDE0),
  WHITE = SATIN(0xF7F4EE), CHINA = SHINY(0xFBF9F4), INK = SATIN(0x2B2D33), PAPER = PLAIN(0xFBF6EA),
  CLAY = PLAIN(0xCE7B52), BULB = LAMP(0xFFE6B8), WARM = 0xFFCF94,
};
/* Colours taken in turn, and by chance. */
#define NTH(i, ...) ((int[]){__VA_ARGS__})[(i) % COUNT(((int[]){__VA_ARGS__}))]
#define ONE_OF(...) NTH((int)(rnd() * 6000), __VA_ARGS__)

/* A floor and a wall in daylight, with as much sun as `sun` says. Returns the wall, for windows and niches. */
static Piece *room(int wall, int floor, float sun) {
  camera(v(0, 1.5f, 5.4f), v(0, 1.05f, 0), 3.92f);
  scene.sky = v(.6f, .61f, .64f);
  scene.ground = v(.5f, .46f, .42f);
  light(v(-2.2f, 3.6f, 5), 1.5f, 0xFFF8F0, 13);
  if (sun > 0) light(v(-15, 9, 14), .3f, 0xFFE9C8, 620 * sun)->panes = 1;
  block(0, -.2f, 3.85f, 9, .2f, 8.3f, floor);
  return block(0, 0, -.15f, 9, 3.5f, .3f, wall);
}
static void skirting(int m) { block(0, 0, .01f, 9, .1f, .03f, m); }
/* Covers the wall from the floor up to `h`, with a rail on top. */
static void wainscot(float h, int m, int rail) {
  block(0, 0, .01f, 9, h, .02f, m);
  block(0, h, .02f, 9, .035f, .04f, rail);
}
/* Upright half-round battens, side by side. */
static void battens(float x, float y, float z, float w, float h, int m) {
  int count = w / .06f;
  EACH(i, count) soft(x + w * ((i + .5f) / count - .5f), y, z, .046f, h, .04f, .018f, m);
}
/* A frame with bars between `across` by `up` panes. */
static void lattice(float x, float y, float z, float w, float h, int across, int up, float bar, int m) {
  EACH(i, across + 1) block(x + w * ((float)i / across - .5f), y, z, bar, h, bar * 1.2f, m);
  EACH(i, up + 1) block(x, y + h * i / up - bar / 2, z, w + bar, bar, bar * 1.3f, m);
}
/* A window in the wall, with the sky behind it. */
static void window(Piece *wall, float x, float y, float w, float h, int across, int up, int m) {
  cut(wall, block(x, y, 0, w, h, 2, PAPER));
  lattice(x, y, -.04f, w - .03f, h, across, up, .04f, m);
  block(x, y - .04f, .02f, w + .1f, .04f, .16f, m);
  block(0, -2, -3, 14, 9, .1f, HEAVEN(0x7DBCF0));
}
/* Crowns of trees behind a window. */
static void garden(float x, float y) {
  EACH(i, 90) {
    V p = add(v(x, y, -2), mulv(anyWay(), v(1.1f, .6f, .3f)));
    orb(p.x, p.y, p.z, between(.1f, .22f), SCREEN(ONE_OF(0xB5D48E, 0x9FC67F, 0xCBE0A2)));
  }
}
static void curtain(float x, float w, float top, int m) {
  for (float at = -w / 2; at < w / 2; at += .062f) soft(x + at, .04f, between(.1f, .15f), .07f, top, .1f, .035f, m);
}
static void rug(float z, float r, int m, int rim) {
  AT(0, 0, z) STRETCH(1, 1, .62f) {
    drum(0, 0, 0, r, r, .012f, m);
    hoop(0, .004f, 0, r * .86f, .014f, rim);
    hoop(0, .004f, 0, r, .018f, rim);
  }
}

/* Lamps hang with their bulb at the point given. */
static void pendant(float x, float y, float z, float r, int m) {
  rod(v(x, y + r, z), v(x, 3.5f, z), .005f, INK);
  Piece *dome = cut(orb(x, y, z, r, m), orb(x, y, z, r - .008f, PAPER));
  cut(dome, block(x, y - 1, z, 1, 1, 1, m));
  drum(x, y + r - .01f, z, .025f, .018f, .05f, BRASS);
  orb(x, y, z, r * .36f, BULB);
  light(v(x, y - .03f, z), .04f, WARM, .22f);
}
static void globeLamp(float x, float y, float z, float r) {
  rod(v(x, y + r, z), v(x, 3.5f, z), .005f, BRASS);
  drum(x, y + r * .85f, z, r * .45f, r * .3f, .04f, BRASS);
  orb(x, y, z, r, LAMP(0xFFE2B0));
  light(v(x, y, z), r, WARM, .09f);
}
/* Glowing tubes on a wall, drawn as by `strokes`, in units of `size`. */
static void neon(float x, float y, float size, const char *path, int c) {
  AT(x, y, .07f) SIZE(size) strokes(path, .013f / size, LAMP(c));
  light(v(x, y, .3f), .2f, c, .09f);
}
/* Little flags on a string that sags between two points. */
static void bunting(V a, V b, float sag, int count, float size) {
  static const int colours[] = {0xE8604A, 0xF6BE3F, 0x4FA88B, 0x5A9BD8, 0xF4A3A0};
  V via = sub(mix(a, b, .5f), v(0, sag * 2, 0));
  bend(a, via, b, size * .025f, PAPER);
  EACH(i, count) {
    float t = (i + .5f) / count;
    V from = mix(a, via, t), to = mix(via, b, t), p = mix(from, to, t);
    AT(p.x, p.y, p.z) LEAN(atanf((to.y - from.y) / (to.x - from.x))) SIZE(size)
      PLATE(.06f, .03f, LIT(colours[i % 5]), -.42f, 0, .42f, 0, 0, -1);
  }
}
