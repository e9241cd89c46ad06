/* Shops, and the street that they stand in. */

/* A shirt or a dress that hangs from the origin. */
static void garment(int dress, int m) {
  strokes("M0 0 L0 -.07 L-.17 -.13 M0 -.07 L.17 -.13", .007f, OAK);
  Piece *body = dress
    ? PLATE(.05f, .02f, m, -.12f, -.11f, .12f, -.11f, .14f, -.24f, .085f, -.42f, .23f, -.98f, -.23f, -.98f, -.085f,
      -.42f, -.14f, -.24f)
    : PLATE(.05f, .02f, m, -.07f, -.1f, .07f, -.1f, .17f, -.14f, .27f, -.3f, .2f, -.35f, .145f, -.27f, .15f, -.68f,
        -.15f, -.68f, -.145f, -.27f, -.2f, -.35f, -.27f, -.3f, -.17f, -.14f);
  cut(body, disc(0, -.08f, 0, .065f, .2f, m));
  if (dress) block(0, -.44f, 0, .22f, .035f, .06f, SATIN(0x7A4A2B));
}

/* A house three metres wide with a shop below: clothes or cakes in its window, an awning and a hanging sign. */
static void shopHouse(int floors, int wall, int accent) {
  float h = 3.3f + floors * 1.7f;
  block(0, 0, -1.5f, 3, h, 3, wall);
  block(0, h, -1.45f, 3.1f, .16f, 3.2f, WHITE);
  block(0, 0, .02f, 2.8f, 3.1f, .08f, SATIN(accent));
  block(0, .35f, .06f, 2.5f, 1.9f, .02f, SCREEN(0xFFD590));
  lattice(0, .35f, .08f, 2.5f, 1.9f, 3, 1, .06f, SATIN(accent));
  EACH(i, 3) AT((i - 1) * .83f, 0, .1f) {
    if (floors == 1) AT(0, 1.9f, 0) SIZE(1.3f) garment(i % 2, NTH(i, 0xE8604A, 0x4FA88B, 0x5A9BD8));
    else EACH(row, 2) AT(0, .7f + row * .6f, 0) {
      block(0, -.04f, 0, .8f, .04f, .2f, WALNUT);
      SIZE(1.7f) cake(.13f, .13f, NTH(i + row, 0xF2788F, 0x6B3B25));
    }
  }
  AT(0, 2.75f, .06f) awning(2.8f, .85f, 11, CLOTH(accent));
  EACH(level, floors) EACH(i, 3) AT((i - 1) * .9f, 3.55f + level * 1.7f, 0) {
    block(0, 0, 0, .55f, 1.05f, .04f, SHINY(0x8DBBDA));
    lattice(0, 0, .02f, .55f, 1.05f, 2, 2, .05f, WHITE);
    if (!level) EACH(k, 9) orb((k - 4) * .07f, between(0, .08f), .12f, .07f, k % 2 ? 0xF2788A : green());
  }
  AT(1.45f, 3.55f, .45f) TURN(PI / 2) {
    disc(0, 0, 0, .4f, .1f, LIT(accent));
    AT(0, -.2f, 0) STRETCH(1, 1, 5) bag(.34f, .28f, .03f, .01f, LIT(0xFFF6E4), LIT(0xFFF6E4));
  }
}
static void streetLamp(void) {
  drum(0, 0, 0, .09f, .05f, .6f, INK);
  rod(v(0, 0, 0), v(0, 3, 0), .03f, INK);
  BOTH(x) {
    bend(v(0, 2.7f, 0), v(x * .3f, 2.6f, 0), v(x * .3f, 2.9f, 0), .018f, INK);
    orb(x * .3f, 3.02f, 0, .14f, BULB);
  }
}

