/* Places where people are looked after and taught. */

static void cosmetics(float w) {
  for (float x = -w / 2; x <= w / 2; x += .115f) AT(x, 0, 0)
    bottle(between(.034f, .045f), between(.15f, .25f), SHINY(ONE_OF(0xB8404F, 0xFFF4EA, 0xFFF4EA, 0x7FB5A2)), BRASS);
}

/* A dressing table with a lit mirror, a niche of bottles, and a couch with towels, all in rose and brass. */
static void salon(void) {
  int rose = CLOTH(0xBF5866);
  Piece *wall = room(PLAIN(0xF2D9D0), TERRAZZO(0xF3E6DA), .5f);
  skirting(WHITE);
  AT(-.68f, 0, 0) {
    arch(0, 0, .01f, 1.16f, 2.72f, .04f, PLAIN(0xD68F88));
    arch(0, 1, .04f, .84f, 1.5f, .03f, BRASS);
    arch(0, 1.025f, .05f, .79f, 1.45f, .03f, SHINY(0xB4CFDA));
    EACH(i, 2) AT(-.08f + i * .14f, 1.75f - i * .12f, .066f) LEAN(-.6f)
      block(0, -.3f, 0, .07f - i * .04f, .7f, .002f, WHITE);
    EACH(i, 7) orb(.48f * cosf(i * PI / 6), 2.08f + .48f * sinf(i * PI / 6), .07f, .04f, BULB);
    BOTH(x) {
      EACH(i, 4) orb(x * .48f, 1.84f - i * .24f, .07f, .04f, BULB);
      light(v(x * .45f, 1.8f, .3f), .15f, WARM, .05f);
    }
    AT(0, 0, .25f) {
      table(1.05f, .42f, .82f, MARBLE(0xFFFAF2), BRASS);
      block(0, .66f, 0, .98f, .12f, .38f, WHITE);
      AT(-.26f, .82f, .05f) cosmetics(.24f);
      AT(.38f, .82f, .05f) SIZE(.8f) {
        vase(.07f, .18f, CHINA);
        bunch(.18f, .12f, 9, Rose, 0xF2848F);
      }
    }
  }
  AT(-.76f, 0, 1) TURN(.5f) {
    drum(0, 0, 0, .26f, .2f, .035f, BRASS);
    drum(0, 0, 0, .035f, .035f, .42f, BRASS);
    drum(0, .38f, 0, .25f, .26f, .13f, rose)->r = .055f;
    for (int i = -4; i <= 4; i++) TURN(i * .38f) soft(0, .42f, -.24f, .115f, .48f - i * i * .013f, .085f, .042f, rose);
  }
  niche(wall, .72f, 1.1f, .9f, 1.55f, PLAIN(0xD68F88));
  EACH(i, 3) AT(.72f, 1.1f + i * .42f, -.09f) {
    block(0, -.015f, 0, .9f, .02f, .22f, BRASS);
    if (i) cosmetics(.6f);
    else BOTH(x) AT(x * .2f, 0, 0) SIZE(1.3f) towels(CLOTH(x < 0 ? 0xFFFFFF : 0xBFDCCF));
  }
  AT(.66f, 0, .62f) STRETCH(-.8f, 1, 1) {
    couch(SATIN(0xFFF8F0), OAK);
    soft(.35f, .34f, 0, .42f, .3f, .65f, .05f, rose);
    AT(-.25f, .225f, .12f) towels(CLOTH(0xFFFFFF));
  }
  globeLamp(.06f, 2.62f, .5f, .1f);
  rug(1.35f, .7f, CLOTH(0xEFC0B6), CLOTH(0xFFF6EE));
}

