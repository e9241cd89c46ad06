/* Each subject in two arrangements before the same backdrop. */

static void fruitLeaf(V from, V way, float length) { leaf(from, way, length, length * .45f, SATIN(0x3F8A3F)); }
/* Rests on the floor. */
static void orange(float x, float y, float z, float r) {
  AT(x, y + r, z) {
    orb(0, 0, 0, r, SATIN(0xF58A14));
    drum(0, r * .96f, 0, r * .07f, r * .05f, r * .08f, SATIN(0x5F6A2A));
  }
}
/* Half an orange that shows its flesh to the viewer. */
static void halfOrange(float r) {
  AT(0, r, 0) {
    cut(orb(0, 0, 0, r, SATIN(0xF58A14)), block(0, -2 * r, 2 * r, 4 * r, 4 * r, 4 * r, PLAIN(0xFFE9BE)));
    EACH(i, 10) LEAN(i * PI / 5 + .1f) SIZE(r)
      PLATE(.05f, .05f, SHINY(0xFFA020), -.005f, .17f, .005f, .17f, .17f, .74f, 0, .8f, -.17f, .74f);
  }
}
static void juice(float h) {
  SIZE(h) {
    drum(0, 0, 0, .24f, .31f, .8f, SHINY(0xFFB22E));
    drum(0, .78f, 0, .31f, .33f, .16f, SHINY(0xFFF3DA));
    rod(v(-.05f, .8f, 0), v(.16f, 1.35f, 0), .026f, SATIN(0xE8503A));
    AT(.32f, .82f, .12f) TURN(.25f) SIZE(.19f) halfOrange(1);
  }
}
static void crate(float w, float h, float d) {
  BOTH(side) {
    EACH(i, 3) soft(0, i * h / 3, side * d / 2, w, h / 3 - .02f, .025f, .01f, OAK);
    EACH(i, 3) soft(side * w / 2, i * h / 3, 0, .025f, h / 3 - .02f, d, .01f, OAK);
    BOTH(x) block(x * (w / 2 - .03f), 0, side * (d / 2 + .02f), .05f, h, .02f, OAK);
  }
  block(0, 0, 0, w, .03f, d, OAK);
}
static void fruit(int second) {
  stage(1.7f, 1.05f, PLAIN(0xF8C63C));
  if (second) {
    AT(-.22f, 0, -.15f) TURN(.22f) {
      crate(.95f, .36f, .55f);
      EACH(row, 2) EACH(i, 4) orange((i - 1.5f) * .225f, .2f + row * .03f, .14f - row * .27f, .125f);
      EACH(i, 3) orange((i - 1) * .225f, .4f, 0, .125f);
      EACH(i, 5) fruitLeaf(v((i - 2) * .2f, .5f, .05f), v((i - 2) * .5f, .7f, .6f), .2f);
    }
    AT(.56f, 0, .05f) juice(.62f);
    AT(.2f, 0, .5f) TURN(-.3f) halfOrange(.15f);
    orange(-.62f, 0, .42f, .13f);
    return;
  }
  AT(-.08f, 0, 0) {
    orange(-.42f, 0, 0, .29f);
    orange(.14f, 0, -.16f, .27f);
    orange(-.14f, .43f, -.1f, .27f);
    fruitLeaf(v(-.13f, .96f, -.1f), v(1, .5f, .3f), .3f);
    fruitLeaf(v(-.15f, .96f, -.1f), v(-1, .55f, .4f), .27f);
    AT(.1f, 0, .42f) TURN(-.15f) halfOrange(.2f);
    AT(.58f, 0, .08f) juice(.7f);
  }
}