/* A paved street of small shops with trees and flags, and the towers of the city at its end. */
static void street(void) {
  static const int walls[] = {0xF7DDB5, 0xF0B49A, 0xFBF1E2, 0xBFD9CC, 0xF3CF8A};
  static const int accents[] = {0xDD5240, 0x2F8672, 0xEFA233, 0x3F73B0};
  camera(v(0, 1.7f, 9), v(0, 2.75f, 0), 8.6f);
  scene.sky = v(.78f, .8f, .86f);
  scene.ground = v(.66f, .6f, .54f);
  light(v(-12, 34, 50), 2.5f, 0xFFE9C8, 3700);
  block(0, -.2f, -8, 40, .2f, 40, SLABS(0xE3D0B8));
  block(0, -2, -30, 60, 30, .1f, HEAVEN(0x7DBCF0));
  AT(0, 0, -26) SIZE(4) skyline(-1.8f, 1.8f, 3);
  EACH(cloud, 3) EACH(i, 5)
    blob(cloud * 3.6f - 4.2f + i * .6f, 14 + cloud % 2 * 3 + i % 2 * .3f, -28, .8f, .3f + i % 2 * .25f, .3f,
      SCREEN(0xFFFFFF));
  BOTH(x) {
    EACH(i, 6) AT(x * (3.1f - mn(i, 2) * .35f), 0, .3f - i * 3) TURN(-x * (i < 2 ? 1.1f : PI / 2))
      shopHouse(1 + (i + (x > 0)) % 2, PLAIN(walls[(i + x + 1) % 5]), accents[(i + (x > 0)) % 4]);
    EACH(i, 2) AT(x * 1.45f, 0, -6 - i * 6 + x) {
      pot(.35f, .4f, WHITE);
      tree(3, .75f);
    }
    AT(x * 1.75f, 0, -1.8f) streetLamp();
    AT(x * 1.85f, 0, 2.5f) SIZE(1.7f) {
      pot(.17f, .24f, CLAY);
      bunch(.2f, .2f, 22, Daisy, x < 0 ? 0xF2788A : 0xFFFFFF);
    }
  }
  EACH(i, 3) bunting(v(-2.8f, 5.1f, -1 - i * 4), v(2.8f, 5.1f, -1 - i * 4), .55f, 14, .36f);
}

/* A rail of clothes and a niche of bags and vases, under spotlights. */
static void retail(void) {
  Piece *wall = room(PLAIN(0xEDE0D0), TERRAZZO(0xEADFCF), .4f);
  arch(-.6f, 0, .01f, 1.4f, 2.6f, .04f, PLAIN(0xC98A6C));
  AT(-.58f, 0, .4f) {
    BOTH(x) {
      rod(v(x * .62f, 0, 0), v(x * .62f, 1.75f, 0), .015f, BRASS);
      drum(x * .62f, 0, 0, .11f, .1f, .025f, BRASS);
    }
    rod(v(-.62f, 1.75f, 0), v(.62f, 1.75f, 0), .015f, BRASS);
    static const int colours[] = {0x3F6E8F, 0xFBF6EA, 0xEFB23F, 0xF2C4BA, 0x3F8069};
    EACH(i, 5) AT(-.42f + i * .19f, 1.75f, 0) TURN(-.55f) SIZE(1.15f) garment(i % 2 == 0, CLOTH(colours[i]));
    block(0, .16f, 0, 1.24f, .025f, .3f, OAK);
    EACH(i, 3) AT((i - 1) * .38f, .185f, .03f) {
      block(0, 0, 0, .3f, .13f, .2f, i % 2 ? PAPER : PLAIN(0xEBCBA4));
      block(0, .11f, 0, .315f, .04f, .215f, PLAIN(i % 2 ? 0x3F8069 : 0xFBF6EA));
    }
  }
  neon(-.6f, 2.12f, .07f, "M0 .6 L-3.6 -1.6 L3.6 -1.6 L0 .6 L0 1.3 Q1.2 1.8 .8 2.6 Q0 3.5 -.8 2.5", 0xFFF0D0);
  niche(wall, .8f, .85f, .95f, 1.75f, PLAIN(0xA9C2AC));
  EACH(row, 3) AT(.8f, .87f + row * .5f, -.07f) {
    block(0, -.025f, 0, .95f, .025f, .26f, OAK);
    static const int leathers[] = {0xC4652F, 0xB9322E, 0xFBF1DF};
    AT(row % 2 ? .18f : -.18f, 0, .04f) {
      bag(.3f, .21f, .11f, .04f, SATIN(leathers[row]), BRASS);
      soft(0, .1f, .05f, .28f, .11f, .03f, .015f, SATIN(leathers[row]));
      disc(0, .11f, .07f, .02f, .01f, BRASS);
    }
    AT(row % 2 ? -.22f : .2f, 0, .03f) vase(.09f, .32f - row * .03f, SHINY(NTH(row, 0xFBF6EA, 0xEFB23F, 0x3F6E8F)));
  }
  AT(.8f, 0, .22f) cabinet(1, .72f, 2, 1, OAK, OAK);
  AT(.88f, 0, 1.05f) {
    drum(0, 0, 0, .27f, .27f, .5f, WHITE);
    EACH(i, 4)
      soft(0, .5f + i * .05f, 0, .34f, .055f, .28f, .025f, CLOTH(NTH(i, 0x3F6E8F, 0xFBF6EA, 0xD9714B, 0xEFB23F)));
  }
  EACH(i, 2) AT(-.92f + i * .24f, 0, 1.15f + i * .15f) TURN(.4f - i * .6f) SIZE(1.1f - i * .3f) {
    bag(.3f, .36f, .13f, .005f, PLAIN(i ? 0xFBF6EA : 0xEE7440), INK);
    disc(0, .19f, .065f, .06f, .004f, PLAIN(i ? 0xEE7440 : 0xFBF6EA));
  }
  rod(v(-1.5f, 2.82f, .6f), v(1.5f, 2.82f, .6f), .014f, INK);
  EACH(i, 4) AT((i - 1.5f) * .62f, 2.76f, .6f) {
    rod(v(0, 0, 0), v(0, .06f, 0), .008f, INK);
    LEAN(i < 2 ? -.3f : .3f) {
      drum(0, -.1f, 0, .05f, .04f, .12f, INK);
      orb(0, -.095f, 0, .04f, BULB);
    }
    light(v(0, -.2f, 0), .04f, WARM, .12f);
  }
}

