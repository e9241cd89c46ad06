/* Places that suit many trades. */

/* Towers as they look from afar, in two rows. */
static void skyline(float from, float to, float tallest) {
  EACH(row, 2) for (float x = from, w; x < to; x += w + .05f) {
    float h = tallest * between(.5f, 1) - row * .45f;
    w = between(.28f, .45f);
    AT(x + w / 2, 0, row * .4f) {
      block(0, -2, 0, w, h + 2, .1f, SCREEN(row ? ONE_OF(0x8FB2D1, 0x7FA5C9, 0xA3BDD4) : 0xC6DAEA));
      for (float y = h - .12f; row && y > -.5f; y -= .11f)
        EACH(i, 3)
          block((i - 1) * w * .28f, y, .06f, w * .18f, .055f, .01f, SCREEN(ONE_OF(0xDCEBF5, 0xC3DAEC, 0xFFF1D2)));
    }
  }
}

/* A desk before a window over the city, and a rising chart on a wall of oak battens. */
static void office(void) {
  Piece *wall = room(PLAIN(0xF1ECE3), PLANKS(0xD8B88E), .55f);
  window(wall, -.55f, .5f, 1.8f, 2.3f, 3, 1, SATIN(0x39424E));
  AT(0, 0, -2.5f) skyline(-2.3f, .8f, 2.9f);
  block(1.05f, 0, .005f, 1.1f, 3.5f, .02f, WALNUT);
  battens(1.05f, 0, .02f, 1.1f, 3.5f, OAK);
  AT(.95f, 2.58f, .04f) wallClock(.16f, 10.15f, INK);
  AT(.95f, 1.5f, .05f) {
    framed(.72f, .68f, WHITE, STEEL);
    AT(0, .08f, .03f) SIZE(.56f) chart(PLAIN(0x3E77B8), PLAIN(0xF28A3C));
  }
  AT(.98f, 0, .27f) {
    cabinet(.8f, .8f, 2, 3, WHITE, SATIN(0x46658C));
    AT(-.14f, .8f, 0) books(.4f);
    AT(.22f, .8f, .05f) smallPlant(WHITE);
  }
  AT(-.42f, 0, .45f) {
    table(1.4f, .62f, .76f, OAK, WHITE);
    AT(.42f, 0, 0) cabinet(.38f, .62f, 1, 3, WHITE, WHITE);
    AT(.1f, .76f, -.08f) SIZE(1.15f) {
      monitor(SCREEN(0x2E5F9E));
      AT(0, .19f, .02f) STRETCH(.42f, .27f, 1) chart(SCREEN(0xCFE6FA), SCREEN(0xFFB45E));
    }
    AT(.56f, .76f, .12f) cup(SHINY(0xF28A3C));
    AT(-.52f, .76f, -.05f) {
      drum(0, 0, 0, .08f, .07f, .02f, INK);
      strokes("M0 0 L-.06 .3 L.1 .48", .01f, INK);
      AT(.15f, .37f, 0) LEAN(.4f) drum(0, 0, 0, .09f, .03f, .12f, INK);
    }
  }
  AT(-.78f, 0, 1) TURN(.9f) swivelChair(SATIN(0xC4733E));
  AT(1.08f, 0, 1.25f) SIZE(.62f) tallPlant(1.2f, WHITE);
  rug(1.42f, .75f, CLOTH(0x9FB0C2), CLOTH(0xE9EDF0));
}

static void tripod(float h) {
  rod(v(0, .3f, 0), v(0, h, 0), .013f, INK);
  drum(0, h * .55f, 0, .022f, .022f, .06f, STEEL);
  EACH(i, 3) TURN(i * 2 * PI / 3 + .4f) rod(v(0, .45f, 0), v(0, .012f, .3f), .012f, INK);
}
/* A lamp in a box of cloth that shines towards the viewer. */
static void softbox(void) {
  TIP(PI / 2) {
    drum(0, -.1f, 0, .07f, .07f, .14f, INK);
    drum(0, 0, 0, .08f, .35f, .26f, CLOTH(0x26272B))->r = .008f;
    drum(0, .25f, 0, .325f, .325f, .02f, LAMP(0xFFF6E8));
  }
  light(v(0, 0, .5f), .2f, 0xFFF0DC, .3f);
}

