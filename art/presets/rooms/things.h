/* Small things for shelves, tables and walls, a little larger than life so that they show on a card. */

/* A row of books `w` long. */
static void books(float w) {
  for (float x = -w / 2, thick; x < w / 2 - .03f; x += thick) {
    float h = between(.19f, .27f);
    thick = between(.035f, .06f);
    block(x + thick / 2, 0, 0, thick - .003f, h, .16f,
      ONE_OF(0xDD6248, 0xF0B63F, 0x3F8F7A, 0x41699E, 0xF4E9D4, 0xE99A7C));
    block(x + thick / 2, h * .68f, .08f, thick * .6f, .025f, .004f, PAPER);
  }
}
static void vase(float r, float h, int m) {
  blob(0, h * .38f, 0, r, h * .42f, r, m);
  drum(0, h * .6f, 0, r * .32f, r * .45f, h * .4f, m);
}
static void bottle(float r, float h, int m, int lid) {
  drum(0, 0, 0, r, r, h * .72f, m)->r = r * .5f;
  drum(0, h * .18f, 0, r * 1.03f, r * 1.03f, h * .28f, PAPER);
  drum(0, h * .7f, 0, r * .42f, r * .42f, h * .3f, lid);
}
static void jar(float r, float h, int m, int lid) {
  drum(0, 0, 0, r, r, h * .85f, m)->r = r * .3f;
  block(0, h * .25f, r * .88f, r, h * .34f, r * .3f, PAPER);
  drum(0, h * .82f, 0, r * .9f, r * .9f, h * .18f, lid);
}
static void bowl(float r, int m) { cut(drum(0, 0, 0, r * .55f, r, r * .85f, m), orb(0, r, 0, r * .85f, m)); }
static void cup(int m) {
  drum(0, 0, 0, .036f, .05f, .085f, m);
  drum(0, .08f, 0, .04f, .04f, .007f, SATIN(0x8A5530));
  ring(.052f, .046f, 0, .024f, .007f, m);
}
static void teapot(int m) {
  blob(0, .07f, 0, .1f, .075f, .1f, m);
  drum(0, .13f, 0, .05f, .04f, .02f, m);
  orb(0, .16f, 0, .016f, m);
  ring(.11f, .08f, 0, .042f, .009f, m);
  bend(v(-.08f, .05f, 0), v(-.14f, .06f, 0), v(-.16f, .13f, 0), .014f, m);
}
/* Rolled towels in a pile. */
static void towels(int m) {
  EACH(i, 3) AT((i - 1) * .05f, i == 1 ? .135f : .05f, 0) {
    disc(0, 0, 0, .05f, .2f, m);
    ring(0, 0, .1f, .026f, .008f, m);
  }
}
/* Its centre is on the origin. */
static void wallClock(float r, float hour, int rim) {
  SIZE(r) {
    disc(0, 0, .1f, 1, .2f, WHITE);
    ring(0, 0, .2f, 1, .09f, rim);
    EACH(i, 12) LEAN(i * PI / 6) block(0, .7f, .2f, .05f, .14f, .03f, INK);
    LEAN(-hour * PI / 6) rod(v(0, 0, .24f), v(0, .42f, .24f), .05f, INK);
    LEAN(-hour * 2 * PI) rod(v(0, 0, .24f), v(0, .64f, .24f), .035f, INK);
  }
}
/* Bars that grow from left to right, in a field of 1 by 1. */
static void chart(int m, int last) {
  static const float heights[] = {.25f, .42f, .36f, .64f, .9f};
  EACH(i, 5) block((i - 2) * .2f, 0, 0, .13f, heights[i], .01f, i < 4 ? m : last);
}
/* What it shows lies at z = .02, between the heights .16 and .48. */
static void monitor(int m) {
  block(0, 0, 0, .2f, .012f, .14f, STEEL);
  block(0, 0, -.03f, .05f, .2f, .015f, STEEL);
  block(0, .13f, 0, .58f, .37f, .025f, INK);
  block(0, .15f, .012f, .54f, .33f, .006f, m);
  block(0, 0, .18f, .36f, .014f, .11f, WHITE);
}
/* Lines that pass for writing, down from the origin. */
static void writing(float w, int lines, float step, int m) {
  EACH(i, lines) rod(v(-w / 2, -i * step, 0), v(w * between(0, .5f), -i * step, 0), step * .13f, m);
}
/* A bag or case with a handle. */
static void bag(float w, float h, float d, float r, int m, int handle) {
  soft(0, 0, 0, w, h, d, r, m);
  AT(0, h, 0) STRETCH(1, 1.4f, 1) ring(0, 0, 0, w * .24f, w * .03f, handle);
}
/* A striped awning `w` wide that comes out of the wall at the origin. */
static void awning(float w, float out, int count, int m) {
  float stripe = w / count;
  EACH(i, count) AT((i + .5f) * stripe - w / 2, 0, 0) {
    int cloth = i % 2 ? CLOTH(0xFFF9EE) : m;
    TIP(.6f) block(0, 0, out / 2, stripe + .004f, .02f, out, cloth);
    AT(0, .02f - out * sinf(.6f), out * cosf(.6f)) LEAN(PI) arch(0, 0, 0, stripe, stripe * .9f, .02f, cloth);
  }
}