static void cakeStand(float r) {
  drum(0, 0, 0, r * .55f, r * .3f, .02f, CHINA);
  drum(0, .01f, 0, r * .2f, r * .2f, .09f, CHINA);
  drum(0, .09f, 0, r * .94f, r, .025f, CHINA);
}
static void candle(float x, float z, int c) {
  rod(v(x, 0, z), v(x, .1f, z), .007f, SATIN(c));
  blob(x, .125f, z, .008f, .018f, .008f, LAMP(0xFFD27A));
}
static void bakedGoods(int second) {
  stage(1.6f, 1.13f, PLAIN(0xA6D9C4));
  if (second) {
    AT(0, 0, -.1f) {
      EACH(i, 8) hoop(0, .03f + i * .045f, 0, .36f + i * .012f, .028f, WOOD(0xC99A5B));
      drum(0, 0, 0, .36f, .42f, .3f, WOOD(0xB98848));
      EACH(i, 4) AT((i - 1.5f) * .14f, .62f, -.08f) LEAN(PI / 2 - (i - 1.5f) * .16f) loaf(.86f, .075f);
      EACH(i, 3) AT((i - 1) * .24f, .3f, .2f) SIZE(1.9f) croissant();
    }
    AT(.55f, 0, .35f) TURN(-.2f) SIZE(1.1f) loaf(.36f, .11f);
    AT(-.56f, 0, .38f) SIZE(2) TURN(.2f) croissant();
    return;
  }
  AT(-.1f, 0, -.05f) SIZE(2.5f) {
    cakeStand(.2f);
    AT(0, .115f, 0) cake(.17f, .12f, SATIN(0xFFF7EE));
    AT(0, .235f, 0) cake(.1f, .09f, SATIN(0xF8B4BC));
    AT(0, .33f, 0) EACH(i, 3) candle((i - 1) * .03f, i % 2 * .01f, NTH(i, 0xF3B62B, 0x4B8FD8, 0xF3B62B));
  }
  AT(.58f, 0, .3f) SIZE(2) TURN(-.2f) croissant();
  AT(-.62f, 0, .3f) TURN(.25f) loaf(.34f, .11f);
}

static void serum(float h, int glass, int label) {
  SIZE(h) {
    drum(0, 0, 0, .2f, .2f, .6f, glass)->r = .05f;
    drum(0, .14f, 0, .204f, .204f, .3f, label)->r = .004f;
    drum(0, .58f, 0, .1f, .085f, .07f, glass);
    drum(0, .63f, 0, .1f, .1f, .14f, BRASS);
    drum(0, .76f, 0, .065f, .055f, .2f, SATIN(0xFFF8F2))->r = .05f;
  }
}
static void cream(float r) {
  drum(0, 0, 0, r, r, r * .8f, SHINY(0xFFF6F0))->r = r * .2f;
  drum(0, r * .78f, 0, r * 1.03f, r * 1.03f, r * .5f, BRASS)->r = r * .08f;
}
static void care(int second) {
  int rose = PLAIN(0xF3B9B6), deep = SATIN(0xDB7F86);
  stage(1.55f, 1.12f, rose);
  if (second) {
    AT(0, 0, -.6f) arch(0, 0, 0, 1.1f, 1.12f, .12f, deep);
    drum(0, 0, 0, .62f, .62f, .13f, SATIN(0xFCE8E2));
    AT(0, .13f, 0) {
      AT(-.26f, 0, 0) serum(.78f, SHINY(0xB4613A), PAPER);
      AT(.08f, 0, -.08f) serum(.62f, SHINY(0xD98E52), PAPER);
      AT(.3f, 0, .14f) cream(.14f);
    }
    EACH(i, 5) AT(-.62f + i * .06f, 0, .36f + i % 2 * .1f) bloom(v(0, .05f, 0), v(i - 2, 2, 2), Rose, 0xFFF3EC);
    return;
  }
  AT(.35f, .62f, -.6f) ring(0, 0, 0, .42f, .05f, deep);
  drum(-.38f, 0, -.2f, .34f, .34f, .34f, deep);
  drum(.12f, 0, .1f, .44f, .44f, .16f, SATIN(0xFCE8E2));
  AT(.12f, .16f, .1f) serum(.92f, SHINY(0xB4613A), PAPER);
  AT(-.42f, .34f, -.2f) cream(.18f);
  orb(.68f, .13f, .25f, .13f, SATIN(0xF6C06B));
  AT(-.5f, 0, .38f) SIZE(2.2f) EACH(i, 3)
    bloom(v((i - 1) * .07f, .035f, i % 2 * .03f), v(i - 1, 1.6f, 1.6f), Rose, NTH(i, 0xFFF3EC, 0xF28B95, 0xFFF3EC));
}

