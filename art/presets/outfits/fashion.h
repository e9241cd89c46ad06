/* Streetwear: five for men, five for women. */

/* A short cobalt jacket over two shirts. */
OUTFIT(menBlue, 0, PART, 0xE6AF8A, 0x17130F, 0xF3D9A6, 0xFBE9C6,
  int A = CLOTH(0x1F52D1), B = CLOTH(0xFCFBF8), C = CLOTH(0x1B45AF),
    D = CLOTH(p.y * 9 - floorf(p.y * 9) < .5f ? 0xDFE8F7 : 0x6F93DD), E = SHINY(0xCFD5DD), F = CLOTH(0x2A2D36);
  float open = opening(b, .5f, -1.9f, .34f);
  U(shirt(b, .03f, .46f, -2.72f, 0), B); U(shirt(b, .0f, 0, -3, 0), D);
  U(coat(b, .14f, open, -1.95f, 1.94f), A);
  U(band(p, .5f, .17f, .36f), A); U(points(b, .32f, .2f), A);
  U(smax(coat(b, .17f, open, -2, 0), y + 1.72f, .04f), C); U(cuff(b, .17f, 1.95f, .2f), C);
  U(pocket(b, x - .86f, -.55f, .24f, .24f, .15f), A); U(pocket(b, x - .86f, -.35f, .26f, .08f, .19f), C);
  U(patch(b, mx(edge(b, open, -1.95f, .05f), y - .6f), .17f, .04f), E);
  U(trousers(b, .02f, -2.85f), F);)

/* A cream work jacket over forest green. */
OUTFIT(menCream, 0, CROP, 0xD69B73, 0x201916, 0xB9CDB6, 0xD1E0CE,
  int A = CLOTH(0xF6EDD9), B = CLOTH(0x2C6045), C = CLOTH(0xEADDC2), D = CLOTH(0x24503A), E = SATIN(0xB98B52);
  float open = opening(b, .52f, -2.6f, .22f);
  U(shirt(b, .03f, .46f, -2.9f, 0), B);
  U(band(p, .42f, .15f, .12f), B); U(points(b, 0, .08f), B); U(buttons(b, p.x, .45f, .5f, 6, .06f), E);
  U(coat(b, .16f, open, -2.62f, 1.94f), A); U(cuff(b, .19f, 1.95f, .2f), C);
  U(patch(b, edge(b, open, -2.6f, .13f), .2f, .03f), C);
  U(pocket(b, x - .82f, -.5f, .28f, .28f, .17f), A); U(pocket(b, x - .82f, -.26f, .3f, .08f, .21f), C);
  U(pocket(b, x - .84f, -2, .32f, .36f, .17f), A); U(pocket(b, x - .84f, -1.68f, .34f, .09f, .21f), C);
  U(buttons(b, x - .82f, -.28f, 1, 1, .25f), E);
  U(trousers(b, .03f, -2.75f), D);)

/* A black wrap jacket with one buckle. */
OUTFIT(menBlack, 0, PART, 0xEBB994, 0x14110F, 0xD9D6D2, 0xEAE8E5,
  int A = CLOTH(0x303035), B = CLOTH(0xEDEAE4), C = SATIN(0x74747C), D = SHINY(0xD5D7DA);
  U(rollneck(p), B);
  U(shirt(b, .12f, .46f, -2.8f, 1.94f), A); U(band(p, .54f, .2f, .32f), A); U(cuff(b, .14f, 1.95f, .1f), C);
  U(trousers(b, .02f, -2.7f), CLOTH(0x1E1E22));
  float side = mn(flatLine(p.x, y, .3f, .95f, -.42f, -.3f), flatLine(p.x, y, -.42f, -.3f, -.42f, -2.75f));
  U(patch(b, side - .045f, .145f, .035f), C);
  U(patch(b, flatBox(p.x - .02f, y + 1.5f, .44f, .075f, .03f), .17f, .04f), C);
  U(patch(b, fabsf(flatBox(p.x + .4f, y + 1.5f, .13f, .13f, .03f)) - .03f, .21f, .04f), D);
  U(patch(b, flatLine(p.x, y, .62f, -.3f, .98f, -.2f) - .02f, .14f, .03f), D);)

