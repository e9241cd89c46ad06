#include "person.h"

/* How high a point of the chest lies over a seam that rises to the shoulders. */
I float overSeam(V p) { return p.y + .25f - .35f * fabsf(p.x); }

/* Somebody before a wall with a pale disc. The colours of the clothes are A, B, C … */
#define OUTFIT(name, woman, hairstyle, skin, hair, wall, disc, ...) \
  I H name##_map(V p) { \
    H h = {1e9, 0}; \
    U(p.z + 2.6f, PLAIN(wall)); \
    U(cyl(facing(sub(p, v(0, .75f, -2.6f))), 3, .14f, .06f), PLAIN(disc)); \
    float far = ell(sub(p, v(0, .6f, 0)), v(2.4f, 4.5f, 1.6f)); \
    if (far > .9f) { U(far - .4f, 0); return h; } \
    Body b = stand(p, woman); \
    float x = b.e.x, y = p.y; \
    person(&h, b, hairstyle, SKIN(skin), HAIR(hair)); \
    __VA_ARGS__ \
    return h; \
  } \
  I Set name##_set(void) { return portrait(); }

OUTFIT(suit, 0, PART, 0xE0A57F, 0x1C1817, 0xC9D3DC, 0xDDE4EA,
  int A = CLOTH(0xF7F5F0), B = CLOTH(0x2C4266), C = SATIN(0xB5502F), D = SATIN(0x17233A), E = CLOTH(0x344D76);
  float open = opening(b, .56f, -1.15f, 0);
  U(shirt(b, .02f, 0, -3.4f, 0), A);
  U(band(p, .4f, .17f, 0), A); U(points(b.e, 0), A);
  U(patch(b, mx(flatLine(p.x, y, 0, .72f, 0, -1.2f) - .08f - .05f * cl(.7f - y, 0, 1), y - .72f), .06f, .04f), C);
  U(patch(b, flatBox(p.x, y - .78f, .11f, .1f, .04f), .1f, .06f), C);
  U(coat(b, .12f, open, -3.3f, 1.94f), B);
  U(patch(b, lapel(b, open, -1.15f, .5f), .17f, .035f), E);
  U(buttons(b, p.x, -1.3f, .55f, 2, .14f), D);
  U(pocket(b, x - .78f, -2.2f, .3f, .07f, .13f), E);
  U(patch(b, flatBox(p.x - .74f, y + .12f, .17f, .07f, .01f), .14f, .04f), A);)

OUTFIT(shirt, 0, CROP, 0xEAB592, 0x2A1D18, 0xF0DFC4, 0xF8ECD9,
  int A = CLOTH(0x8FBCE6), B = CLOTH(0x9CC6EC), C = SATIN(0xFFFFFF), D = CLOTH(0xC9A877);
  U(shirt(b, .05f, .44f, -2.75f, 1.42f), A); U(cuff(b, .1f, 1.44f, .26f), A);
  U(band(p, .42f, .15f, .14f), A); U(points(b.e, .12f), A);
  U(patch(b, flatBox(p.x, y + 1.05f, .11f, 1.68f, .02f), .06f, .025f), B);
  U(buttons(b, p.x, .42f, .56f, 6, .09f), C);
  U(pocket(b, p.x - .66f, -.32f, .26f, .3f, .065f), B);
  U(smax(b.torso - .01f, y + 2.7f, .03f), D);)

OUTFIT(sport, 0, CROP, 0xD99A72, 0x1E1A1A, 0xBFE3D6, 0xD7F0E6,
  int A = CLOTH(overSeam(p) > 0 ? 0xF6F8F7 : 0x0F8F78), B = CLOTH(0xFF7A33), C = SATIN(0x33413D), D = CLOTH(0x20443C);
  U(shirt(b, .08f, .46f, -2.6f, 1.94f), A);
  U(sleeveStripe(b, .105f, 1.9f, .07f), B); U(cuff(b, .1f, 1.95f, .16f), B);
  U(band(p, .48f, .24f, .05f), B);
  U(zip(b, .95f, -2.6f, .1f), C);
  U(patch(b, flatLine(x, y, .62f, -1.5f, .92f, -2.1f) - .035f, .09f, .03f), B);
  U(smax(smax(b.torso - .1f, y + 2.42f, .03f), -y - 2.64f, .03f), B);
  U(smax(b.torso - .03f, y + 2.6f, .03f), D);)