static void noodles(float r) {
  SIZE(r) {
    bowl(1, SHINY(0x24507A));
    hoop(0, .85f, 0, .96f, .035f, CHINA);
    drum(0, .5f, 0, .8f, .86f, .12f, SHINY(0xC4601F));
    EACH(i, 34) {
      float a = i * 2.4f, out = .09f + .55f * sqrtf(i / 34.f);
      AT(.16f * cosf(a), .64f + .06f * (1 - out), .16f * sinf(a)) TIP(.12f * sinf(a * 3)) LEAN(.12f * cosf(a * 2))
        hoop(0, 0, 0, out, .032f, SATIN(ONE_OF(0xF6CF74, 0xF2C25F)));
    }
    EACH(i, 2) AT(.38f + i * .2f, .74f, .42f - i * .34f) TIP(.5f) LEAN(-.25f) {
      cut(blob(0, 0, 0, .2f, .15f, .25f, SATIN(0xFFFAF0)), block(0, .02f, 0, 1, 1, 1, SATIN(0xFFFAF0)));
      blob(0, .015f, 0, .11f, .02f, .12f, SHINY(0xF59A1C));
    }
    EACH(i, 3) AT(-.46f + i * .15f, .74f + i * .03f, -.1f - i * .2f) TIP(.55f) LEAN(.25f)
      drum(0, 0, 0, .22f, .22f, .045f, SATIN(i % 2 ? 0xD98468 : 0xCB7058));
    EACH(i, 9) leaf(v(-.5f + between(-.1f, .12f), .7f, .38f + between(-.1f, .1f)), add(anyWay(), v(0, 1, .8f)), .3f,
      .16f, green());
    EACH(i, 26) AT(between(-.25f, .3f), .76f, between(-.15f, .5f)) TIP(between(0, 1)) hoop(0, 0, 0, .028f, .011f,
      SATIN(0x6FB548));
  }
}
static void steamer(float r) {
  EACH(i, 2) {
    drum(0, i * r * .42f, 0, r, r, r * .4f, WOOD(0xD9AE6E));
    hoop(0, i * r * .42f + r * .38f, 0, r * .97f, r * .05f, WOOD(0xC0904F));
  }
  EACH(i, 5) TURN(i * 2 * PI / 5) AT(0, r * .86f, i ? r * .55f : 0) {
    blob(0, r * .1f, 0, r * .32f, r * .25f, r * .32f, SATIN(0xFFF8EC));
    EACH(k, 9) TURN(k * .7f) blob(0, r * .27f, r * .08f, r * .03f, r * .07f, r * .09f, SATIN(0xFBEFDC));
  }
}
static void chopsticks(V from, V to) {
  EACH(i, 2) rod(add(from, v(0, 0, i * .05f)), add(to, v(0, 0, i * .02f)), .012f, SATIN(0x3A1B12));
}
static void hotMeal(int second) {
  stage(1.6f, 1.06f, PLAIN(0xC23C27));
  /* From higher up, to look into the bowls. */
  scene.at.y -= .12f;
  scene.eye.y += 2;
  AT(second ? .1f : 0, .38f, -.7f) disc(0, 0, 0, .46f, .06f, SATIN(0xF0B54A));
  if (second) {
    AT(.28f, 0, -.1f) steamer(.36f);
    AT(-.36f, 0, .2f) noodles(.33f);
    AT(.62f, 0, .42f) SIZE(1.7f) cup(CHINA);
    return;
  }
  AT(0, 0, .05f) {
    drum(0, 0, 0, .62f, .62f, .06f, WALNUT);
    AT(0, .06f, 0) noodles(.5f);
    chopsticks(v(-.74f, .6f, .3f), v(.34f, .54f, -.1f));
  }
  AT(.64f, 0, .4f) SIZE(1.9f) cup(CHINA);
}

