/* Things before a bent backdrop of one colour. They stand around the origin; the place above or beside them stays calm,
   for a poster's words. */

/* Width by height of the picture. */
static float aspect;

/* A floor that bends up into a wall, without an edge. */
static void backdrop(int m) {
  const float far = -2.4f, bend = 1.6f;
  block(0, -.2f, 4, 60, .2f, 20, m)->r = 0;
  block(0, 0, far - .5f, 60, 20, 1, m)->r = 0;
  Piece *corner = block(0, 0, far + bend / 2, 60, bend, bend, m), *hollow = 0;
  corner->r = 0;
  AT(0, bend, far + bend) LEAN(PI / 2) hollow = drum(0, -35, 0, bend, bend, 70, m);
  hollow->r = 0;
  cut(corner, hollow);
}

/* Shows a group of this size: low in the middle of an upright picture, at the right of a wide one. */
static void stage(float w, float h, int m) {
  scene.sky = v(.62f, .62f, .64f);
  scene.ground = v(.5f, .47f, .44f);
  light(v(-3.2f, 5.5f, 5.5f), 1.3f, 0xFFF6EA, 33);
  light(v(4.5f, 2.5f, 4), 1.5f, 0xFFEAD6, 4);
  backdrop(m);
  int wide = aspect > 1.1f;
  float high = wide ? mx(h * 1.36f, w * 1.75f / aspect) : mx(h * 1.95f, w * 1.12f / aspect);
  V at = v(wide ? w * .6f - high * aspect / 2 : 0, high * (wide ? .36f : .37f), 0);
  camera(add(at, v(0, .9f, 7)), at, high);
}