/* A roll of apricot paper sweeps down to a low stage between two soft lamps. */
static void studio(void) {
  int paper = PLAIN(0xEFA883);
  room(BRICKS(0xFAF3E8), PLANKS(0xD5BE9F), 0);
  Piece *sweep = block(0, 0, .95f, 2.3f, 2.75f, 1.5f, paper);
  cut(sweep, soft(0, .006f, 3.21f, 9, 9, 6, .55f, paper));
  AT(0, 2.76f, .24f) TURN(PI / 2) disc(0, 0, 0, .06f, 2.36f, paper);
  rod(v(-1.26f, 2.76f, .24f), v(1.26f, 2.76f, .24f), .014f, INK);
  BOTH(x) {
    rod(v(x * 1.24f, 0, .24f), v(x * 1.24f, 2.84f, .24f), .015f, INK);
    AT(x, 0, .95f) {
      float h = x < 0 ? 2.05f : 1.7f;
      tripod(h);
      AT(0, h, 0) TURN(-x * 1.32f) TIP(.35f) softbox();
    }
  }
  light(v(0, 1.45f, 1.1f), .3f, 0xFFF3E2, .3f);
  drum(0, 0, 1.05f, .56f, .56f, .1f, SATIN(0xFBEFE2))->r = .02f;
  AT(.58f, 0, .6f) stool(.72f, OAK, WHITE);
  AT(-.62f, 0, .62f) {
    drum(0, 0, 0, .14f, .14f, .6f, SATIN(0xFBEFE2));
    AT(0, .6f, 0) {
      vase(.08f, .24f, CLAY);
      bunch(.24f, .12f, 7, Daisy, 0xFFFFFF);
    }
  }
}

/* A sofa full of cushions between a sunny window and a lamp. */
static void home(void) {
  Piece *wall = room(PLAIN(0xEFD8BE), PLANKS(0xCF9F68), .8f);
  skirting(WHITE);
  window(wall, -1.1f, .95f, .9f, 1.65f, 2, 3, WHITE);
  garden(-1.6f, 1.1f);
  curtain(-.56f, .28f, 2.7f, CLOTH(0xFFFAF0));
  rod(v(-1.6f, 2.75f, .13f), v(-.36f, 2.75f, .13f), .014f, WALNUT);
  AT(.08f, 1.35f, 0) {
    framed(.6f, .82f, PAPER, OAK);
    disc(.1f, .6f, .025f, .1f, .008f, PLAIN(0xEFA93A));
    arch(-.08f, .07f, .028f, .3f, .42f, .008f, CLAY);
    arch(.1f, .07f, .034f, .26f, .26f, .008f, PLAIN(0x6F9A7A));
  }
  shelf(.95f, 2.15f, .75f, OAK);
  AT(.78f, 2.15f, .12f) books(.3f);
  AT(1.15f, 2.15f, .14f) ivy(.42f, WHITE);
  AT(.05f, 0, .5f) {
    sofa(2, CLOTH(0x6F9C86));
    AT(-.42f, .46f, .02f) TURN(.3f) LEAN(.08f) cushion(CLOTH(0xF0B23F));
    AT(.43f, .46f, .02f) TURN(-.3f) cushion(CLOTH(0xD9714B));
    AT(.19f, .45f, .08f) LEAN(-.1f) SIZE(.82f) cushion(CLOTH(0xFBF1DF));
  }
  AT(.98f, 0, .38f) floorLamp(1.7f);
  AT(-1.08f, 0, .6f) SIZE(.9f) tallPlant(1.55f, CLAY);
  rug(1.32f, .9f, CLOTH(0xF6EAD5), CLOTH(0xD99A6C));
  AT(.84f, 0, 1.2f) {
    roundTable(.25f, .42f, OAK, OAK);
    AT(-.12f, .42f, .06f) cup(CHINA);
    AT(.07f, .42f, 0) SIZE(.75f) {
      vase(.07f, .18f, CHINA);
      bunch(.18f, .1f, 6, Tulip, 0xF0705A);
    }
  }
  pendant(.08f, 2.55f, .7f, .2f, SATIN(0xE3A84B));
}

