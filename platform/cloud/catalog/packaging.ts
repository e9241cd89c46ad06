/*
 * Expands a list of caption designs into catalogue entries, filling in defaults and applying each
 * design's exceptions. For standard designs it also builds a zip archive while the module loads
 * and records its hash in the entry. The archive stays next to the entry, so the bytes and the
 * advertised hash come from the same build. Changing the look, id or name of a standard design
 * changes that hash.
 */
import { strToU8, zipSync } from 'fflate'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { sha256 } from '../core/secrets.ts'
import type { CaptionLook } from '../studio/captions.ts'

/**
 * The two fields left out here are not set in this module; whoever completes an entry has to add
 * them.
 */
type Entry = Omit<PackagingTemplate, 'client_supported' | 'preview'>

/** What a template's preview shows: one of the shipped people, a title, and what is said. */
export type Example = readonly [person: string, title: string, speech: string]

/**
 * The id has to end in -r and a number, because the entry's version is read from it.
 */
type Design = Pick<Entry, 'id' | 'name' | 'summary'> & {
  look: CaptionLook
  example: Example
  /** A standard package: it can be downloaded and has no options. */
  standard?: true
  /**
   * Overrides for the defaults of the entry. A key set to undefined counts too: the first design
   * uses this to remove the default inputs and schema, which leaving the keys out would not do.
   */
  more?: Partial<Entry>
}

const white = '#fff'

/**
 * The order here is the order of the finished list. Names may repeat, as 简约标题 does for revisions
 * r2 and r3, so only the id tells designs apart.
 */
const designs: readonly Design[] = [
  {
    id: 'morvia-rodovavav-20261005-r1',
    name: '利落红',
    summary: '红底标题与重点词，适合讲解和带货口播。',
    look: {
      title: { size: 62, weight: 900, fill: white, band: { colour: '#dc2b22', round: 0.1 } },
      subtitle: { size: 46, weight: 900, fill: white, outlines: [['#b81d16', 0.11]] },
      emphasis: '#ffe14d',
    },
    example: ['chef', '招牌菜的秘密', '好味道没有捷径，每天现熬高汤，来了一定要尝'],
    // The client has a built-in form for this template.
    more: { supported_inputs: undefined, input_schema: undefined },
  },
  {
    id: 'morvia-chenwen-molan-20261006-r2',
    name: '沉稳墨蓝',
    summary: '墨蓝底标题，适合专业讲解。',
    look: {
      title: { size: 56, face: 'serif', fill: '#f6e3b4', band: { colour: '#14304f', rim: '#d9bc7a' } },
      subtitle: { size: 40, fill: white, band: { colour: '#0d2238e6' } },
      emphasis: '#f2cf85',
    },
    example: ['suit', '开店先算三笔账', '房租只是开始，人工才是大头，现金要留半年'],
    standard: true,
  },
  {
    id: 'morvia-qingxin-naihuang-20261006-r2',
    name: '清新奶黄',
    summary: '柔和的奶黄色字幕，适合甜品与日常。',
    look: {
      title: { size: 56, fill: '#6b4212', band: { colour: '#ffe9a0', round: 0.75, rim: white } },
      subtitle: { size: 46, fill: '#fff3c4', outlines: [['#7a4d18', 0.11]] },
    },
    example: ['apron', '今日新鲜出炉', '早上六点开烤，黄油香气满屋，趁热最好吃'],
    more: {
      supported_inputs: ['speaker_name'],
      input_schema: {
        schema_version: 1,
        fields: [{ key: 'speaker_name', type: 'text', label: '人物姓名', required: false, max_length: 24 }],
      },
    },
  },
  {
    id: 'morvia-zhuayan-lanhuang-20261006-r3',
    name: '抓眼蓝黄',
    summary: '蓝黄撞色的大字，适合活动与上新。',
    look: {
      title: {
        size: 72,
        weight: 900,
        slanted: true,
        fill: '#ffe22e',
        drop: ['#0b1f66', 0.09],
        outlines: [['#1546e0', 0.13]],
      },
      subtitle: { size: 44, weight: 900, slanted: true, fill: white, band: { colour: '#1546e0', round: 0.2 } },
      emphasis: '#ffe22e',
    },
    example: ['sport', '七天练出状态', '每天只要一刻钟，动作简单有效，跟着我开始'],
    standard: true,
  },
  {
    id: 'morvia-danya-xinzhongshi-20261006-r2',
    name: '淡雅新中式',
    summary: '宋体与宣纸色，适合茶、养生与手作。',
    look: {
      title: { size: 54, face: 'serif', spacing: 0.2, fill: '#24483c', band: { colour: '#f8f1df', rim: '#a8352a' } },
      subtitle: { size: 38, face: 'serif', spacing: 0.08, fill: '#24483c', band: { colour: '#f8f1dfee' } },
      emphasis: '#a8352a',
    },
    example: ['chinese', '一盏春茶', '山里的头一茬，入口清甜回甘，慢慢喝才懂'],
  },
  {
    id: 'morvia-huopo-liangfen-20261006-r2',
    name: '活泼亮粉',
    summary: '亮粉描边的圆润大字，适合美妆与穿搭。',
    look: {
      title: {
        size: 68,
        weight: 900,
        fill: white,
        glow: '#c2186080',
        outlines: [
          ['#ff3d8f', 0.11],
          [white, 0.18],
        ],
      },
      subtitle: { size: 42, fill: white, band: { colour: '#ff3d8f', round: 0.75, rim: white } },
      emphasis: '#fff27a',
    },
    example: ['beauty', '换季护肤三步', '先温和清洁，再认真补水，最后别忘防晒'],
  },
  {
    id: 'morvia-zhishiheijin-20261006-r4',
    name: '知识黑金',
    summary: '黑底金字，适合观点与知识分享。',
    look: {
      title: { size: 68, face: 'serif', weight: 900, fill: ['#fff4cf', '#e0aa45'], glow: '#000' },
      subtitle: { size: 44, face: 'serif', fill: white, glow: '#000' },
      emphasis: '#f3c969',
      veil: '#0c0a08',
    },
    example: ['fashion-men-black-v3', '生意的底层逻辑', '客人买的是信任，复购胜过流量，口碑需要时间'],
    standard: true,
  },
  {
    id: 'morvia-jianyue-title-20261006-r2',
    name: '简约标题',
    summary: '干净的白字标题与字幕，适合门店日常。',
    look: {
      title: { size: 52, fill: white, glow: '#000a' },
      subtitle: { size: 38, fill: white, band: { colour: '#0009' } },
    },
    example: ['knit', '小店的一天', '开门先擦玻璃，把花换上新水，等第一位客人'],
  },
  {
    id: 'morvia-jianyue-title-20261006-r3',
    name: '简约标题',
    summary: '干净的白字标题与字幕，适合门店日常。',
    look: {
      title: { size: 58, spacing: 0.12, fill: white },
      subtitle: { size: 42, weight: 400, spacing: 0.06, fill: white, glow: '#0008' },
      veil: '#3d3128',
    },
    example: ['knit', '小店的一天', '开门先擦玻璃，把花换上新水，等第一位客人'],
  },
  {
    id: 'morvia-senxi-caolv-20261006-r2',
    name: '森系草绿',
    summary: '草绿色的自然气息，适合花店与户外。',
    look: {
      title: { size: 64, weight: 900, fill: '#3f7a35', outlines: [['#fbfff0', 0.14]], drop: ['#9cc47c', 0.08] },
      subtitle: { size: 40, fill: white, band: { colour: '#4a833d', round: 0.35 } },
      emphasis: '#eaff9c',
    },
    example: ['fashion-women-sage-v3', '把春天带回家', '鲜花今早刚到，剪根再放清水，能开整整一周'],
  },
  {
    id: 'morvia-baokuan-cuxiao-20261006-r2',
    name: '爆款促销',
    summary: '红黄大字，适合优惠与团购。',
    look: {
      title: {
        size: 74,
        weight: 900,
        fill: ['#fffbd0', '#ffc400'],
        drop: ['#6e0a06', 0.08],
        outlines: [['#e01c12', 0.14]],
      },
      subtitle: { size: 46, weight: 900, fill: '#2a1400', band: { colour: '#ffd91f', round: 0.15, rim: white } },
      emphasis: '#e01c12',
    },
    example: ['fashion-women-red-v3', '全场低至五折', '一年只有一次，老客再送好礼，周末抓紧来'],
  },
  {
    id: 'morvia-xinnian-zhufu-20261006-r2',
    name: '新年祝福',
    summary: '节日限定，春节前开放。',
    look: {
      title: { size: 60, face: 'serif', weight: 900, fill: '#ffe3a0', band: { colour: '#b5161b', rim: '#ffd477' } },
      subtitle: { size: 44, face: 'serif', fill: '#ffe9b8', outlines: [['#a31217', 0.11]] },
    },
    example: ['fashion-men-cream-v3', '给您拜年啦', '感谢一年相伴，祝您万事如意，来年再相见'],
    more: { available: false },
  },
]