/* Rows of E, ever smaller, turned every way. */
static void eyeChart(void) {
  framed(.5f, .86f, LIT(0xFFFFFF), STEEL);
  float y = .72f;
  EACH(row, 5) {
    float size = .062f / (1 + row * .55f);
    EACH(i, row + 1) AT((i - row / 2.f) * size * 3.7f, y, .028f) LEAN(row ? ONE_OF(0, 1, 2, 3) * PI / 2 : 0)
      STRETCH(size, size, .01f) strokes("M1 1 L-1 1 L-1 -1 L1 -1 M-1 0 L1 0", .22f, INK);
    y -= size * 2.2f + .055f;
  }
}
static void heartbeat(int m) { strokes("M-4.5 0 L-1.8 0 L-1.1 1 L-.3 -1.4 L.6 2 L1.4 -.5 L1.9 0 L4.5 0", .14f, m); }

/* A doctor's desk, an eye chart and a couch under a green cross. */
static void clinic(void) {
  int teal = SATIN(0x45AFA5);
  Piece *wall = room(PLAIN(0xE6EFEA), PLANKS(0xE3CDA9), .55f);
  wainscot(.95f, PLAIN(0xA8D8CE), WHITE);
  window(wall, 1.05f, 1.2f, .9f, 1.45f, 2, 2, WHITE);
  garden(1.6f, 1.2f);
  EACH(i, 7) AT(1.05f, 2.62f - i * .06f, .04f) TIP(.9f) block(0, 0, 0, .94f, .008f, .06f, WHITE);
  AT(-.05f, 2.3f, 0) {
    disc(0, 0, .02f, .36f, .05f, LIT(0x25A58C));
    EACH(i, 2) LEAN(i * PI / 2) soft(0, -.23f, .05f, .15f, .46f, .04f, .02f, LIT(0xFFFFFF));
  }
  AT(-.05f, 1.62f, .01f) SIZE(.1f) heartbeat(teal);
  AT(-.98f, 1.72f, 0) eyeChart();
  shelf(-.98f, 1.35f, .66f, WHITE);
  AT(-1.12f, 1.35f, .13f) {
    bag(.26f, .17f, .12f, .02f, teal, INK);
    EACH(i, 2) AT(0, .085f, .06f) LEAN(i * PI / 2) block(0, -.05f, 0, .032f, .1f, .008f, WHITE);
    EACH(i, 2) AT(.23f + i * .11f, 0, 0) bottle(.04f, .17f, SHINY(i ? 0xC9792F : 0x6FB1E0), WHITE);
  }
  AT(-.62f, 0, .55f) {
    table(1.15f, .58f, .76f, OAK, WHITE);
    AT(-.3f, 0, 0) cabinet(.42f, .7f, 1, 3, WHITE, WHITE);
    AT(.12f, .76f, -.08f) SIZE(.9f) {
      monitor(SCREEN(0x1F5560));
      AT(0, .3f, .02f) SIZE(.05f) heartbeat(SCREEN(0x9BF2D2));
    }
    AT(-.38f, .76f, .05f) smallPlant(WHITE);
  }
  AT(-.68f, 0, 1.2f) TURN(.8f) chair(teal, OAK);
  AT(.7f, 0, .62f) TURN(-.15f) STRETCH(-.78f, 1, 1) {
    couch(teal, WHITE);
    AT(.1f, .225f, .12f) towels(CLOTH(0xFFFFFF));
  }
}

static void globe(void) {
  drum(0, 0, 0, .08f, .02f, .06f, BRASS);
  AT(0, .21f, 0) {
    orb(0, 0, 0, .14f, SATIN(0x4C9FDB));
    ring(0, 0, 0, .158f, .006f, BRASS);
    EACH(land, 9) {
      V middle = anyWay();
      EACH(i, 7) {
        V p = mul(norm(add(middle, mul(anyWay(), .3f))), .083f);
        orb(p.x, p.y, p.z, .06f, SATIN(0x8CC766));
      }
    }
  }
}

