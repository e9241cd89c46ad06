/* Where a ray meets the scene: a tree of boxes finds the pieces near it, and it walks up to each by its distance. */

/* A figure is slow to ask, so its distance is known beforehand for each cell of its box. */
enum { CELLS = 96 };
static float known[CELLS][CELLS][CELLS];
static void learn(V half) {
  V cell = mul(half, 2.f / CELLS);
  #pragma omp parallel for
  for (int z = 0; z < CELLS; z++) EACH(y, CELLS) EACH(x, CELLS)
    known[z][y][x] = scene.figure(sub(mulv(v(x + .5f, y + .5f, z + .5f), cell), half)).d - len(cell) / 2;
}
I int cellOf(float x, float half) { return cl((x / half + 1) / 2 * CELLS, 0, CELLS - 1); }

/* From a point in the piece's own frame. */
static float distance(const Piece *p, V q) {
  V half = p->half;
  switch (p->kind) {
  case Block: return box(q, half, p->r);
  case Drum: return cone(q, p->foot, p->top, half.y, p->r);
  case Orb: return sphere(q, 1);
  case Hoop: return torus(q, half.x - p->r, p->r);
  case Arch: {
    float outline = mx(hypot2(q.x, mx(q.y - half.y + half.x, 0)) - half.x, -half.y - q.y);
    return corner(outline + p->r, fabsf(q.z) - half.z + p->r, p->r);
  }
  case Plate: return corner(flatPolygon(q.x, q.y, p->corners, p->count), fabsf(q.z) - half.z + p->r, p->r);
  default: {
    float clear = known[cellOf(q.z, half.z)][cellOf(q.y, half.y)][cellOf(q.x, half.x)];
    return clear > .03f ? clear : scene.figure(q).d * .92f;
  }
  }
}
I V ownWay(const Piece *p, V d) { return v(dot(p->undo[0], d), dot(p->undo[1], d), dot(p->undo[2], d)); }
I V ownPoint(const Piece *p, V at) { return ownWay(p, sub(at, p->frame.o)); }

typedef struct { V low, high; int first, count; } Node;
static Piece *sorted[COUNT(scene.pieces)];
static Node nodes[2 * COUNT(scene.pieces)];
static int nodeCount;

I V lower(V a, V b) { return v(mn(a.x, b.x), mn(a.y, b.y), mn(a.z, b.z)); }
I V upper(V a, V b) { return v(mx(a.x, b.x), mx(a.y, b.y), mx(a.z, b.z)); }
I V absolute(V a) { return upper(a, mul(a, -1)); }
I float area(V low, V high) { V s = sub(high, low); return s.x * s.y + s.y * s.z + s.z * s.x; }
static V axis;
static int byAxis(const void *a, const void *b) {
  const Piece *p = *(Piece **)a, *q = *(Piece **)b;
  float d = dot(axis, sub(add(p->low, p->high), add(q->low, q->high)));
  return d < 0 ? -1 : d > 0 ? 1 : (p > q) - (p < q);
}
/* Parts the pieces where the two boxes, weighed by what they hold, have the least area. */
static void branch(Node *node, int first, int count) {
  static float before[COUNT(sorted)];
  Piece **list = sorted + first;
  V axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, bestAxis = axes[0];
  float best = 1e30f;
  int split = 1;
  *node = (Node){list[0]->low, list[0]->high, first, count};
  if (count == 1) return;
  EACH(a, 3) {
    axis = axes[a];
    qsort(list, count, sizeof *list, byAxis);
    V low = list[0]->low, high = list[0]->high;
    EACH(i, count) before[i] = (i + 1) * area(low = lower(low, list[i]->low), high = upper(high, list[i]->high));
    *node = (Node){low, high};
    low = list[count - 1]->low, high = list[count - 1]->high;
    for (int i = count - 1; i > 0; i--) {
      low = lower(low, list[i]->low), high = upper(high, list[i]->high);
      float cost = before[i - 1] + (count - i) * area(low, high);
      if (cost < best) best = cost, bestAxis = axis, split = i;
    }
  }
  axis = bestAxis;
  qsort(list, count, sizeof *list, byAxis);
  node->first = nodeCount;
  nodeCount += 2;
  branch(&nodes[node->first], first, split);
  branch(&nodes[node->first + 1], first + split, count - split);
}
/* Makes the finished scene ready for rays. */
static void prepare(void) {
  int count = 0;
  EACH(i, scene.count) {
    Piece *p = &scene.pieces[i];
    Frame f = p->frame;
    float k = 1 / dot(f.x, cross(f.y, f.z));
    p->undo[0] = mul(cross(f.y, f.z), k);
    p->undo[1] = mul(cross(f.z, f.x), k);
    p->undo[2] = mul(cross(f.x, f.y), k);
    V reach = along((Frame){f.o, absolute(f.x), absolute(f.y), absolute(f.z)}, p->half);
    p->low = sub(f.o, reach);
    p->high = add(f.o, reach);
    if (p->kind == Figure) learn(p->half);
    if (!p->isHole) sorted[count++] = p;
  }
  nodeCount = 1;
  branch(nodes, 0, count);
}

