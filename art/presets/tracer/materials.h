/* A material is a finish with a colour, in one number: SATIN(0xB4513F). */
enum {
  Plain, Cloth, Satin, Shiny, Skin, Hairs, Metal, Wood, Planks, Tiles, Bricks, Slabs, Terrazzo, Marble,
  Lit, Screen, Lamp, Heaven,
};
#define PLAIN(c) (c)
#define CLOTH(c) (Cloth << 24 | (c))
#define SATIN(c) (Satin << 24 | (c))
#define SHINY(c) (Shiny << 24 | (c))
#define SKIN(c) (Skin << 24 | (c))
#define HAIR(c) (Hairs << 24 | (c))
#define METAL(c) (Metal << 24 | (c))
#define WOOD(c) (Wood << 24 | (c))
/* For walls. */
#define TILES(c) (Tiles << 24 | (c))
#define BRICKS(c) (Bricks << 24 | (c))
#define MARBLE(c) (Marble << 24 | (c))
/* For floors. */
#define PLANKS(c) (Planks << 24 | (c))
#define SLABS(c) (Slabs << 24 | (c))
#define TERRAZZO(c) (Terrazzo << 24 | (c))
/* Shining by themselves: a little, like a screen, as a lamp, and as a sky that pales towards the ground. */
#define LIT(c) (Lit << 24 | (c))
#define SCREEN(c) (Screen << 24 | (c))
#define LAMP(c) (Lamp << 24 | (c))
#define HEAVEN(c) (Heaven << 24 | (c))

/* How much a surface mirrors and how dully, how much of that in its own colour, and its own light. */
typedef struct { float gloss, rough, metal, emit; V c; } Surface;
static const Surface finishes[] = {
  [Plain] = {0}, [Cloth] = {.12f, .6f}, [Satin] = {.45f, .25f}, [Shiny] = {1, .06f}, [Skin] = {.3f, .35f},
  [Hairs] = {.2f, .3f}, [Metal] = {1, .2f, .6f}, [Wood] = {.3f, .25f},
  [Planks] = {.5f, .14f}, [Tiles] = {.8f, .1f}, [Bricks] = {0}, [Slabs] = {.7f, .08f}, [Terrazzo] = {.5f, .12f},
  [Marble] = {.7f, .08f}, [Lit] = {.emit = .35f}, [Screen] = {.emit = 1.2f}, [Lamp] = {.emit = 2.6f},
  [Heaven] = {.emit = 1.25f},
};
/* What shines this much takes no light and casts no shadow. */
I int shines(int material) { return finishes[material >> 24].emit >= 1; }

I float linear(int s) { float c = s / 255.f; return c <= .04045f ? c / 12.92f : powf((c + .055f) / 1.055f, 2.4f); }
I V colour(int c) { return v(linear(c >> 16 & 255), linear(c >> 8 & 255), linear(c & 255)); }

/* A number from 0 to 1 that belongs to the square in which (x, y) lies. */
I float lot(float x, float y) {
  uint32_t h = (uint32_t)(int)floorf(x) * 374761393u + (uint32_t)(int)floorf(y) * 668265263u;
  h = (h ^ h >> 13) * 1274126177u;
  return ((h ^ h >> 16) & 0xFFFF) / 65536.f;
}
I float noise(float x, float y) {
  float s = fract(x), t = fract(y);
  s *= s * (3 - 2 * s);
  t *= t * (3 - 2 * t);
  return (lot(x, y) * (1 - s) + lot(x + 1, y) * s) * (1 - t) + (lot(x, y + 1) * (1 - s) + lot(x + 1, y + 1) * s) * t;
}
/* Rows of stones `w` by `h`, each row shifted by a part of a stone, each stone a little lighter or darker. */
I V laid(V c, V joint, float x, float y, float w, float h, float shift, float vary) {
  float row = y / h, along = x / w + shift * floorf(row);
  if (fract(row) * h < .007f || fract(along) * w < .007f) return joint;
  return mul(c, 1 + vary * (lot(along, row) - .5f));
}

static V pattern(int finish, V c, V p) {
  static const int chips[] = {0xD98E6B, 0xFFFFFF, 0x9DB3A0, 0xC9B39B};
  V pale = mix(c, v(.85f, .82f, .75f), .45f);
  switch (finish) {
  case Wood: return mul(c, .9f + .2f * noise(p.x * 4, (p.y + p.z) * 70));
  case Planks:
    return mul(laid(c, mul(c, .6f), p.z, p.x, 1.3f, .19f, .37f, .22f), .93f + .14f * noise(p.x * 60, p.z * 3));
  case Tiles: return laid(c, mul(pale, .8f), p.x + p.z, p.y, .11f, .2f, 0, .18f);
  case Bricks: return laid(c, mul(pale, .8f), p.x + p.z, p.y, .26f, .095f, .5f, .16f);
  case Slabs: return laid(c, mul(c, .6f), p.x + p.z, p.z - p.x, .7f, .7f, 0, .16f);
  case Terrazzo: {
    float x = p.x * 11, z = p.z * 11, size = .3f * lot(x + 40, z);
    int inside = hypot2(fract(x) - .3f - .4f * lot(x, z + 70), fract(z) - .5f) < size;
    return inside ? colour(chips[(int)(lot(x, z) * 4)]) : c;
  }
  case Marble: {
    float y = p.y + p.z, vein = fabsf(sinf(p.x * 3 + y * 4 + 4 * noise(p.x * 2, y * 2) + noise(p.x * 9, y * 9)));
    return mix(mulv(c, v(.68f, .62f, .55f)), c, cl(sqrtf(vein * 3), 0, 1));
  }
  case Heaven: return mix(colour(0xFFF3DD), c, cl((p.y - 1) / (2 - p.z * .3f), 0, 1));
  default: return c;
  }
}

I Surface surface(int material, V p) {
  Surface s = finishes[material >> 24];
  s.c = pattern(material >> 24, colour(material), p);
  return s;
}

/* The nearest surface of something that is given by a function; U offers one more. */
typedef struct { float d; int m; } H;
#define U(distance, material) do { float _d = (distance); if (_d < h.d) { h.d = _d; h.m = (material); } } while (0)
