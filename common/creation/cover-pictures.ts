/** The ids of the numbered cover styles, in display order. */
export const LEGACY_COVER_STYLE_ORDER = [17, 22, 10, 21, 11, 3, 8, 12, 14, 4, 9, 5, 18] as const
/**
 * Derived from the list, so the record below needs a picture for each number: a style that is
 * added to one but not to the other doesn't compile. The display order has to be read from the
 * list, because an object yields integer keys in ascending order, 3, 4, 5 and so on, however they
 * are written.
 */
export type LegacyCoverStyle = (typeof LEGACY_COVER_STYLE_ORDER)[number]

/** An example of each numbered style. `file` is its name in common/assets/covers, without ".webp". */
export const LEGACY_COVER_PICTURES: Readonly<Record<LegacyCoverStyle, { file: string; label: string }>> = {
  3: { file: 'cover-3-v1', label: '风格3 · 家政人物场景封面示例' },
  4: { file: 'cover-4-v1', label: '风格4 · 书店人物场景封面示例' },
  5: { file: 'cover-5-v1', label: '风格5 · 家装人物场景封面示例' },
  8: { file: 'cover-8-v1', label: '风格8 · 健身人物场景封面示例' },
  9: { file: 'cover-9-v1', label: '风格9 · 美发人物场景封面示例' },
  10: { file: 'cover-10-v1', label: '风格10 · 美业人物场景封面示例' },
  11: { file: 'cover-11-v1', label: '风格11 · 民宿人物场景封面示例' },
  12: { file: 'cover-12-v1', label: '风格12 · 茶馆人物场景封面示例' },
  14: { file: 'cover-14-v2', label: '风格14 · 餐饮人物场景封面示例' },
  17: { file: 'cover-17-v1', label: '风格17 · 汽车服务人物场景封面示例' },
  18: { file: 'cover-18-v2', label: '风格18 · 服装人物场景封面示例' },
  21: { file: 'cover-21-v2', label: '风格21 · 本地旅行人物场景封面示例' },
  22: { file: 'cover-22-v1', label: '风格22 · 宠物服务人物场景封面示例' },
}

/** The cover templates with a built-in preview: common/assets/covers/<id>.webp. */
export const PURCHASED_COVER_IDS = [
  'purchased-cover-67-s02-v1',
  'purchased-cover-67-s03-v1',
  'purchased-cover-67-s05-v1',
  'purchased-cover-67-s06-v1',
  'purchased-cover-67-s08-v1',
  'purchased-cover-67-s09-v1',
  'purchased-cover-67-s11-v1',
  'purchased-cover-67-s12-v1',
  'purchased-cover-67-s14-v1',
  'purchased-cover-67-s15-v1',
  'purchased-cover-68-s01-v2',
  'purchased-cover-68-s02-v2',
  'purchased-cover-68-s03-v1',
  'purchased-cover-68-s04-v1',
  'purchased-cover-68-s05-v1',
  'purchased-cover-68-s06-v1',
  'purchased-cover-68-s07-v1',
  'purchased-cover-68-s08-v1',
  'purchased-cover-68-s09-v1',
  'purchased-cover-cp20261014-c001-v1',
  'purchased-cover-cp20261014-c002-v1',
  'purchased-cover-cp20261014-c004-v1',
  'purchased-cover-cp20261014-c006-v1',
  'purchased-cover-cp20261014-c009-v1',
  'purchased-cover-cp20261014-c010-v1',
  'purchased-cover-cp20261014-c011-v1',
  'purchased-cover-cp20261014-c012-v1',
  'purchased-cover-cp20261014-c015-v1',
  'purchased-cover-cp20261014-c017-v1',
  'purchased-cover-cp20261014-c018-v1',
] as const
/**
 * Accepts just the ids in the list, so a mistyped literal doesn't compile, while an id that
 * arrives as a plain string has to be looked up in the list first. As each id is also a file name,
 * the two have to be renamed together, ending included: two of the ids end in "-v2", the others in
 * "-v1".
 */
export type PurchasedCoverId = (typeof PURCHASED_COVER_IDS)[number]
