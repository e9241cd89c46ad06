/* What the trades wear. */

/* A navy suit with a rust tie and a pocket square. */
OUTFIT(suit, 0, PART, 0xE0A57F, 0x1C1817, 0xC9D3DC, 0xDDE4EA,
  int A = CLOTH(0xF7F5F0), B = CLOTH(0x2C4266), C = SATIN(0xB5502F), D = SATIN(0x17233A), E = CLOTH(0x344D76);
  float open = opening(b, .56f, -1.15f, 0);
  U(shirt(b, .02f, 0, -4, 0), A);
  U(band(p, .4f, .17f, 0), A); U(points(b, 0, .06f), A);
  U(patch(b, mx(flatLine(p.x, y, 0, .72f, 0, -1.2f) - .08f - .05f * cl(.7f - y, 0, 1), y - .72f), .06f, .04f), C);
  U(patch(b, flatBox(p.x, y - .78f, .11f, .1f, .04f), .1f, .06f), C);
  U(coat(b, .12f, open, -3.3f, 1.94f), B);
  U(patch(b, lapel(b, open, -1.15f, .5f), .17f, .035f), E);
  U(buttons(b, p.x, -1.3f, .55f, 2, .14f), D);
  U(pocket(b, x - .78f, -2.2f, .3f, .07f, .13f), E);
  U(patch(b, flatBox(p.x - .74f, y + .12f, .17f, .07f, .01f), .14f, .04f), A);)

/* A sky-blue shirt with rolled sleeves. */
OUTFIT(casualShirt, 0, CROP, 0xEAB592, 0x2A1D18, 0xF0DFC4, 0xF8ECD9,
  int A = CLOTH(0x8FBCE6), B = CLOTH(0x9CC6EC), C = SATIN(0xFFFFFF), D = CLOTH(0xC9A877);
  U(shirt(b, .05f, .44f, -2.75f, 1.42f), A); U(cuff(b, .1f, 1.44f, .26f), A);
  U(band(p, .42f, .15f, .14f), A); U(points(b, .04f, .11f), A);
  U(patch(b, flatBox(p.x, y + 1.05f, .11f, 1.68f, .02f), .06f, .025f), B);
  U(buttons(b, p.x, .42f, .56f, 6, .09f), C);
  U(pocket(b, p.x - .66f, -.32f, .26f, .3f, .065f), B);
  U(trousers(b, .01f, -2.7f), D);)

/* A green track jacket with a white yoke and orange trim. */
OUTFIT(sport, 0, CROP, 0xD99A72, 0x1E1A1A, 0xBFE3D6, 0xD7F0E6,
  int A = CLOTH(overSeam(p) > 0 ? 0xF6F8F7 : 0x0F8F78), B = CLOTH(0xFF7A33), C = SATIN(0x33413D), D = CLOTH(0x20443C);
  U(shirt(b, .08f, .46f, -2.6f, 1.94f), A);
  U(sleeveStripe(b, .105f, 1.9f, .07f), B); U(cuff(b, .1f, 1.95f, .16f), B);
  U(band(p, .48f, .24f, .05f), B);
  U(zip(b, .95f, -2.6f, .1f), C);
  U(patch(b, flatLine(x, y, .62f, -1.5f, .92f, -2.1f) - .035f, .09f, .03f), B);
  U(belt(b, .1f, -2.42f, -2.64f), B);
  U(trousers(b, .03f, -2.6f), D);)

/* Jade silk with a standing collar, knotted buttons and a sprig of bamboo. */
OUTFIT(chinese, 1, BUN, 0xF0BF9E, 0x241A17, 0xE9DCC8, 0xF3EADB,
  int A = SATIN(0x2F7D6C), B = SATIN(0xF2E7D2), C = SATIN(0xD9A84E), D = SATIN(0x8CC2AC);
  U(shirt(b, .08f, .4f, -4, 1.75f), A); U(cuff(b, .12f, 1.78f, .22f), B);
  U(band(p, .43f, .2f, .04f), A); U(smax(band(p, .45f, .235f, .05f), 1.19f - y - .22f * p.z, .02f), C);
  float seam = mn(flatLine(p.x, y, 0, .95f, -.72f, .1f), flatLine(p.x, y, -.72f, .1f, -.8f, -4));
  U(patch(b, seam - .035f, .09f, .035f), C);
  EACH(k, 4) {
    float fx = k < 1 ? -.3f : k < 2 ? -.68f : -.78f, fy = k < 1 ? .62f : k < 2 ? .12f : .72f - k * .72f;
    U(patch(b, flatBox(p.x - fx, y - fy, .2f, .035f, .03f), .13f, .035f), C);
    U(patch(b, hypot2(p.x - fx, y - fy) - .07f, .16f, .05f), C);
  }
  float leaf = 1e9f;
  EACH(k, 5) leaf = mn(leaf, flatLine(p.x - .45f, y - k * .3f, 0, -1.9f, k % 2 ? .32f : -.3f, -1.62f) - .05f);
  U(patch(b, mn(leaf, flatLine(p.x, y, .45f, -2.3f, .45f, -.5f) - .022f), .075f, .025f), D);)