OUTFIT(chinese, 1, BUN, 0xF0BF9E, 0x241A17, 0xE9DCC8, 0xF3EADB,
  int A = SATIN(0x2F7D6C), B = SATIN(0xF2E7D2), C = SATIN(0xD9A84E), D = SATIN(0x8CC2AC);
  U(shirt(b, .08f, .4f, -3.4f, 1.75f), A); U(cuff(b, .12f, 1.78f, .22f), B);
  U(band(p, .43f, .2f, .04f), A); U(smax(band(p, .45f, .235f, .05f), 1.28f - p.y - .2f * p.z, .02f), C);
  U(patch(b, mn(flatLine(p.x, y, 0, .95f, -.72f, .1f), flatLine(p.x, y, -.72f, .1f, -.8f, -3.4f)) - .035f, .09f, .035f), C);
  for (int k = 0; k < 4; k++) {
    float fx = k < 1 ? -.3f : k < 2 ? -.68f : -.78f; float fy = k < 1 ? .62f : k < 2 ? .12f : .72f - k * .72f;
    U(patch(b, flatBox(p.x - fx, y - fy, .2f, .035f, .03f), .13f, .035f), C);
    U(patch(b, hypotf(p.x - fx, y - fy) - .07f, .16f, .05f), C);
  }
  float leaf = 1e9f;
  for (int k = 0; k < 5; k++) leaf = mn(leaf, flatLine(p.x, y, .45f, -1.9f + k * .3f, .45f + (k % 2 ? .32f : -.3f), -1.62f + k * .3f) - .05f);
  U(patch(b, mn(leaf, flatLine(p.x, y, .45f, -2.3f, .45f, -.5f) - .022f), .075f, .025f), D);)

OUTFIT(chef, 0, CAPPED, 0xE3AB84, 0x201A18, 0xE8A07A, 0xF2B695,
  int A = CLOTH(0xFBFAF6), B = CLOTH(0x2A2A2C), C = SATIN(0xD13B2A);
  U(shirt(b, .1f, .42f, -3.4f, 1.5f), A); U(cuff(b, .14f, 1.52f, .24f), B);
  U(band(p, .46f, .2f, .08f), A);
  U(torus(rx(sub(p, v(0, .99f, -.04f)), .3f), .5f, .09f), C);
  U(patch(b, mn(flatLine(p.x, y, .04f, .5f, .16f, .2f) - .1f, flatLine(p.x, y, -.04f, .5f, -.18f, .26f) - .09f), .16f, .05f), C);
  U(patch(b, hypotf(p.x, y - .56f) - .12f, .18f, .07f), C);
  U(buttons(b, x - .4f, -.05f, .55f, 5, .13f), B);
  U(patch(b, flatLine(p.x, y, .62f, .75f, .66f, -3.4f) - .018f, .11f, .025f), B);
  V q = onHead(p);
  U(cyl(sub(q, v(0, 2.22f, -.1f)), 1, .2f, .05f), A); U(cyl(sub(q, v(0, 2.52f, -.1f)), 1.04f, .16f, .14f), A);)

OUTFIT(apron, 1, BOB, 0xEDB797, 0x3A2218, 0xE6C9A0, 0xF1DBBB,
  int A = CLOTH(0xFAF6EE), B = CLOTH(0x2F5D46), C = SATIN(0x9A5B33), D = SHINY(0xD9A84E), E = CLOTH(0x376B51),
    F = SATIN(0xF2B33D);
  U(shirt(b, .05f, .44f, -3.4f, 1.4f), A); U(cuff(b, .1f, 1.42f, .22f), A);
  U(band(p, .42f, .13f, .12f), A); U(points(b.e, .1f), A);
  float bib = smax(flatBox(p.x, y + .65f, .62f, .75f, .1f), -10, .1f);
  bib = mn(bib, flatBox(p.x, y + 2.5f, 1.25f, 1.15f, .16f));
  U(patch(b, bib, .11f, .045f), B);
  U(patch(b, flatLine(x, y, .5f, .02f, .42f, 1) - .07f, .13f, .04f), C);
  U(patch(b, hypotf(x - .5f, y - .0f) - .055f, .18f, .04f), D);
  U(patch(b, flatBox(p.x, y + 2.05f, .62f, .42f, .08f), .15f, .03f), E);
  U(patch(b, mn(flatBox(p.x, y + .52f, .15f, .13f, .05f), fabsf(hypotf(p.x - .19f, y + .5f) - .075f) - .025f), .16f, .025f), A);
  U(patch(b, flatBox(p.x - .42f, y + 1.66f, .04f, .26f, .02f), .2f, .04f), F);)

