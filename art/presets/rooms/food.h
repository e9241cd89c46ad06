/* Places to eat and drink. */

static void lantern(float x, float y, float z, float r) {
  rod(v(x, y, z), v(x, 3.5f, z), .004f, INK);
  AT(x, y, z) SIZE(r) {
    EACH(i, 14) TURN(i * PI / 7) blob(0, 0, .42f, .42f, .78f, .58f, LIT(0xD92B1A));
    BOTH(end) drum(0, end * .78f - .09f, 0, .42f, .42f, .18f, BRASS);
    drum(0, -1.7f, 0, .12f, .06f, .65f, CLOTH(0xF0B23F));
    rod(v(0, -1.1f, 0), v(0, -.8f, 0), .02f, BRASS);
  }
  light(v(x, y - r * 2.1f, z), .05f, WARM, .08f);
}
/* A table laid for hot pot: a copper pot with its chimney, dishes and bowls. */
static void hotPotTable(void) {
  roundTable(.43f, .72f, MARBLE(0xFBF5EA), WALNUT);
  AT(0, .72f, 0) {
    int copper = METAL(0xE8935A);
    drum(0, 0, 0, .11f, .07f, .08f, copper);
    drum(0, .07f, 0, .12f, .2f, .11f, copper);
    drum(0, .17f, 0, .18f, .18f, .014f, SHINY(0xD8391E));
    drum(0, .17f, 0, .07f, .035f, .19f, copper);
    BOTH(x) ring(x * .205f, .12f, 0, .03f, .006f, BRASS);
    EACH(i, 10) TURN(i * .63f) orb(0, .19f, .125f, .02f, ONE_OF(0xFBF1DF, 0x69B04F, 0xF4C242));
    EACH(i, 6) TURN(i * PI / 3 + .5f) AT(0, 0, .32f) {
      if (i % 2) bowl(.065f, CHINA);
      else {
        drum(0, 0, 0, .06f, .1f, .02f, CHINA);
        EACH(k, 7) orb(between(-.05f, .05f), .04f, between(-.04f, .04f), .028f, i == 4 ? 0xE2635A : green());
      }
    }
    BOTH(x) AT(x * .12f, .26f, 0) strokes("M0 0 Q.04 .05 0 .1 Q-.04 .15 0 .2", .007f, LIT(0xFFFFFF));
  }
}

/* Red lanterns, a glowing bowl of noodles, and two tables before a red bench. */
static void restaurant(void) {
  room(BRICKS(0xE3C9A8), SLABS(0xD2C0A8), .3f);
  disc(0, 1.92f, .02f, .56f, .05f, SATIN(0x8F2A20));
  ring(0, 1.92f, .04f, .56f, .02f, BRASS);
  neon(0, 1.86f, .1f, "M-3.2 0 L3.2 0 Q3 -2 1.2 -2.7 L1.2 -3.2 L-1.2 -3.2 L-1.2 -2.7 Q-3 -2 -3.2 0"
    " M-2.4 2.4 L3.4 3.6 M-2.4 1.9 L3.6 2.3 M-1.5 0 L-1.5 3 M-.7 0 L-.7 3.2 M.1 0 L.1 3.3", 0xFFD98F);
  BOTH(x) {
    block(x * 1.12f, 1, .01f, .7f, 2.2f, .02f, LIT(0xEDC08A));
    lattice(x * 1.12f, 1, .03f, .7f, 2.2f, 5, 12, .022f, WALNUT);
    lantern(x * .82f, 2.3f, .7f, .21f);
    lantern(x * .42f, 2.76f, .45f, .14f);
    AT(x * .76f, 0, .92f) hotPotTable();
    AT(x * .86f, 0, 1.42f) stool(.45f, SATIN(0xB8382A), WALNUT);
  }
  wainscot(1.05f, WALNUT, WALNUT);
  EACH(i, 17) soft((i - 8) * .18f, .42f, .08f, .185f, .58f, .12f, .05f, SATIN(0xB8382A));
  soft(0, .32f, .26f, 3.2f, .13f, .46f, .05f, SATIN(0xB8382A));
  block(0, 0, .22f, 3.2f, .33f, .42f, WALNUT);
}