/* A double-breasted jacket, a red neckerchief and a pleated hat. */
OUTFIT(chef, 0, CAPPED, 0xE3AB84, 0x201A18, 0xE8A07A, 0xF2B695,
  int A = CLOTH(0xF0EEE9), B = CLOTH(0x2A2A2C), C = SATIN(0xD13B2A);
  U(shirt(b, .1f, .42f, -4, 1.5f), A); U(cuff(b, .14f, 1.52f, .24f), B);
  U(band(p, .46f, .2f, .08f), A);
  U(necklace(b, .6f, .075f, .15f), C);
  U(patch(b, flatLine(x, y, .04f, .5f, .17f, .22f) - .09f, .16f, .05f), C);
  U(patch(b, hypot2(p.x, y - .56f) - .12f, .18f, .07f), C);
  U(buttons(b, x - .4f, -.05f, .55f, 5, .13f), B);
  U(patch(b, flatLine(p.x, y, .62f, .75f, .66f, -4) - .018f, .11f, .025f), B);
  V q = onHead(p);
  V hat = rx(sub(q, v(0, 1.95f, -.08f)), .12f);
  U(cyl(hat, .96f, .2f, .05f), A);
  U((cone(sub(hat, v(0, .38f, 0)), .86f, 1.08f, .32f, .24f) + .025f * sinf(atan2f(hat.z, hat.x) * 16)) * .9f, A);)

/* A green apron with leather straps over a white blouse. */
OUTFIT(apron, 1, BOB, 0xEDB797, 0x3A2218, 0xE6C9A0, 0xF1DBBB,
  int A = CLOTH(0xFAF6EE), B = CLOTH(0x2F5D46), C = SATIN(0x9A5B33), D = SHINY(0xD9A84E), E = CLOTH(0x376B51),
    F = SATIN(0xF2B33D);
  U(shirt(b, .05f, .44f, -4, 1.4f), A); U(cuff(b, .1f, 1.42f, .22f), A);
  U(band(p, .42f, .13f, .12f), A); U(points(b, .02f, .1f), A);
  float bib = flatBox(p.x, y + .65f, .62f, .75f, .1f);
  bib = mn(bib, flatBox(p.x, y + 2.55f, .98f, 1.3f, .16f));
  U(patch(b, bib, .11f, .045f), B);
  U(patch(b, flatLine(x, y, .5f, .02f, .42f, 1) - .07f, .13f, .04f), C);
  U(patch(b, hypot2(x - .5f, y) - .055f, .18f, .04f), D);
  U(patch(b, flatBox(p.x, y + 2.05f, .62f, .42f, .08f), .15f, .03f), E);
  float cup = mn(flatBox(p.x, y + .52f, .15f, .13f, .05f), fabsf(hypot2(p.x - .19f, y + .5f) - .075f) - .025f);
  U(patch(b, cup, .16f, .025f), A);
  U(patch(b, flatBox(p.x - .42f, y + 1.66f, .04f, .26f, .02f), .2f, .04f), F);)

/* A rose wrap tunic with a name badge. */
OUTFIT(beauty, 1, BUN, 0xF3C6A8, 0x2E1D18, 0xF2D3CF, 0xFAE5E1,
  int A = CLOTH(0xF1A7A8), B = CLOTH(0xFFF8F3), C = SHINY(0xDDAE5C);
  U(shirt(b, .07f, .52f, -4, .62f), A); U(cuff(b, .1f, .64f, .12f), B);
  float seam = mn(flatLine(p.x, y, .42f, .95f, -.55f, -.9f), flatLine(p.x, y, -.55f, -.9f, -.62f, -4));
  U(patch(b, seam - .05f, .1f, .03f), B);
  U(patch(b, flatLine(p.x, y, -.42f, .95f, .06f, .22f) - .05f, .085f, .03f), B);
  U(belt(b, .11f, -1.42f, -1.66f), B);
  U(buttons(b, p.x + .56f, -.95f, .28f, 2, .14f), C); U(buttons(b, p.x + .6f, -1.95f, .42f, 2, .12f), C);
  U(patch(b, flatBox(p.x - .6f, y + .15f, .2f, .07f, .02f), .1f, .03f), C);
  U(pocket(b, p.x - .62f, -2.3f, .3f, .3f, .085f), A);)