OUTFIT(beauty, 1, BUN, 0xF3C6A8, 0x2E1D18, 0xF2D3CF, 0xFAE5E1,
  int A = CLOTH(0xF1A7A8), B = CLOTH(0xFFF8F3), C = SHINY(0xDDAE5C);
  U(shirt(b, .07f, .52f, -3.4f, .62f), A); U(cuff(b, .1f, .64f, .12f), B);
  U(patch(b, mn(flatLine(p.x, y, .42f, .95f, -.55f, -.9f), flatLine(p.x, y, -.55f, -.9f, -.62f, -3.4f)) - .05f, .1f, .03f), B);
  U(patch(b, flatLine(p.x, y, -.42f, .95f, .06f, .22f) - .05f, .085f, .03f), B);
  U(smax(smax(b.torso - .11f, y + 1.42f, .03f), -y - 1.66f, .03f), B);
  U(buttons(b, p.x + .56f, -.95f, .28f, 2, .14f), C); U(buttons(b, p.x + .6f, -1.95f, .42f, 2, .12f), C);
  U(patch(b, flatBox(p.x - .6f, y + .15f, .2f, .07f, .02f), .1f, .03f), C);
  U(pocket(b, p.x - .62f, -2.3f, .3f, .3f, .085f), A);)

OUTFIT(medical, 1, TAIL, 0xECB894, 0x2B1C16, 0xBFE0E6, 0xD9EEF2,
  int A = CLOTH(0x2F9AA0), B = CLOTH(0xFBFCFC), C = SATIN(0x2B3A42), D = CLOTH(0x26848A), E = SHINY(0xC9D2D6),
    F = SATIN(0xFF7A33);
  float open = opening(b, .6f, -1.3f, .1f);
  U(shirt(b, .03f, .5f, -3.4f, 0), A);
  U(patch(b, fabsf(rightOf(x, y, 0, .2f, .42f, 1.02f)) - .045f + mx(.2f - y, 0) * 9, .05f, .03f), D);
  U(coat(b, .12f, open, -3.4f, 1.94f), B);
  U(patch(b, lapel(b, open, -1.3f, .42f), .17f, .035f), B);
  U(buttons(b, p.x - .14f, -1.55f, .6f, 3, .15f), E);
  U(pocket(b, p.x - .74f, -.35f, .26f, .28f, .13f), B); U(pocket(b, x - .78f, -2.5f, .32f, .36f, .13f), B);
  U(patch(b, flatBox(p.x - .66f, y + .1f, .035f, .2f, .02f), .18f, .04f), F);
  float tube = flatLine(x, y, .5f, .98f, .52f, -.2f) - .05f;
  tube = mn(tube, mx(fabsf(hypotf(p.x, y + .2f) - .52f) - .05f, y + .2f));
  U(patch(b, mn(tube, flatLine(p.x, y, 0, -.72f, 0, -1.1f) - .05f), .23f, .05f), C);
  U(patch(b, hypotf(p.x, y + 1.22f) - .17f, .24f, .06f), E);)