/* It faces the viewer, with its hub on the origin. */
static void wheel(float r) {
  SIZE(r) {
    STRETCH(1, 1, 1.3f) ring(0, 0, 0, .78f, .22f, CLOTH(0x26272B));
    disc(0, 0, 0, .62f, .3f, INK);
    ring(0, 0, .2f, .6f, .05f, STEEL);
    EACH(i, 5) LEAN(i * 2 * PI / 5) rod(v(0, 0, .2f), v(0, .56f, .2f), .075f, STEEL);
  }
}
/* A small car, 3.3 long, with its nose towards +x. */
static void car(int paint) {
  int glass = SHINY(0x35566B);
  Piece *body = PLATE(1.5f, .2f, paint, -1.42f, .4f, 1.45f, .4f, 1.45f, .6f, .75f, .74f, -1.4f, .76f);
  PLATE(1.3f, .14f, paint, -1.36f, .8f, .74f, .8f, .2f, 1.3f, -.95f, 1.32f);
  PLATE(1.32f, .03f, glass, -.26f, 1, .56f, 1, .2f, 1.3f, -.26f, 1.31f);
  PLATE(1.32f, .03f, glass, -1.16f, 1, -.4f, 1, -.4f, 1.31f, -.92f, 1.31f);
  AT(.56f, 1.155f, 0) LEAN(.824f) soft(0, -.2f, 0, .06f, .48f, 1.06f, .03f, glass);
  BOTH(z) {
    BOTH(x) AT(x * .98f, .33f, z * .66f) {
      cut(body, disc(0, 0, 0, .39f, .5f, INK));
      STRETCH(1, 1, z) wheel(.33f);
    }
    blob(1.6f, .68f, z * .48f, .07f, .075f, .16f, LAMP(0xFFF6E0));
    blob(.55f, 1.02f, z * .76f, .05f, .055f, .09f, paint);
    EACH(i, 2) soft(-.14f - i * .72f, .78f, z * .745f, .16f, .03f, .04f, .015f, STEEL);
  }
  soft(1.63f, .53f, 0, .06f, .11f, .56f, .03f, INK);
  soft(1.58f, .25f, 0, .16f, .13f, 1.2f, .06f, INK);
  block(1.66f, .33f, 0, .02f, .11f, .36f, SATIN(0x2F66C9));
}
static void spanner(float length) {
  SIZE(length) {
    block(0, -.4f, 0, .09f, .8f, .04f, STEEL);
    cut(disc(0, .42f, 0, .13f, .04f, STEEL), block(0, .4f, 0, .11f, .3f, .2f, STEEL));
    ring(0, -.46f, 0, .07f, .03f, STEEL);
  }
}