/* An ice-blue hooded shell. */
OUTFIT(menSport, 0, CROP, 0xDFA47D, 0x1B1615, 0xC8D8F0, 0xDDE8F8,
  int A = SATIN(overSeam(p) > .1f ? 0x93AFC9 : 0xC4E3F2), B = CLOTH(0x3B5873), C = CLOTH(0xFF7A33), D = CLOTH(0xF4F6F8),
    E = CLOTH(0x2B3B4C);
  U(rollneck(p), D);
  U(shirt(b, .14f, .48f, -2.6f, 1.94f), A); U(hood(p), A); U(cuff(b, .17f, 1.95f, .18f), B);
  U(patch(b, flatLine(p.x, y, .1f, .78f, -.12f, -2.6f) - .05f, .155f, .03f), B);
  U(patch(b, flatLine(p.x, y, .42f, -.1f, .95f, .1f) - .035f, .16f, .035f), C);
  U(patch(b, flatBox(p.x + .66f, y + .35f, .3f, .32f, .06f), .155f, .035f), B);
  U(patch(b, flatBox(p.x + .66f, y + .12f, .32f, .09f, .04f), .2f, .035f), C);
  U(patch(b, flatLine(x, y, .36f, .62f, .32f, .1f) - .025f, .2f, .04f), D);
  U(belt(b, .17f, -2.4f, -2.64f), B);
  U(trousers(b, .03f, -2.6f), E);)

/* A denim jacket over a plum shirt. */
OUTFIT(menPlum, 0, PART, 0xE2A983, 0x231713, 0xE5D3E2, 0xF1E5EF,
  int A = CLOTH(0x6F97C4), B = SATIN(0x6E2E6B), C = CLOTH(0x5E86B5), D = CLOTH(0xD9A15B), E = SATIN(0xEBD8EA),
    F = CLOTH(0x2A2431);
  float open = opening(b, .56f, -2.2f, .3f);
  U(shirt(b, .03f, .44f, -2.95f, 0), B); U(band(p, .42f, .15f, .12f), B); U(points(b, .02f, .08f), B);
  U(buttons(b, p.x, .42f, .5f, 7, .06f), E);
  U(coat(b, .15f, open, -2.2f, 1.6f), A); U(sleeve(b, .07f, 1.94f), B);
  U(cuff(b, .19f, 1.62f, .24f), C);
  U(patch(b, edge(b, open, -2.2f, .12f), .19f, .03f), C);
  U(pocket(b, x - .84f, -.42f, .26f, .3f, .16f), A); U(pocket(b, x - .84f, -.18f, .28f, .09f, .2f), C);
  U(patch(b, mn(flatLine(x, y, .62f, -.8f, .56f, -2), flatLine(x, y, 1.04f, -.8f, .98f, -2)) - .016f, .16f, .025f), D);
  U(smax(coat(b, .18f, open, -2.24f, 0), y + 2, .04f), C);
  U(trousers(b, .02f, -2.9f), F);)

/* A cherry track jacket over a white shirt. */
OUTFIT(womenRed, 1, TAIL, 0xF0BE9C, 0x1F1512, 0xF6D6C6, 0xFDE9DF,
  int A = CLOTH(0xC8203A), B = CLOTH(0xFDFBF8), C = CLOTH(0xA31730), D = SHINY(0xD5D7DA), E = CLOTH(0x2B2C33);
  float open = opening(b, .46f, -.75f, 0);
  U(shirt(b, .03f, .48f, -2.6f, 0), B);
  U(coat(b, .13f, open, -2, 1.94f), A); U(sleeveStripe(b, .155f, 1.9f, .09f), B); U(cuff(b, .16f, 1.95f, .18f), C);
  U(band(p, .5f, .22f, .4f), A); U(patch(b, lapel(b, open, -.75f, .34f), .18f, .03f), C);
  U(zip(b, -.72f, -2, .15f), D);
  U(belt(b, .16f, -1.82f, -2.04f), C);
  U(patch(b, hypot2(p.x - .72f, y + .5f) - .13f, .145f, .03f), B);
  U(trousers(b, .02f, -2.35f), E);)

/* Pale denim over a butter-yellow roll neck. */
OUTFIT(womenDenim, 1, BOB, 0xF3C7A6, 0x5A3422, 0xF5E6BE, 0xFCF3D9,
  int A = CLOTH(0xA5C8E8), B = CLOTH(0xF7DF8E), C = CLOTH(0x92B9DD), D = CLOTH(0xF3B25C), E = SHINY(0xD9A84E),
    F = CLOTH(0xFBF6EA);
  float open = opening(b, .5f, -1.95f, .3f);
  U(shirt(b, .03f, 0, -2.7f, 0), B); U(rollneck(p), B);
  U(coat(b, .15f, open, -1.95f, 1.8f), A); U(cuff(b, .2f, 1.82f, .26f), C);
  U(patch(b, edge(b, open, -1.98f, .12f), .19f, .03f), C); U(points(b, .38f, .22f), A);
  U(pocket(b, x - .78f, -.45f, .24f, .26f, .16f), A); U(pocket(b, x - .78f, -.24f, .26f, .08f, .2f), C);
  float stitches = mn(flatLine(x, y, .58f, -.78f, .5f, -1.7f), flatLine(x, y, .98f, -.78f, .84f, -1.7f));
  U(patch(b, stitches - .016f, .16f, .025f), D);
  U(smax(coat(b, .18f, open, -2, 0), y + 1.76f, .04f), C);
  U(buttons(b, x - .78f, -.26f, 1, 1, .24f), E);
  U(trousers(b, .02f, -2.45f), F);)