static void espressoMachine(int m) {
  block(0, 0, .03f, .6f, .05f, .36f, STEEL);
  block(0, .04f, -.06f, .56f, .22f, .18f, STEEL);
  soft(0, .23f, 0, .62f, .18f, .34f, .04f, m);
  BOTH(x) AT(x * .14f, 0, .11f) {
    drum(0, .17f, 0, .035f, .045f, .07f, STEEL);
    rod(v(0, .19f, 0), v(x * .07f, .18f, .13f), .012f, INK);
    AT(0, .05f, 0) cup(CHINA);
    disc(0, .32f, .06f, .035f, .02f, CHINA);
    ring(0, .32f, .07f, .035f, .006f, STEEL);
  }
  EACH(i, 4) AT((i - 1.5f) * .13f, .41f, 0) SIZE(.8f) cup(CHINA);
}
/* Milk tea with pearls and a straw. */
static void milkTea(int c) {
  drum(0, 0, 0, .04f, .056f, .17f, SHINY(c));
  drum(0, .165f, 0, .06f, .056f, .02f, CHINA);
  rod(v(0, .17f, 0), v(.02f, .27f, 0), .007f, INK);
  EACH(i, 16) TURN(i * .8f) orb(0, .015f + i / 8 * .022f, .037f, .01f, SHINY(0x3A2218));
}

/* An oak bar with an espresso machine before green tiles, under a glowing cup and the menu. */
static void cafe(void) {
  room(PLAIN(0xF0E1C8), TERRAZZO(0xE8DAC4), .55f);
  wainscot(1.62f, TILES(0x2F6E58), OAK);
  arch(0, 1.65f, .01f, .92f, 1.1f, .04f, PLAIN(0x5B3826));
  neon(-.02f, 2.06f, .095f, "M-2.2 1 L2 1 Q2.1 -2 0 -2 Q-2.3 -2 -2.2 1 M2 .5 Q3.5 .6 3.2 -.4 Q2.9 -1.1 1.6 -1.1"
    " M-2.6 -2.6 L2.6 -2.6 M-.8 1.8 Q-.1 2.4 -.8 3 Q-1.5 3.6 -.8 4.2 M.7 1.8 Q1.4 2.4 .7 3 Q0 3.6 .7 4.2", 0xFFDDA0);
  AT(-.95f, 1.78f, 0) {
    framed(.62f, .62f, PLAIN(0x2C3230), OAK);
    AT(-.04f, .5f, .03f) writing(.38f, 5, .095f, PAPER);
    EACH(i, 5) disc(.22f, .5f - i * .095f, .03f, .017f, .004f, PLAIN(0xF0B23F));
  }
  shelf(.98f, 1.85f, .8f, OAK);
  EACH(i, 4) AT(.7f + i * .18f, 1.85f, .13f) jar(.065f, .22f, i % 2 ? PLAIN(0xC79458) : SHINY(0x5B3826), BRASS);
  shelf(.98f, 2.28f, .8f, OAK);
  AT(1.2f, 2.28f, .14f) ivy(.3f, WHITE);
  BOTH(x) pendant(x * .68f, 2.5f, .65f, .16f, SATIN(0xD9743F));
  AT(0, 0, .55f) {
    counter(2.3f, .95f, OAK, MARBLE(0xFBF7EE));
    AT(-.62f, .95f, 0) SIZE(1.08f) espressoMachine(SHINY(0xE0603A));
    AT(-.12f, .95f, -.05f) {
      soft(0, 0, 0, .14f, .28f, .16f, .03f, INK);
      drum(0, .28f, 0, .035f, .085f, .15f, SHINY(0x7A4A2B));
      drum(0, .43f, 0, .088f, .08f, .02f, INK);
    }
    EACH(i, 3) AT(.42f + i * .18f, .95f, .15f) SIZE(1.25f) milkTea(NTH(i, 0xDDAF7C, 0xA9CC7B, 0xF4A9A0));
    AT(1.03f, .95f, 0) smallPlant(CLAY);
  }
  BOTH(x) AT(x * .85f, 0, 1.15f) stool(.64f, SATIN(0xC4733E), INK);
}