/* A polished red car in a clean bay, with tyres, a board of spanners and a honeycomb of lights. */
static void garage(void) {
  room(PLAIN(0xEEECE6), SHINY(0xCDD1D3), .6f);
  wainscot(1.15f, PLAIN(0x7C9DBD), SATIN(0xF6BE3F));
  block(0, 2.5f, .01f, 9, 1, .03f, PLAIN(0x3A4653));
  EACH(i, 9) AT((i - 4) * .346f, 2.78f, .04f) EACH(k, 6) LEAN(k * PI / 3)
    rod(v(.173f, -.1f, 0), v(.173f, .1f, 0), .009f, LAMP(0xFFFFFF));
  AT(-.72f, 1.42f, 0) {
    framed(1.1f, .85f, PLAIN(0x2F5F94), STEEL);
    EACH(i, 4) AT(-.42f + i * .17f, .45f, .05f) spanner(.58f - i * .08f);
    EACH(i, 3) AT(.24f + i * .1f, .52f, .05f) {
      rod(v(0, 0, 0), v(0, .15f, 0), .024f, SATIN(i % 2 ? 0xF6BE3F : 0xE8503A));
      rod(v(0, 0, 0), v(0, -.3f + i * .04f, 0), .008f, STEEL);
    }
  }
  shelf(.72f, 1.62f, 1.25f, SATIN(0xF6BE3F));
  BOTH(x) AT(.72f + x * .3f, 1.9f, .13f) wheel(.28f);
  AT(-1.08f, 0, .25f) {
    cabinet(.62f, 1, 1, 5, INK, SATIN(0xF0A92F));
    EACH(i, 3) AT((i - 1) * .15f, 1, .05f) bottle(.05f, .22f, SATIN(NTH(i, 0xE8503A, 0xFBF6EA, 0x2FA59B)), INK);
  }
  AT(.28f, 0, .66f) TURN(-2.7f) SIZE(.57f) car(SHINY(0xDB3226));
  block(0, 0, 1.72f, 4, .002f, .06f, PLAIN(0xF6BE3F));
  EACH(i, 3) AT(-.95f, .07f + i * .135f, 1.25f) STRETCH(1, 1.2f, 1) hoop(0, 0, 0, .16f, .06f, CLOTH(0x2B2C30));
}

static void bucket(Bloom kind, int c) {
  drum(0, 0, 0, .085f, .115f, .26f, ONE_OF(METAL(0xC9D2D4), WHITE, CLAY));
  bunch(.25f, .17f, kind == Daisy ? 13 : 19, kind, c);
}

/* Steps of flowers in buckets on both sides of an arch that is overgrown with roses. */
static void flowers(void) {
  static const struct { Bloom kind; int c; } kinds[] = {
    {Rose, 0xF2788F}, {Daisy, 0xFFC526}, {Spike, 0x9C82DB}, {Tulip, 0xF0503F}, {Daisy, 0xFFFFFF}, {Rose, 0xD92F48},
    {Tulip, 0xFFC94A}, {Rose, 0xFFC2A3}, {Spike, 0x7FA6EB}, {Tulip, 0xF79AC0}, {Daisy, 0xFF8F45},
  };
  Piece *wall = room(BRICKS(0xF7F1E6), SLABS(0xDDB99A), .65f);
  cut(wall, arch(0, 0, 0, 1.2f, 2.5f, .3f, PLAIN(0xA8CBB4)));
  EACH(i, 19) {
    V p = i < 13 ? v(.65f * cosf(i * PI / 12), 1.9f + .65f * sinf(i * PI / 12), .06f)
      : v(i % 2 ? .65f : -.65f, 1.73f - (i - 13) / 2 * .17f, .06f);
    foliage(p, .12f, 34, .09f);
    EACH(k, 3) AT(p.x, p.y, .18f)
      bloom(mulv(anyWay(), v(.1f, .1f, .01f)), v(0, .4f, 1), Rose, ONE_OF(0xF2788F, 0xFFF3E6, 0xFBB5B5));
  }
  globeLamp(0, 2.08f, .02f, .09f);
  AT(0, 0, .15f) {
    table(.8f, .42f, .8f, OAK, WHITE);
    AT(0, .8f, 0) SIZE(1.2f) {
      vase(.09f, .22f, CHINA);
      bunch(.2f, .19f, 13, Rose, 0xF79AA8);
      TURN(1) bunch(.22f, .2f, 9, Daisy, 0xFFFFFF);
    }
    AT(0, 0, .05f) {
      int can = SATIN(0x3F8F7A);
      drum(0, 0, 0, .11f, .1f, .24f, can);
      ring(.1f, .16f, 0, .09f, .01f, can);
      rod(v(-.08f, .05f, 0), v(-.25f, .26f, 0), .016f, can);
      AT(-.25f, .25f, 0) LEAN(.7f) drum(0, 0, 0, .015f, .045f, .05f, BRASS);
    }
  }
  int next = 0;
  BOTH(x) {
    EACH(step, 3) AT(x * (.98f - step * .08f), 0, .25f + step * .42f) {
      float h = .9f - step * .45f;
      if (step < 2) table(.74f, .34f, h, OAK, OAK);
      BOTH(i) AT(i * .18f, h, 0) {
        bucket(kinds[next].kind, kinds[next].c);
        next = (next + 1) % COUNT(kinds);
      }
    }
    AT(x * 1.08f, 2.3f + x * .1f, .35f) SIZE(1.35f) {
      ivy(.45f, CLAY);
      BOTH(i) rod(v(i * .075f, .1f, 0), v(0, .7f, 0), .003f, WALNUT);
    }
  }
}