OUTFIT(workwear, 0, CAPPED, 0xD9A07A, 0x1E1816, 0xD8D3C4, 0xE8E4D8,
  int A = CLOTH(0x3F5A73), B = CLOTH(0x2F4459), C = CLOTH(0xF2893A), D = SATIN(0xF4F2E6), E = SHINY(0xD8D8D4);
  float open = opening(b, .5f, -.35f, 0);
  U(shirt(b, .02f, .46f, -3.4f, 0), C);
  U(coat(b, .12f, open, -2.75f, 1.94f), A); U(cuff(b, .15f, 1.95f, .2f), B);
  U(band(p, .48f, .17f, .3f), A); U(points(b.e, .2f), A);
  U(patch(b, flatBox(p.x, y + 1.55f, .1f, 1.2f, .02f), .14f, .03f), B); U(buttons(b, p.x, -.55f, .55f, 4, .17f), E);
  U(pocket(b, x - .72f, -.62f, .32f, .32f, .13f), A); U(pocket(b, x - .72f, -.32f, .35f, .09f, .17f), B);
  U(patch(b, flatBox(x - .7f, y + 1.52f, .62f, .07f, .01f), .135f, .03f), D);
  U(smax(smax(b.torso - .15f, y + 2.55f, .03f), -y - 2.78f, .03f), B);
  U(smax(b.torso - .03f, y + 2.7f, .03f), B);
  V q = onHead(p); float crown = smax(ell(sub(q, v(0, 1.62f, -.14f)), v(1.05f, 1.02f, 1.06f)), 1.98f - q.y, .05f);
  U(crown, A); U(smax(ell(sub(q, v(0, 1.98f, .98f)), v(.72f, .07f, .55f)), -9, .02f), B);
  U(sphere(sub(q, v(0, 2.64f, -.14f)), .07f), B);)

OUTFIT(knit, 1, LONG, 0xF2C3A2, 0x4A2B1D, 0xDFC6B4, 0xEEDCCE,
  int A = CLOTH(0xEBD3AE), B = CLOTH(0xFDFBF6), C = CLOTH(0xE0C295), D = SHINY(0xD9A84E), E = CLOTH(0x7C4F38);
  float open = opening(b, .42f, -1.5f, .16f);
  U(shirt(b, .02f, .46f, -3.4f, 0), B);
  float ribs = .014f * sinf(p.x * 30);
  U((coat(b, .15f, open, -2.9f, 1.94f) + ribs) * .9f, A);
  U(patch(b, edge(b, open, -2.9f, .17f), .2f, .05f), C); U(cuff(b, .18f, 1.95f, .24f), C);
  U(smax(smax(coat(b, .18f, open, -2.92f, 0), y + 2.62f, .04f), -9, .02f), C);
  U(buttons(b, p.x - .25f, -1.5f, .48f, 3, .26f), D);
  U(pocket(b, x - .76f, -2.15f, .3f, .3f, .16f), C);
  U(sphere(sub(p, v(0, .36f, .72f)), .06f), D);
  U(smax(b.torso - .03f, y + 2.75f, .03f), E);)

/* Streetwear: five for men, five for women. */
OUTFIT(fashion_men_blue, 0, PART, 0xE6AF8A, 0x17130F, 0xF3D9A6, 0xFBE9C6,
  int A = CLOTH(0x1F52D1), B = CLOTH(0xFCFBF8), C = CLOTH(0x1B45AF),
    D = CLOTH(p.y * 9 - floorf(p.y * 9) < .5f ? 0xDFE8F7 : 0x6F93DD), E = SHINY(0xCFD5DD), F = CLOTH(0x2A2D36);
  float open = opening(b, .5f, -1.9f, .34f);
  U(shirt(b, .03f, .46f, -2.72f, 0), B); U(shirt(b, .0f, 0, -3, 0), D);
  U(coat(b, .14f, open, -1.95f, 1.94f), A);
  U(band(p, .5f, .17f, .36f), A); U(points(b.e, .3f), A);
  U(smax(smax(coat(b, .17f, open, -2, 0), y + 1.72f, .04f), -9, .02f), C); U(cuff(b, .17f, 1.95f, .2f), C);
  U(pocket(b, x - .86f, -.55f, .24f, .24f, .15f), A); U(pocket(b, x - .86f, -.35f, .26f, .08f, .19f), C);
  U(patch(b, mx(edge(b, open, -1.95f, .05f), y - .6f), .17f, .04f), E);
  U(smax(b.torso - .02f, y + 2.85f, .03f), F);)