static void drink(float h, int tea, int lid) {
  SIZE(h) {
    drum(0, 0, 0, .2f, .29f, .8f, SHINY(tea));
    drum(0, .79f, 0, .305f, .3f, .06f, lid);
    cut(orb(0, .84f, 0, .27f, SHINY(0xFFFDF6)), block(0, -1.16f, 0, 2, 2, 2, lid));
    rod(v(.02f, .9f, 0), v(.14f, 1.42f, 0), .034f, SATIN(0x4A2A1C));
    EACH(i, 44) TURN(i * 2.4f) orb(0, .04f + i * .005f, .19f + i * .0006f, .042f, SHINY(0x33190F));
  }
}
static void drinks(int second) {
  stage(1.5f, 1.15f, PLAIN(0xF1D3A9));
  int lid = SATIN(0xFFF9EE);
  if (second) {
    AT(0, 0, -.7f) arch(0, 0, 0, 1, 1.1f, .1f, SATIN(0xDFA366));
    drum(0, 0, 0, .55f, .55f, .12f, SATIN(0xB97745));
    AT(0, .12f, 0) drink(.72f, 0xCF9A66, lid);
    AT(-.6f, 0, .2f) drink(.5f, 0xF2A9A0, lid);
    AT(.6f, 0, .2f) drink(.5f, 0xA8C979, lid);
    return;
  }
  AT(-.42f, 0, 0) drink(.74f, 0xCF9A66, lid);
  AT(.08f, 0, -.22f) drink(.78f, 0xF2A9A0, lid);
  AT(.54f, 0, .05f) drink(.7f, 0xA8C979, lid);
  EACH(i, 3) AT(-.12f + i * .2f, 0, .5f - i % 2 * .08f) TURN(i * .5f - .5f) halfOrange(.085f);
  EACH(i, 12) orb(-.7f + i * .13f + between(-.03f, .03f), .028f, .58f + between(-.08f, .1f), .028f, SHINY(0x33190F));
}

static void gift(float w, float h, int paper, int ribbon) {
  soft(0, 0, 0, w, h, w, .012f, paper);
  soft(0, h * .86f, 0, w * 1.06f, h * .18f, w * 1.06f, .012f, paper);
  soft(0, 0, 0, w * .16f, h * 1.045f, w * 1.075f, .004f, ribbon);
  soft(0, 0, 0, w * 1.075f, h * 1.045f, w * .16f, .004f, ribbon);
  BOTH(x) AT(x * w * .16f, h * 1.14f, 0) LEAN(x * -.5f) STRETCH(1, .62f, 1)
    ring(0, 0, 0, w * .15f, w * .045f, ribbon);
  orb(0, h * 1.1f, 0, w * .07f, ribbon);
}
static void shoppingBag(float w, float h, int paper, int mark) {
  soft(0, 0, 0, w, h, w * .42f, .01f, paper);
  disc(0, h * .48f, w * .212f, w * .2f, .01f, mark);
  BOTH(z) bend(v(-w * .22f, h, z * w * .14f), v(0, h * 1.75f, z * w * .14f), v(w * .22f, h, z * w * .14f), .012f, mark);
}
static void balloon(float x, float y, float z, float r, int c) {
  blob(x, y, z, r, r * 1.16f, r, SHINY(c));
  drum(x, y - r * 1.25f, z, r * .13f, r * .03f, r * .1f, SHINY(c));
  bend(v(x, y - r * 1.25f, z), v(x + .06f, y - r * 2.2f, z), v(x * .7f, 0, z), .004f, PAPER);
}
static void gifts(int second) {
  int gold = SATIN(0xF8C24A), cream = SATIN(0xFFF4E2), red = SATIN(0xC92F2A), teal = SATIN(0x2F8F86);
  stage(1.6f, 1.15f, PLAIN(0xEC5B40));
  if (second) {
    AT(-.4f, 0, -.05f) TURN(.25f) shoppingBag(.52f, .62f, cream, red);
    AT(.12f, 0, -.25f) TURN(-.1f) shoppingBag(.46f, .8f, gold, cream);
    AT(.52f, 0, .12f) TURN(-.3f) gift(.38f, .34f, teal, gold);
    AT(.02f, 0, .42f) TURN(.3f) gift(.24f, .2f, red, cream);
  } else {
    AT(-.02f, 0, -.08f) TURN(.3f) gift(.62f, .5f, cream, red);
    AT(0, .545f, -.08f) TURN(-.15f) gift(.4f, .28f, gold, cream);
    AT(.54f, 0, .18f) TURN(-.35f) gift(.34f, .32f, teal, gold);
    AT(-.56f, 0, .26f) TURN(.2f) gift(.28f, .24f, red, gold);
  }
  BOTH(x) balloon(x * .68f, .86f + x * .08f, -.55f, .16f, x < 0 ? 0xF8C24A : 0xFFF4E2);
  EACH(i, 14) AT(-.75f + i * .115f, 0, .62f + between(-.12f, .12f)) TIP(between(-.1f, .1f))
    drum(0, 0, 0, .035f, .035f, .012f, METAL(0xF8C24A));
}
