/* Furniture that several rooms share. */

/* Four legs under a top `w` by `d` at the height `h`. */
static void legs(float w, float d, float h, float r, int m) {
  BOTH(x) BOTH(z) rod(v(x * w * .42f, h - r, z * d * .4f), v(x * w * .48f, r, z * d * .48f), r, m);
}
static void table(float w, float d, float h, int top, int frame) {
  soft(0, h - .045f, 0, w, .045f, d, .015f, top);
  legs(w - .08f, d - .06f, h - .03f, .02f, frame);
}
static void roundTable(float r, float h, int top, int foot) {
  drum(0, h - .04f, 0, r, r, .04f, top);
  drum(0, 0, 0, r * .12f, r * .08f, h - .02f, foot);
  drum(0, 0, 0, r * .55f, r * .45f, .03f, foot);
}
static void stool(float h, int seat, int frame) {
  drum(0, h - .07f, 0, .17f, .17f, .07f, seat)->r = .03f;
  legs(.27f, .27f, h - .05f, .014f, frame);
  hoop(0, h * .35f, 0, .17f, .008f, frame);
}
static void chair(int seat, int frame) {
  legs(.38f, .38f, .43f, .017f, frame);
  soft(0, .41f, 0, .42f, .06f, .42f, .03f, seat);
  BOTH(x) rod(v(x * .15f, .43f, -.18f), v(x * .16f, .8f, -.23f), .015f, frame);
  AT(0, .62f, -.19f) TIP(-.12f) soft(0, 0, 0, .42f, .23f, .06f, .03f, seat);
}
static void swivelChair(int m) {
  EACH(i, 5) TURN(i * 2 * PI / 5) {
    rod(v(0, .11f, 0), v(0, .07f, .27f), .016f, STEEL);
    orb(0, .03f, .27f, .03f, INK);
  }
  drum(0, .1f, 0, .025f, .025f, .33f, STEEL);
  soft(0, .42f, 0, .48f, .09f, .46f, .045f, m);
  AT(0, .55f, -.22f) TIP(-.12f) EACH(i, 4) soft(0, i * .12f, 0, .45f - i * .012f, .14f, .08f, .04f, m);
  BOTH(x) bend(v(x * .24f, .46f, .12f), v(x * .3f, .76f, .16f), v(x * .23f, .68f, -.22f), .014f, STEEL);
}
/* With one seat it is an armchair. */
static void sofa(int seats, int m) {
  float w = seats * .62f;
  legs(w + .15f, .6f, .16f, .022f, WALNUT);
  soft(0, .14f, 0, w + .2f, .18f, .74f, .05f, m);
  BOTH(x) soft(x * (w / 2 + .07f), .14f, 0, .17f, .5f, .78f, .08f, m);
  EACH(i, seats) AT((i + .5f) * .62f - w / 2, 0, 0) {
    soft(0, .3f, .07f, .62f, .16f, .66f, .07f, m);
    AT(0, .4f, -.25f) TIP(-.14f) soft(0, 0, 0, .63f, .52f, .2f, .09f, m);
  }
}
static void cushion(int m) { TIP(-.35f) STRETCH(1, 1, .6f) soft(0, 0, 0, .36f, .36f, .2f, .1f, m); }
static void cabinet(float w, float h, int across, int up, int body, int fronts) {
  legs(w - .06f, .34f, .1f, .016f, body);
  block(0, .08f, 0, w, h - .08f, .4f, body);
  float dw = (w - .03f) / across, dh = (h - .12f) / up;
  EACH(i, across) EACH(j, up) AT((i + .5f - across / 2.f) * dw, .1f + j * dh, .2f) {
    block(0, .006f, 0, dw - .014f, dh - .012f, .03f, fronts);
    block(0, dh * .7f, .02f, dw * .36f, .014f, .02f, BRASS);
  }
}
/* A shop's counter with a fluted front. */
static void counter(float w, float h, int front, int top) {
  block(0, 0, 0, w - .06f, .08f, .5f, BRASS);
  block(0, .07f, 0, w, h - .1f, .52f, front);
  battens(0, .07f, .26f, w, h - .1f, front);
  soft(0, h - .05f, 0, w + .08f, .05f, .64f, .015f, top);
}
/* A board on the back wall, with its top at `y`. */
static void shelf(float x, float y, float w, int m) { block(x, y - .035f, .12f, w, .035f, .24f, m); }
/* Open shelves with `rows` compartments. */
static void bookcase(float w, float h, int rows, int m) {
  BOTH(x) block(x * w / 2, 0, 0, .03f, h, .3f, m);
  block(0, 0, -.14f, w, h, .02f, m);
  EACH(i, rows + 1) block(0, mx(h * i / rows - .03f, 0), 0, w + .03f, .03f, .31f, m);
}
/* An arched niche in the wall, lit from within. */
static void niche(Piece *wall, float x, float y, float w, float h, int m) {
  cut(wall, arch(x, y, 0, w, h, .44f, m));
  light(v(x, y + h - .2f, -.02f), .05f, WARM, .06f);
}
/* It hangs with the middle of its lower edge on the origin; what it shows lies at z = .03. */
static void framed(float w, float h, int m, int frame) {
  block(0, 0, .015f, w, h, .02f, m);
  lattice(0, 0, .02f, w, h, 1, 1, .028f, frame);
}
static void floorLamp(float h) {
  drum(0, 0, 0, .14f, .13f, .025f, BRASS);
  rod(v(0, 0, 0), v(0, h - .25f, 0), .011f, BRASS);
  drum(0, h - .3f, 0, .22f, .14f, .3f, SCREEN(0xFFC670));
  light(v(0, h - .14f, 0), .1f, WARM, .16f);
}
/* A couch for treatments, with its head on the left. */
static void couch(int m, int frame) {
  legs(1.3f, .5f, .52f, .022f, frame);
  block(0, .2f, 0, 1.2f, .025f, .46f, frame);
  soft(.22f, .5f, 0, 1.04f, .13f, .62f, .055f, m);
  AT(-.29f, .5f, 0) LEAN(-.42f) {
    soft(-.25f, 0, 0, .54f, .13f, .62f, .055f, m);
    soft(-.33f, .12f, 0, .26f, .08f, .42f, .04f, CLOTH(0xFFFFFF));
  }
}