OUTFIT(fashion_men_cream, 0, CROP, 0xD69B73, 0x201916, 0xB9CDB6, 0xD1E0CE,
  int A = CLOTH(0xF6EDD9), B = CLOTH(0x2C6045), C = CLOTH(0xEADDC2), D = CLOTH(0x24503A), E = SATIN(0xB98B52);
  float open = opening(b, .52f, -2.6f, .22f);
  U(shirt(b, .03f, .46f, -2.9f, 0), B);
  U(band(p, .42f, .15f, .12f), B); U(points(b.e, 0), B); U(buttons(b, p.x, .45f, .5f, 6, .06f), E);
  U(coat(b, .16f, open, -2.62f, 1.94f), A); U(cuff(b, .19f, 1.95f, .2f), C);
  U(patch(b, edge(b, open, -2.6f, .13f), .2f, .03f), C);
  U(pocket(b, x - .82f, -.5f, .28f, .28f, .17f), A); U(pocket(b, x - .82f, -.26f, .3f, .08f, .21f), C);
  U(pocket(b, x - .84f, -2, .32f, .36f, .17f), A); U(pocket(b, x - .84f, -1.68f, .34f, .09f, .21f), C);
  U(buttons(b, x - .82f, -.28f, 1, 1, .25f), E);
  U(smax(b.torso - .03f, y + 2.75f, .03f), D);)

OUTFIT(fashion_men_black, 0, PART, 0xEBB994, 0x14110F, 0xD9D6D2, 0xEAE8E5,
  int A = CLOTH(0x2B2B2F), B = CLOTH(0x8C8A8C), C = CLOTH(0x45454B), D = SHINY(0xD5D7DA);
  U(rollneck(p), B);
  U(shirt(b, .12f, .46f, -3.1f, 1.94f), A); U(band(p, .54f, .2f, .32f), A);
  float side = mn(flatLine(p.x, y, .3f, .95f, -.42f, -.3f), flatLine(p.x, y, -.42f, -.3f, -.42f, -3.2f));
  U(patch(b, mx(side - .5f, rightOf(p.x, y, .3f, .95f, -.42f, -.3f)) , .05f, .01f), A);
  U(patch(b, side - .045f, .145f, .035f), C);
  U(patch(b, flatBox(p.x - .02f, y + 1.5f, .44f, .075f, .03f), .17f, .04f), C);
  U(patch(b, fabsf(flatBox(p.x + .4f, y + 1.5f, .13f, .13f, .03f)) - .03f, .21f, .04f), D);
  U(patch(b, flatLine(p.x, y, .62f, -.3f, .98f, -.2f) - .02f, .14f, .03f), D);)

OUTFIT(fashion_men_sport, 0, CROP, 0xDFA47D, 0x1B1615, 0xC8D8F0, 0xDDE8F8,
  int A = SATIN(overSeam(p) > .1f ? 0x93AFC9 : 0xC4E3F2), B = CLOTH(0x3B5873), C = CLOTH(0xFF7A33), D = CLOTH(0xF4F6F8),
    E = CLOTH(0x2B3B4C);
  U(rollneck(p), D);
  U(shirt(b, .14f, .48f, -2.6f, 1.94f), A); U(hood(p), A); U(cuff(b, .17f, 1.95f, .18f), B);
  U(patch(b, flatLine(p.x, y, .1f, .78f, -.12f, -2.6f) - .05f, .155f, .03f), B);
  U(patch(b, flatLine(p.x, y, .42f, -.1f, .95f, .1f) - .035f, .16f, .035f), C);
  U(patch(b, flatBox(p.x + .66f, y + .35f, .3f, .32f, .06f), .155f, .035f), B);
  U(patch(b, flatBox(p.x + .66f, y + .12f, .32f, .09f, .04f), .2f, .035f), C);
  U(patch(b, flatLine(x, y, .36f, .62f, .32f, .1f) - .025f, .2f, .04f), D);
  U(smax(smax(b.torso - .17f, y + 2.4f, .03f), -y - 2.64f, .03f), B);
  U(smax(b.torso - .03f, y + 2.6f, .03f), E);)