/* A brass trolley with suitcases. */
static void luggage(void) {
  soft(0, .1f, 0, .66f, .07f, .42f, .03f, CLOTH(0x9A2B2B));
  BOTH(x) BOTH(z) {
    disc(x * .25f, .05f, z * .16f, .05f, .035f, INK);
    rod(v(x * .3f, .15f, z * .18f), v(x * .3f, 1.2f, z * .18f), .015f, BRASS);
    bend(v(x * .3f, 1.2f, z * .18f), v(x * .3f, 1.5f, z * .18f), v(0, 1.52f, 0), .015f, BRASS);
  }
  orb(0, 1.57f, 0, .04f, BRASS);
  AT(0, .17f, 0) {
    soft(0, 0, 0, .52f, .4f, .3f, .05f, SATIN(0xC9692F));
    BOTH(x) soft(x * .14f, -.002f, 0, .04f, .408f, .31f, .02f, SATIN(0x5E3520));
    AT(0, .4f, 0) bag(.4f, .3f, .2f, .05f, SATIN(0x2F6F7E), INK);
  }
}

/* A marble reception desk under a chandelier, with the world's clocks, five stars and a luggage trolley. */
static void hotel(void) {
  room(PLAIN(0xE9D9C0), SLABS(0xE6D7C0), .25f);
  block(0, 0, .02f, 1.9f, 3.5f, .06f, SATIN(0x1F4A52));
  BOTH(x) {
    block(x * .95f, 0, .04f, .025f, 3.5f, .06f, BRASS);
    block(x * 1.27f, 0, 0, .6f, 3.5f, .02f, WALNUT);
    battens(x * 1.27f, 0, .02f, .6f, 3.5f, WOOD(0xA9733F));
    soft(x * 1.17f, 1.85f, .1f, .07f, .42f, .07f, .035f, BULB);
    block(x * 1.17f, 2.03f, .09f, .09f, .05f, .1f, BRASS);
    light(v(x * 1.17f, 2.05f, .25f), .08f, WARM, .08f);
  }
  EACH(i, 3) AT((i - 1) * .5f, 1.62f, .05f) {
    wallClock(.15f, 2.15f + i * 4, BRASS);
    block(0, -.25f, 0, .18f, .035f, .02f, BRASS);
  }
  EACH(i, 5) AT((i - 2) * .2f, 2.02f, .06f) EACH(k, 5) LEAN(k * 2 * PI / 5)
    PLATE(.02f, .002f, LIT(0xF2C36B), -.022f, .02f, 0, .075f, .022f, .02f, 0, -.005f);
  AT(0, 2.72f, .7f) {
    EACH(tier, 3) AT(0, -tier * .13f, 0) {
      float r = .46f - tier * .14f;
      hoop(0, 0, 0, r, .012f, BRASS);
      EACH(i, 30 - tier * 9) TURN(i * 2 * PI / (30 - tier * 9))
        blob(0, -.08f, r, .02f, .075f, .02f, i % 2 ? BULB : BRASS);
    }
    EACH(i, 3) rod(ry(v(.46f, 0, 0), i * 2.1f), v(0, .7f, 0), .005f, BRASS);
    light(v(0, -.5f, 0), .1f, WARM, .45f);
  }
  AT(.22f, 0, .55f) {
    counter(1.6f, 1, MARBLE(0xFBF5EA), WALNUT);
    block(0, .3f, .27f, 1.62f, .03f, .05f, BRASS);
    AT(-.25f, 1, .18f) {
      drum(0, 0, 0, .085f, .085f, .02f, INK);
      orb(0, .02f, 0, .07f, BRASS);
      drum(0, .08f, 0, .008f, .02f, .035f, BRASS);
    }
    AT(.62f, 1, .05f) SIZE(.85f) {
      vase(.08f, .22f, CHINA);
      bunch(.2f, .15f, 12, Rose, 0xFFF3E6);
    }
    AT(.15f, 1, .15f) TIP(-.3f) block(0, 0, 0, .26f, .1f, .015f, BRASS);
  }
  AT(-.82f, 0, 1.05f) TURN(.25f) SIZE(.92f) luggage();
  AT(1.16f, 0, 1.05f) SIZE(.8f) tallPlant(1.3f, BRASS);
  rug(1.5f, .6f, CLOTH(0x2A5A62), CLOTH(0xE0B566));
}