/* A loaf that lies along x, with pale cuts. */
static void loaf(float length, float r) {
  Piece *crust = blob(0, r * .8f, 0, length / 2, r, r, SATIN(ONE_OF(0xD38A3A, 0xC2742E, 0xE0A04C)));
  EACH(i, 3) AT((i - 1) * length * .22f, r * 1.3f, r * .72f) LEAN(-.5f)
    cut(crust, blob(0, 0, 0, r * .17f, r * .7f, r * .42f, PLAIN(0xFBE5B5)));
}
static void croissant(void) {
  for (int i = -3; i <= 3; i++) LEAN(i * .42f) {
    float r = .052f - abs(i) * .01f;
    blob(0, .075f, 0, .026f, r, r, SATIN(i % 2 ? 0xE5A548 : 0xD48A35));
  }
}
/* With dabs of cream and strawberries. */
static void cake(float r, float h, int icing) {
  drum(0, 0, 0, r, r, h, icing);
  drum(0, h * .38f, 0, r * 1.01f, r * 1.01f, h * .16f, PLAIN(0xFFF8EC));
  int count = r * 62;
  EACH(i, count) TURN(i * 2 * PI / count) {
    orb(0, h, r * .76f, .026f, PLAIN(0xFFF8EC));
    blob(0, h + .035f, r * .76f, .019f, .025f, .019f, SHINY(0xDF2C35));
  }
}

/* Shelves of bread under a striped awning, and a show case of cakes. */
static void bakery(void) {
  room(BRICKS(0xF3E4CE), SLABS(0xE9CFAE), .55f);
  AT(0, 2.98f, .02f) awning(3.06f, .55f, 17, CLOTH(0xF0A63A));
  BOTH(x) EACH(row, 3) AT(x * .95f, 1.38f + row * .37f, 0) {
    shelf(0, 0, .84f, OAK);
    if ((row + (x > 0)) % 2) EACH(i, 3) AT((i - 1) * .27f, -.015f, .16f) SIZE(1.15f) croissant();
    else BOTH(i) AT(i * .2f, 0, .14f) loaf(.37f, .1f);
  }
  AT(0, 1.98f, 0) {
    disc(0, 0, .02f, .39f, .04f, SATIN(0x6B4028));
    ring(0, 0, .045f, .35f, .008f, BRASS);
    AT(0, -.17f, .05f) STRETCH(2.5f, 2.5f, 1) croissant();
  }
  AT(.2f, 0, .6f) {
    int mint = SATIN(0x93C4B2);
    counter(1.75f, .52f, mint, WHITE);
    block(0, .5f, -.2f, 1.72f, .42f, .02f, PLAIN(0xD9AE7E));
    lattice(0, .53f, .29f, 1.76f, .39f, 3, 1, .016f, BRASS);
    soft(0, .92f, 0, 1.83f, .03f, .62f, .012f, WHITE);
    EACH(i, 3) AT((i - 1) * .58f, .52f, .1f) {
      light(v(0, .34f, .16f), .03f, 0xFFEBD0, .03f);
      BOTH(k) AT(k * .135f, 0, 0) cake(.115f, .13f, SATIN(NTH(i + k + 1, 0xF4A3A8, 0x6B3B25, 0xF6D06B, 0xB5D18A)));
    }
    AT(.5f, .95f, .05f) {
      roundTable(.22f, .1f, CHINA, CHINA);
      AT(0, .1f, 0) cake(.18f, .14f, SATIN(0xF7B5B8));
      AT(0, .24f, 0) cake(.1f, .13f, SATIN(0xF7B5B8));
    }
    AT(-.45f, .95f, .1f) {
      block(0, 0, 0, .6f, .025f, .3f, WALNUT);
      BOTH(i) AT(i * .14f, .025f, 0) loaf(.26f, .08f);
    }
  }
  AT(-.95f, 0, .95f) {
    EACH(i, 11) hoop(0, .02f + i * .04f, 0, .14f + i * .005f, .022f, WOOD(0xC99A5B));
    EACH(i, 5) AT((i - 2) * .045f, .62f + i % 2 * .08f, i % 2 * -.08f) LEAN(PI / 2 - (i - 2) * .13f) AT(0, -.04f, 0)
      loaf(.8f, .05f);
  }
}