/* A white coat over teal, with a stethoscope. */
OUTFIT(medical, 1, TAIL, 0xECB894, 0x2B1C16, 0xBFE0E6, 0xD9EEF2,
  int A = CLOTH(0x2F9AA0), B = CLOTH(0xEBEFF0), C = SATIN(0x2B3A42), D = CLOTH(0x26848A), E = SHINY(0xC9D2D6),
    F = SATIN(0xFF7A33);
  float open = opening(b, .6f, -1.3f, 0);
  U(shirt(b, .03f, .5f, -4, 0), A);
  U(patch(b, fabsf(rightOf(x, y, 0, .2f, .42f, 1.02f)) - .045f + mx(.2f - y, 0) * 9, .05f, .03f), D);
  U(coat(b, .12f, open, -4, 1.94f), B);
  U(patch(b, lapel(b, open, -1.3f, .42f), .17f, .035f), B);
  U(buttons(b, p.x - .14f, -1.55f, .6f, 3, .15f), E);
  U(pocket(b, p.x - .74f, -.35f, .26f, .28f, .13f), B); U(pocket(b, x - .78f, -2.5f, .32f, .36f, .13f), B);
  U(patch(b, flatBox(p.x - .66f, y + .1f, .035f, .2f, .02f), .18f, .04f), F);
  float tube = flatLine(x, y, .5f, .98f, .52f, -.2f) - .05f;
  tube = mn(tube, mx(fabsf(hypot2(p.x, y + .2f) - .52f) - .05f, y + .2f));
  U(patch(b, mn(tube, flatLine(p.x, y, 0, -.72f, 0, -1.1f) - .05f), .23f, .05f), C);
  U(patch(b, hypot2(p.x, y + 1.22f) - .17f, .24f, .06f), E);)

/* A slate work jacket with a reflecting stripe, and a cap. */
OUTFIT(workwear, 0, CAPPED, 0xD9A07A, 0x1E1816, 0xD8D3C4, 0xE8E4D8,
  int A = CLOTH(0x3F5A73), B = CLOTH(0x2F4459), C = CLOTH(0xF2893A), D = SATIN(0xF4F2E6), E = SHINY(0xD8D8D4);
  float open = opening(b, .5f, -.35f, 0);
  U(shirt(b, .02f, .46f, -4, 0), C);
  U(coat(b, .12f, open, -2.75f, 1.94f), A); U(cuff(b, .15f, 1.95f, .2f), B);
  U(band(p, .48f, .17f, .3f), A); U(points(b, .3f, .18f), A);
  U(patch(b, flatBox(p.x, y + 1.55f, .1f, 1.2f, .02f), .14f, .03f), B); U(buttons(b, p.x, -.55f, .55f, 4, .17f), E);
  U(pocket(b, x - .72f, -.62f, .32f, .32f, .13f), A); U(pocket(b, x - .72f, -.32f, .35f, .09f, .17f), B);
  U(patch(b, flatBox(x - .7f, y + 1.52f, .62f, .07f, .01f), .135f, .03f), D);
  U(belt(b, .15f, -2.55f, -2.78f), B);
  U(trousers(b, .03f, -2.7f), B);
  V hat = rx(sub(onHead(p), v(0, 1.66f, -.1f)), .2f);
  U(smax(ell(hat, v(1, .92f, 1.06f)), -hat.y, .05f), A);
  U(smax(fabsf(hat.y - .06f + .16f * hat.x * hat.x) - .035f, hypot2(hat.x, hat.z - .75f) - .76f, .04f) * .9f, C);
  U(sphere(sub(hat, v(0, .92f, 0)), .07f), C);)

/* A ribbed oatmeal cardigan. */
OUTFIT(knit, 1, LONG, 0xF2C3A2, 0x4A2B1D, 0xDFC6B4, 0xEEDCCE,
  int A = CLOTH(0xEBD3AE), B = CLOTH(0xFDFBF6), C = CLOTH(0xE0C295), D = SHINY(0xD9A84E), E = CLOTH(0x7C4F38);
  float open = opening(b, .42f, -1.5f, .16f);
  U(shirt(b, .02f, .46f, -4, 0), B);
  float ribs = .014f * sinf(p.x * 30);
  U((coat(b, .15f, open, -2.9f, 1.94f) + ribs) * .9f, A);
  U(patch(b, edge(b, open, -2.9f, .17f), .2f, .05f), C); U(cuff(b, .18f, 1.95f, .24f), C);
  U(smax(coat(b, .18f, open, -2.92f, 0), y + 2.62f, .04f), C);
  U(buttons(b, p.x - .25f, -1.5f, .48f, 3, .26f), D);
  U(pocket(b, x - .76f, -2.15f, .3f, .3f, .16f), C);
  U(necklace(b, .4f, .016f, .03f), D); U(buttonAt(b, p.x, .34f, .06f), D);
  U(trousers(b, .03f, -2.75f), E);)