/* A blackboard with letters and sums, bookshelves, a globe and a small table under flags. */
static void education(void) {
  room(PLAIN(0xFAE8BF), PLANKS(0xDDB47E), .65f);
  wainscot(.85f, PLAIN(0xA9CDB8), WHITE);
  bunting(v(-1.5f, 2.95f, .06f), v(1.5f, 2.95f, .06f), .24f, 13, .2f);
  AT(-.3f, 1.15f, .02f) {
    framed(1.75f, 1.15f, PLAIN(0x2C5F4C), OAK);
    block(0, -.03f, .05f, 1.8f, .03f, .1f, OAK);
    block(.55f, 0, .06f, .14f, .045f, .05f, CLOTH(0xE8604A));
    AT(-.7f, .68f, .028f) STRETCH(.075f, .075f, .02f) {
      strokes("M0 0 L1.4 4 L2.8 0 M.5 1.3 L2.3 1.3", .2f, PLAIN(0xFFE07A));
      strokes("M4 0 L4 4 Q6.4 4 6.2 3 Q6.1 2.1 4.2 2.1 Q6.7 2.1 6.5 1 Q6.4 0 4 0", .2f, PLAIN(0xFFB0A8));
      strokes("M10.4 3.4 Q9.8 4.2 8.8 3.9 Q7.6 3.5 7.6 2 Q7.6 .5 8.8 .1 Q9.8 -.2 10.4 .6", .2f, PLAIN(0xA5DCF5));
    }
    AT(-.68f, .2f, .028f) STRETCH(.065f, .065f, .02f)
      strokes("M0 3.2 L.9 4 L.9 0 M2.6 2 L4.8 2 M3.7 .9 L3.7 3.1 M6 3.2 Q7 4.6 8 3.5 Q8.6 2.4 6 0 L8.4 0"
        " M9.6 2.6 L11.6 2.6 M9.6 1.4 L11.6 1.4 M13 3.6 Q15 4.6 15 3 Q15 2.2 13.8 2.1 Q15.3 2 15.2 1 Q15 -.6 12.9 .4",
        .2f, PAPER);
    AT(.54f, .78f, .028f) {
      ring(0, 0, 0, .1f, .012f, PLAIN(0xFFE07A));
      EACH(i, 10) LEAN(i * PI / 5) rod(v(0, .15f, 0), v(0, .21f, 0), .011f, PLAIN(0xFFE07A));
      strokes("M-.04 -.58 L.22 -.58 L.09 -.34 L-.04 -.58", .011f, PLAIN(0xA5DCF5));
    }
  }
  AT(1.03f, 0, .2f) {
    bookcase(.62f, 1.7f, 4, OAK);
    EACH(i, 4) AT(0, i ? i * .425f : .03f, .04f) SIZE(1.15f) books(.48f);
    AT(0, 1.7f, 0) SIZE(1.35f) globe();
  }
  AT(-.55f, 0, .7f) {
    table(.95f, .55f, .6f, WHITE, OAK);
    AT(-.25f, .6f, 0) EACH(i, 3) TURN(i * .3f)
      block(0, i * .045f, 0, .27f, .042f, .2f, NTH(i, 0x41699E, 0xF0B63F, 0x3F8F7A));
    orb(-.25f, .785f, 0, .052f, SHINY(0xDF3B30));
    AT(.25f, .6f, 0) {
      drum(0, 0, 0, .05f, .055f, .12f, SATIN(0x5A9BD8));
      EACH(i, 5)
        rod(v(0, .02f, 0), v((i - 2) * .028f, .22f, i % 2 * .02f), .008f, NTH(i, 0xE8604A, 0xF6BE3F, 0x4FA88B));
    }
  }
  AT(-.84f, 0, 1.2f) TURN(.7f) SIZE(.8f) chair(SATIN(0xF0764F), OAK);
  AT(.22f, 0, .55f) TURN(-.7f) SIZE(.8f) chair(SATIN(0xF6BE3F), OAK);
  EACH(i, 3) AT(.85f + (i - 1) * .095f, i == 1 ? .16f : 0, 1.2f) TURN(i * .3f - .5f)
    soft(0, 0, 0, .16f, .16f, .16f, .02f, SATIN(NTH(i, 0xE8604A, 0xF6BE3F, 0x5A9BD8)));
  rug(1.45f, .62f, CLOTH(0x8FC0DD), CLOTH(0xFFF6E4));
}