/* A moon window on misty hills, a scroll that says "tea", bamboo, and a low table laid with clay ware. */
static void tea(void) {
  Piece *wall = room(PLAIN(0xE6D8BF), PLANKS(0xB98C5C), .55f);
  skirting(WALNUT);
  AT(-.22f, 1.75f, 0) {
    cut(wall, disc(0, 0, 0, .82f, 2, WALNUT));
    ring(0, 0, 0, .82f, .035f, WALNUT);
    block(0, -2, -.9f, 4, 4, .02f, SCREEN(0xFFEBC4));
    disc(.3f, .42f, -.85f, .15f, .01f, SCREEN(0xF08A5A));
    static const int hills[] = {0xCBD9CB, 0x9DBBAE, 0x648F84};
    EACH(row, 3) EACH(i, 4) AT(i * .62f - 1.1f + row % 2 * .3f, between(0, .25f) - row * .3f, -.8f + row * .15f)
      PLATE(.24f, .12f, SCREEN(hills[row]), -.9f, -1.2f, -.2f, -.3f, 0, 0, .16f, -.16f, .9f, -1.2f);
    AT(0, 0, -.12f) {
      strokes("M-.85 .2 Q-.6 .25 -.45 .45 L-.1 .56 M-.6 .29 L-.3 .24 M-.45 .45 L-.42 .64", .01f, SATIN(0x4A2E20));
      EACH(i, 16) {
        float t = rnd();
        AT(-.68f + t * .56f, .27f + t * .3f + between(-.13f, .1f), .03f) SIZE(.42f)
          bloom(v(0, 0, 0), v(0, .3f, 1), Daisy, LIT(0xEE6F78));
      }
    }
  }
  AT(1.01f, 1.3f, .02f) {
    block(0, 0, 0, .48f, 1.25f, .01f, CLOTH(0x9FB09A));
    block(0, .14f, .004f, .4f, .95f, .01f, PAPER);
    EACH(i, 2) rod(v(-.26f, i * 1.25f, .01f), v(.26f, i * 1.25f, .01f), .016f, WALNUT);
    AT(0, .68f, .012f) STRETCH(.036f, .044f, .01f)
      strokes("M-4 3.6 L4 3.6 M-1.7 4.8 L-1.5 2.6 M1.7 4.8 L1.5 2.6 M0 2.3 Q-1.6 .2 -4.5 -.9 M0 2.3 Q1.6 .2 4.5 -.9"
        " M-2.5 -1.3 L2.5 -1.3 M0 .3 L0 -4.8 L-.9 -4.3 M-1.6 -2.5 L-3.2 -4.1 M1.6 -2.5 L3.2 -4.1", .36f,
        PLAIN(0x22201E));
    block(-.1f, .25f, .01f, .06f, .06f, .004f, PLAIN(0xC4382A));
  }
  block(0, 2.76f, .005f, 9, .4f, .01f, LIT(0xF3D9A8));
  lattice(0, 2.76f, .02f, 3.2f, .3f, 22, 2, .022f, WALNUT);
  AT(1.05f, 0, .24f) {
    cabinet(.7f, .78f, 2, 3, WALNUT, WOOD(0x96603A));
    EACH(i, 3) AT((i - 1) * .19f, .78f, .05f)
      jar(.07f, .17f + i % 2 * .06f, SHINY(i % 2 ? 0x3F6E9E : 0x8FBBA6), WALNUT);
  }
  AT(-1.13f, 0, .42f) {
    pot(.19f, .32f, SATIN(0x59645F));
    bamboo(2.3f);
  }
  AT(-.15f, 0, .62f) {
    table(1.4f, .56f, .56f, WALNUT, WALNUT);
    block(0, .45f, .22f, 1.2f, .07f, .02f, WALNUT);
    block(0, .56f, .03f, .9f, .035f, .32f, OAK);
    AT(.2f, .595f, 0) SIZE(1.35f) teapot(SATIN(0xA04A2C));
    EACH(i, 3) AT(-.36f + i * .13f, .595f, .1f) bowl(.055f, SHINY(0xB5DBC8));
  }
  block(0, 0, 1.08f, 2.05f, .01f, 1.3f, CLOTH(0xDCC795));
  BOTH(x) EACH(i, 3) drum(x * .76f, .01f + i * .045f, 1.25f, .22f, .22f, .05f, WOOD(0xCFA765));
}