I V inverse(V d) { return v(1 / (d.x + 1e-12f), 1 / (d.y + 1e-12f), 1 / (d.z + 1e-12f)); }
/* The stretch of a ray that lies in a box, up to `limit`; it misses where `from` exceeds `to`. */
typedef struct { float from, to; } Span;
I Span span(V o, V inverted, V low, V high, float limit) {
  V a = mulv(sub(low, o), inverted), b = mulv(sub(high, o), inverted), out = upper(a, b);
  return (Span){mx(most(lower(a, b)), 0), mn(mn(out.x, out.y), mn(out.z, limit)) + 1e-4f};
}

/* `face` is the piece or the hole in it whose surface was met. */
typedef struct { float t; const Piece *face; } Hit;
static void meet(const Piece *p, V o, V d, Hit *hit) {
  V from = ownPoint(p, o), way = ownWay(p, d);
  Span s = span(from, inverse(way), mul(p->half, -1), p->half, hit->t);
  float pace = 1 / len(way), close = p->kind == Figure ? .001f : .0002f;
  for (int i = 0; i < 200 && s.from <= s.to; i++) {
    const Piece *face = p;
    float step = distance(p, add(from, mul(way, s.from))) * pace;
    for (const Piece *hole = p->hole; hole; hole = hole->hole) {
      float inside = -distance(hole, ownPoint(hole, add(o, mul(d, s.from)))) / len(ownWay(hole, d));
      if (inside > step) step = inside, face = hole;
    }
    if (step < close) { *hit = (Hit){s.from, face}; return; }
    s.from += step;
  }
}
/* The first thing in the way within `limit`; for a shadow, anything that casts one. */
static Hit cast(V o, V d, float limit, int shadow) {
  Hit hit = {limit};
  V inverted = inverse(d);
  const Node *waiting[128] = {nodes};
  for (int count = 1; count && !(shadow && hit.face);) {
    const Node *node = waiting[--count];
    if (node->count) {
      if (!shadow || !shines(sorted[node->first]->material)) meet(sorted[node->first], o, d, &hit);
      continue;
    }
    const Node *pair = &nodes[node->first];
    Span s[2];
    EACH(i, 2) s[i] = span(o, inverted, pair[i].low, pair[i].high, hit.t);
    int far = s[1].from > s[0].from;
    if (s[far].from <= s[far].to) waiting[count++] = &pair[far];
    if (s[!far].from <= s[!far].to) waiting[count++] = &pair[!far];
  }
  return hit;
}

static V normalAt(const Piece *p, V at) {
  V k[4] = {{1, -1, -1}, {-1, -1, 1}, {-1, 1, -1}, {1, 1, 1}}, q = ownPoint(p, at), n = {0};
  EACH(i, 4) n = add(n, mul(k[i], distance(p, add(q, mul(k[i], .0006f)))));
  return norm(mul(along((Frame){{0}, p->undo[0], p->undo[1], p->undo[2]}, n), p->isHole ? -1 : 1));
}
I int materialAt(const Piece *p, V at) { return p->kind == Figure ? scene.figure(ownPoint(p, at)).m : p->material; }