/* It lies along x, with its centre on the origin; with a long grip it is a barbell. */
static void dumbbell(float grip, float r, int m) {
  rod(v(-grip / 2 - r, 0, 0), v(grip / 2 + r, 0, 0), .014f, STEEL);
  BOTH(x) EACH(i, 2) AT(x * (grip / 2 + r * (.2f + i * .42f)), 0, 0) TURN(PI / 2)
    disc(0, 0, 0, r * (1 - i * .2f), r * .4f, m);
}

/* Dumbbells, wall bars, a punching bag, a ball and a mat, under a glowing barbell. */
static void gym(void) {
  int orange = SATIN(0xF2762E), teal = SATIN(0x2FA59B);
  room(BRICKS(0xE9E2D8), PLANKS(0xD5A66C), .6f);
  block(0, 0, .01f, 1.42f, 3.5f, .04f, PLAIN(0x34495A));
  BOTH(x) block(x * .71f, 0, .03f, .02f, 3.5f, .03f, BULB);
  neon(0, 2.15f, .105f, "M-2 0 L2 0 M-2 -2 L-2 2 L-3.1 2 L-3.1 -2 L-2 -2"
    " M-3.1 1.3 L-4.1 1.3 L-4.1 -1.3 L-3.1 -1.3 M-4.1 0 L-4.8 0"
    " M2 -2 L2 2 L3.1 2 L3.1 -2 L2 -2 M3.1 1.3 L4.1 1.3 L4.1 -1.3 L3.1 -1.3 M4.1 0 L4.8 0", 0xFFA75E);
  AT(0, 0, .3f) {
    BOTH(x) BOTH(z) rod(v(x * .62f, 0, z * .18f), v(x * .62f, 1.08f, 0), .022f, WHITE);
    EACH(row, 3) AT(0, .3f + row * .34f, .1f - row * .04f) {
      block(0, 0, 0, 1.24f, .03f, .2f, WHITE);
      float r = .1f - row * .014f;
      EACH(i, 3) AT((i - 1) * .39f, .03f + r, .02f) dumbbell(.13f, r, row == 2 ? teal : row ? orange : SATIN(0xF4C242));
    }
  }
  AT(-1.1f, 0, .1f) {
    BOTH(x) block(x * .28f, 0, 0, .04f, 2.65f, .12f, OAK);
    EACH(i, 13) rod(v(-.28f, .2f + i * .195f, .03f), v(.28f, .2f + i * .195f, .03f), .016f, OAK);
    soft(.05f, 1.3f, .03f, .24f, .48f, .05f, .022f, CLOTH(0xFFFFFF));
  }
  AT(-.9f, .32f, .85f) {
    orb(0, 0, 0, .32f, teal);
    TIP(.4f) for (int i = -2; i <= 2; i++) hoop(0, i * .09f, 0, sqrtf(.1f - i * i * .0081f), .006f, teal);
  }
  AT(1, 1.05f, .55f) {
    drum(0, 0, 0, .19f, .19f, 1.05f, SATIN(0xD8432F))->r = .07f;
    EACH(i, 2) drum(0, .15f + i * .66f, 0, .194f, .194f, .08f, INK)->r = .004f;
    EACH(i, 4) rod(ry(v(.16f, 1.02f, 0), i * PI / 2 + .4f), v(0, 1.4f, 0), .007f, STEEL);
    rod(v(0, 1.4f, 0), v(0, 2.5f, 0), .009f, STEEL);
  }
  EACH(i, 2) AT(.78f + i * .27f, 0, 1 - i * .15f) SIZE(1 + i * .25f) {
    orb(0, .09f, 0, .1f, i ? INK : orange);
    ring(0, .2f, 0, .068f, .016f, i ? INK : orange);
  }
  AT(.05f, 0, 1.42f) {
    block(0, 0, 0, 1.4f, .014f, .56f, CLOTH(0x8F7FC9));
    disc(-.7f, .06f, 0, .06f, .56f, CLOTH(0x8F7FC9));
    ring(-.7f, .06f, .28f, .032f, .006f, CLOTH(0x66579E));
  }
}