/**
 * Spread at the start of each manifest, so a change here alters the bytes, and with them the hash,
 * of each standard package.
 */
export const PACKAGE_FORM = { schema: 'morvia.template-package', schema_version: 1 }

/** Deterministic: requests identify a package by the hash of its bytes. */
function archiveOf({ id, name, look }: Design): Uint8Array {
  // The indentation of two spaces is part of the hashed bytes, as is the order of the keys.
  const text = (value: unknown) => strToU8(JSON.stringify(value, null, 2))
  const files = { 'manifest.json': text({ ...PACKAGE_FORM, template_id: id, name }), 'look.json': text(look) }
  // Level 0 stores the files uncompressed, so the bytes don't depend on a compressor. Without a
  // fixed mtime, the current time would go into the archive and the hash would change at each
  // start. The date is built in local time, and zip records local time as well, so the time zone
  // makes no difference.
  return zipSync(files, { level: 0, mtime: new Date(2026, 9, 6) })
}

/** The packaging templates: what the catalogue lists of each, and how it is made. */
export const packagingTemplates = designs.map(design => {
  // Takes out the parts that must not reach the entry; what remains in `named` is the id, name and
  // summary.
  const { look, example, standard, more, ...named } = design
  // Stays undefined for designs that aren't standard, and the entry then gets no `standard` field.
  const archive = standard && archiveOf(design)
  const download_path = `/v1/templates/${named.id}/download`
  // Later spreads win: `more` replaces defaults, and the package details come last. The version is
  // the piece after the last "-r": morvia-rodovavav-20261005-r1 splits into three pieces because
  // "-r" also occurs in its middle, and at(-1) still finds 1.
  const entry: Entry = {
    ...named,
    version: Number(named.id.split('-r').at(-1)),
    available: true,
    supported_aspects: ['9:16'],
    requires_speech: true,
    supported_inputs: [],
    input_schema: { schema_version: 1, fields: [] },
    ...more,
    ...(archive && { standard: { schema_version: 1, content_sha256: sha256(archive), download_path } }),
  }
  return { entry, look, example, archive }
})

export type Packaging = (typeof packagingTemplates)[number]

/**
 * Gives undefined for an unknown id or a value that isn't a string. Entries with `available:
 * false` are found as well, so callers have to check that themselves.
 */
export const findPackaging = (id: unknown) => packagingTemplates.find(({ entry }) => entry.id === id)