OUTFIT(fashion_men_plum, 0, PART, 0xE2A983, 0x231713, 0xE5D3E2, 0xF1E5EF,
  int A = CLOTH(0x6F97C4), B = SATIN(0x6E2E6B), C = CLOTH(0x5E86B5), D = CLOTH(0xD9A15B), E = SATIN(0xEBD8EA),
    F = CLOTH(0x2A2431);
  float open = opening(b, .56f, -2.2f, .3f);
  U(shirt(b, .03f, .44f, -2.95f, 0), B); U(band(p, .42f, .15f, .12f), B); U(points(b.e, .1f), B);
  U(buttons(b, p.x, .42f, .5f, 7, .06f), E);
  U(coat(b, .15f, open, -2.2f, 1.6f), A); U(cuff(b, .19f, 1.62f, .24f), C);
  U(patch(b, edge(b, open, -2.2f, .12f), .19f, .03f), C);
  U(pocket(b, x - .84f, -.42f, .26f, .3f, .16f), A); U(pocket(b, x - .84f, -.18f, .28f, .09f, .2f), C);
  U(patch(b, mn(flatLine(x, y, .62f, -.8f, .56f, -2), flatLine(x, y, 1.04f, -.8f, .98f, -2)) - .016f, .16f, .025f), D);
  U(smax(smax(coat(b, .18f, open, -2.24f, 0), y + 2, .04f), -9, .02f), C);
  U(smax(b.torso - .02f, y + 2.9f, .03f), F);)

OUTFIT(fashion_women_red, 1, TAIL, 0xF0BE9C, 0x1F1512, 0xF6D6C6, 0xFDE9DF,
  int A = CLOTH(0xC8203A), B = CLOTH(0xFDFBF8), C = CLOTH(0xA31730), D = SHINY(0xD5D7DA), E = CLOTH(0x2B2C33);
  float open = opening(b, .46f, -.75f, 0);
  U(shirt(b, .03f, .48f, -2.6f, 0), B);
  U(coat(b, .13f, open, -2, 1.94f), A); U(sleeveStripe(b, .155f, 1.9f, .09f), B); U(cuff(b, .16f, 1.95f, .18f), C);
  U(band(p, .5f, .22f, .4f), A); U(patch(b, lapel(b, open, -.75f, .34f), .18f, .03f), C);
  U(zip(b, -.72f, -2, .15f), D);
  U(smax(smax(b.torso - .16f, y + 1.82f, .03f), -y - 2.04f, .03f), C);
  U(patch(b, hypotf(p.x - .72f, y + .5f) - .13f, .145f, .03f), B);
  U(smax(b.torso - .02f, y + 2.35f, .03f), E);)

OUTFIT(fashion_women_denim, 1, BOB, 0xF3C7A6, 0x5A3422, 0xF5E6BE, 0xFCF3D9,
  int A = CLOTH(0xA5C8E8), B = CLOTH(0xF7DF8E), C = CLOTH(0x92B9DD), D = CLOTH(0xF3B25C), E = SHINY(0xD9A84E),
    F = CLOTH(0xFBF6EA);
  float open = opening(b, .5f, -1.95f, .3f);
  U(shirt(b, .03f, 0, -2.7f, 0), B); U(rollneck(p), B);
  U(coat(b, .15f, open, -1.95f, 1.8f), A); U(cuff(b, .2f, 1.82f, .26f), C);
  U(patch(b, edge(b, open, -1.98f, .12f), .19f, .03f), C); U(points(v(b.e.x - .16f, b.e.y + .06f, b.e.z - .06f), .5f), A);
  U(pocket(b, x - .78f, -.45f, .24f, .26f, .16f), A); U(pocket(b, x - .78f, -.24f, .26f, .08f, .2f), C);
  U(patch(b, mn(flatLine(x, y, .58f, -.78f, .5f, -1.7f), flatLine(x, y, .98f, -.78f, .84f, -1.7f)) - .016f, .16f, .025f), D);
  U(smax(smax(coat(b, .18f, open, -2, 0), y + 1.76f, .04f), -9, .02f), C);
  U(buttons(b, x - .78f, -.26f, 1, 1, .24f), E);
  U(smax(b.torso - .02f, y + 2.45f, .03f), F);)