/* A cropped black jacket over misty violet. */
OUTFIT(womenBlack, 1, LONG, 0xEFBD9B, 0x17110F, 0xDCD5EA, 0xECE7F5,
  int A = CLOTH(0x29282E), B = SATIN(0xB6A3D6), C = CLOTH(0x4A4852), D = SHINY(0xDDAE5C);
  float open = opening(b, .44f, -1.7f, .12f);
  U(shirt(b, .02f, .5f, -4, 0), B);
  U(coat(b, .13f, open, -1.75f, 1.94f), A);
  U(patch(b, edge(b, open, -1.75f, .07f), .165f, .03f), C); U(cuff(b, .15f, 1.95f, .09f), C);
  U(smax(coat(b, .15f, open, -1.78f, 0), y + 1.7f, .03f), C);
  U(buttons(b, x - .3f, -.35f, .42f, 4, .18f), D);
  U(pocket(b, x - .78f, -1.25f, .24f, .06f, .14f), C); U(pocket(b, x - .78f, -.4f, .22f, .05f, .14f), C);
  U(necklace(b, .5f, .018f, .03f), D); U(buttonAt(b, p.x, .44f, .06f), D);)

/* A belted sage field jacket. */
OUTFIT(womenSage, 1, BUN, 0xE3AA83, 0x2A1C16, 0xEADFCB, 0xF5EDDF,
  int A = CLOTH(0x9DB08F), B = CLOTH(0xFDFBF6), C = CLOTH(0x8BA07D), D = SATIN(0x8A5A3A), E = SHINY(0xD9B36A);
  float open = opening(b, .46f, -.55f, 0);
  U(shirt(b, .02f, .48f, -4, 0), B);
  U(coat(b, .13f, open, -3.1f, 1.7f), A); U(cuff(b, .17f, 1.72f, .26f), C);
  U(band(p, .5f, .16f, .34f), A); U(points(b, .32f, .2f), A);
  U(patch(b, flatBox(p.x, y + 1.85f, .09f, 1.3f, .02f), .15f, .03f), C); U(buttons(b, p.x, -.75f, .5f, 5, .18f), E);
  U(pocket(b, x - .66f, -.5f, .26f, .28f, .14f), A); U(pocket(b, x - .66f, -.26f, .28f, .08f, .18f), C);
  U(pocket(b, x - .7f, -2.5f, .32f, .34f, .14f), A); U(pocket(b, x - .7f, -2.2f, .34f, .09f, .18f), C);
  U(belt(b, .17f, -1.5f, -1.72f), D);
  U(patch(b, fabsf(flatBox(p.x, y + 1.61f, .16f, .15f, .04f)) - .035f, .22f, .04f), E);)

/* A short lilac cardigan with jeans. */
OUTFIT(womenLilac, 1, LONG, 0xF4C9AA, 0x3A241B, 0xCFE0EE, 0xE3EEF7,
  int A = CLOTH(0xC6B0E6), B = CLOTH(0xB59BDC), C = SATIN(0xFFFFFF), D = CLOTH(0x5C86BA), E = CLOTH(0x4D76A9),
    F = CLOTH(0xE6B36D);
  float knit = .013f * sinf(p.x * 34);
  U((shirt(b, .12f, .54f, -1.95f, 1.94f) + knit) * .9f, A);
  U(necklace(b, .68f, .08f, .15f), B); U(cuff(b, .15f, 1.95f, .24f), B);
  U(belt(b, .14f, -1.7f, -1.98f), B);
  U(buttons(b, p.x, .42f, .44f, 5, .17f), C); U(patch(b, flatBox(p.x, y + .6f, .1f, 1.3f, .02f), .15f, .025f), B);
  U(trousers(b, .03f, -1.9f), D);
  U(belt(b, .06f, -2.02f, -2.24f), E);
  U(patch(b, fabsf(hypot2(x - 1, y + 2.2f) - .42f) - .016f + mx(y + 2.25f, 0), .04f, .025f), F);
  U(patch(b, flatLine(p.x, y, 0, -2.25f, 0, -4) - .016f, .04f, .025f), F); U(buttonAt(b, p.x, -2.13f, .09f), C);)