OUTFIT(fashion_women_black, 1, LONG, 0xEFBD9B, 0x17110F, 0xDCD5EA, 0xECE7F5,
  int A = CLOTH(0x29282E), B = SATIN(0xB6A3D6), C = CLOTH(0x4A4852), D = SHINY(0xDDAE5C);
  float open = opening(b, .44f, -1.7f, .12f);
  U(shirt(b, .02f, .5f, -3.4f, 0), B);
  U(coat(b, .13f, open, -1.75f, 1.94f), A);
  U(patch(b, edge(b, open, -1.75f, .07f), .165f, .03f), C); U(cuff(b, .15f, 1.95f, .09f), C);
  U(smax(smax(coat(b, .15f, open, -1.78f, 0), y + 1.7f, .03f), -9, .02f), C);
  U(buttons(b, x - .3f, -.35f, .42f, 4, .18f), D);
  U(pocket(b, x - .78f, -1.25f, .24f, .06f, .14f), C); U(pocket(b, x - .78f, -.4f, .22f, .05f, .14f), C);
  U(torus(rx(sub(p, v(0, .88f, .06f)), .55f), .47f, .025f), D); U(sphere(sub(p, v(0, .6f, .6f)), .075f), D);)

OUTFIT(fashion_women_sage, 1, BUN, 0xE3AA83, 0x2A1C16, 0xEADFCB, 0xF5EDDF,
  int A = CLOTH(0x9DB08F), B = CLOTH(0xFDFBF6), C = CLOTH(0x8BA07D), D = SATIN(0x8A5A3A), E = SHINY(0xD9B36A);
  float open = opening(b, .46f, -.55f, 0);
  U(shirt(b, .02f, .48f, -3.4f, 0), B);
  U(coat(b, .13f, open, -3.1f, 1.7f), A); U(cuff(b, .17f, 1.72f, .26f), C);
  U(band(p, .5f, .16f, .34f), A); U(points(b.e, .3f), A);
  U(patch(b, flatBox(p.x, y + 1.85f, .09f, 1.3f, .02f), .15f, .03f), C); U(buttons(b, p.x, -.75f, .5f, 5, .18f), E);
  U(pocket(b, x - .66f, -.5f, .26f, .28f, .14f), A); U(pocket(b, x - .66f, -.26f, .28f, .08f, .18f), C);
  U(pocket(b, x - .7f, -2.5f, .32f, .34f, .14f), A); U(pocket(b, x - .7f, -2.2f, .34f, .09f, .18f), C);
  U(smax(smax(b.torso - .17f, y + 1.5f, .03f), -y - 1.72f, .03f), D);
  U(patch(b, fabsf(flatBox(p.x, y + 1.61f, .16f, .15f, .04f)) - .035f, .22f, .04f), E);)

OUTFIT(fashion_women_lilac, 1, LONG, 0xF4C9AA, 0x3A241B, 0xCFE0EE, 0xE3EEF7,
  int A = CLOTH(0xC6B0E6), B = CLOTH(0xB59BDC), C = SATIN(0xFFFFFF), D = CLOTH(0x5C86BA), E = CLOTH(0x4D76A9),
    F = CLOTH(0xE6B36D);
  float knit = .013f * sinf(p.x * 34) + .006f * sinf(p.y * 26);
  U((shirt(b, .12f, .54f, -1.95f, 1.94f) + knit) * .9f, A);
  U(torus(rx(sub(p, v(0, .93f, -.02f)), .34f), .6f, .085f), B); U(cuff(b, .15f, 1.95f, .24f), B);
  U(smax(smax(b.torso - .14f, y + 1.7f, .04f), -y - 1.98f, .04f), B);
  U(buttons(b, p.x, .42f, .44f, 5, .17f), C); U(patch(b, flatBox(p.x, y + .6f, .1f, 1.3f, .02f), .15f, .025f), B);
  U(smax(b.torso - .03f, y + 1.9f, .03f), D);
  U(smax(smax(b.torso - .06f, y + 2.02f, .02f), -y - 2.24f, .02f), E);
  U(patch(b, fabsf(hypotf(x - 1, y + 2.2f) - .42f) - .016f + mx(y + 2.25f, 0), .04f, .025f), F);
  U(patch(b, flatLine(p.x, y, 0, -2.25f, 0, -3.4f) - .016f, .04f, .025f), F); U(buttonAt(b, p.x, -2.13f, .09f), C);)
