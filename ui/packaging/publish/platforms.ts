/*
 * Keeps the limits of each platform in one table and applies them to a post. The check looks up
 * the rules, composes the body that the platform would show and returns sentences for the user, an
 * empty list meaning that the post fits. Two small helpers convert between the keyword list and
 * the text of an input.
 */
import { isSocialPlatform, type PlatformMetadata, type SocialPlatform } from '#common/cloud/answers/social.ts'

/**
 * The satisfies clause makes the compiler demand a name for each SocialPlatform.
 */
export const SOCIAL_PLATFORM_NAMES = {
  douyin: '抖音',
  tencent: '视频号',
  kuaishou: '快手',
  xiaohongshu: '小红书',
} as const satisfies Record<SocialPlatform, string>

/**
 * An id that isn't a known platform is shown as it is.
 */
export const platformName = (id: string) => (isSocialPlatform(id) ? SOCIAL_PLATFORM_NAMES[id] : id)

/** The labels for the states of accounts and jobs. */
export const SOCIAL_STATUS_LABELS: ReadonlyMap<string, string> = new Map([
  ['ready', '可用'],
  ['busy', '使用中'],
  ['login_required', '需重新授权'],
  ['verification_required', '需人工验证'],
  ['disabled', '停用'],
  ['queued', '排队中'],
  ['running', '执行中'],
  ['submitting', '正在提交'],
  ['needs_review', '平台结果待核实'],
  ['failed', '失败'],
  ['cancelled', '已取消'],
  ['succeeded', '成功'],
])

/**
 * Minimums and maximums are inclusive. description_max limits the whole composed body, with its
 * tags and line breaks, not the summary alone.
 */
type PlatformRules = {
  title_min: number
  title_max: number
  title_pattern?: RegExp
  title_no_punctuation?: boolean
  summary_min: number
  summary_max: number
  keywords_max: number
  keyword_max: number
  description_max: number
  summary_hint: string
  /** Advice on the platform's style of writing; no screen shows it. */
  style: string
}

/**
 * Spread first in each entry, so that a platform's own values override it: kuaishou ends up with 3
 * keywords and tencent with a title of at least 7. title_max has no default, so each platform must
 * set it.
 */
const usual = {
  title_min: 1,
  summary_min: 1,
  summary_max: 800,
  keywords_max: 5,
  keyword_max: 20,
  description_max: 1000,
}

const platforms: Readonly<Record<SocialPlatform, PlatformRules>> = {
  douyin: {
    ...usual,
    title_max: 30,
    summary_hint: '简短点出看点和收获，建议60–100字',
    style: '直接点出口播的具体看点，开头清晰有吸引力，不夸大效果',
  },
  tencent: {
    ...usual,
    title_min: 7,
    title_max: 15,
    title_pattern: /^[\u3400-\u9fffA-Za-z0-9]+$/,
    title_no_punctuation: true,
    summary_hint: '清楚说明主题与实用信息，建议80–140字',
    style: '短标题自然准确，只用汉字字母数字；摘要便于熟人理解和分享',
  },
  kuaishou: {
    ...usual,
    title_max: 30,
    summary_max: 300,
    keywords_max: 3,
    description_max: 500,
    summary_hint: '口语化、具体直接，建议40–80字',
    style: '像向朋友讲述一样直接实用，标题与摘要会合并为发布正文',
  },
  xiaohongshu: {
    ...usual,
    title_max: 20,
    summary_hint: '突出已有经验或步骤，建议100–200字',
    style: '具体可搜索的主题，摘要条理清楚，不虚构亲测经历或案例',
  },
}

/**
 * 'utf16' agrees with the checks below, which compare String.length.
 */
export const SOCIAL_PLATFORM_RULES = { rule_version: '20260930-v1', counting: 'utf16', platforms } as const

/** The text that the platform shows as the post's body. */
export function composePublishBody({ platform, title, summary, keywords }: PlatformMetadata): string {
  // Each tag brings its own trailing space, so the tags can be joined without a separator.
  const tags = keywords.map(keyword => `#${keyword} `)
  if (platform === 'douyin') return [summary, ...tags].join(' ')
  const line = tags.join('')
  // Without keywords the tag line is empty but still joined, so kuaishou's body then ends in a
  // line break, which counts towards description_max.
  const lines = { tencent: [title, line, summary], kuaishou: [title, summary, line], xiaohongshu: [summary, line] }
  return lines[platform].join('\n')
}

/** All reasons why this content can't be published on its platform. */
export function checkPlatformMetadata(metadata: PlatformMetadata): string[] {
  // Has to come first: an id without an entry in the table would make the destructuring below
  // throw.
  if (!isSocialPlatform(metadata.platform)) return ['不支持的发布平台']
  const { title, summary, keywords } = metadata
  const rules = platforms[metadata.platform]
  const { title_min, title_max, summary_min, summary_max, keywords_max, keyword_max, description_max } = rules
  // Each check runs, so the user sees all faults at once, in this order. The summary's expression
  // leaves out tab, line feed and carriage return, which are allowed inside it but not in a title.
  // Lower case makes 'Coffee' and 'coffee' one entry of the set, and 1 < 2 reports the duplicate.
  const faults: [boolean | undefined, string][] = [
    [title !== title.trim() || /[\0-\x1f\x7f]/.test(title), '标题包含无效字符或首尾空格'],
    [title.length < title_min || title.length > title_max, `标题需为${title_min}–${title_max}字`],
    [rules.title_pattern && !rules.title_pattern.test(title), '标题仅支持汉字、字母和数字'],
    [summary.length < summary_min || summary.length > summary_max, `摘要需为${summary_min}–${summary_max}字`],
    [summary !== summary.trim() || /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/.test(summary), '摘要包含无效字符或首尾空格'],
    [keywords.length > keywords_max, `最多${keywords_max}个关键词`],
    [
      keywords.some(keyword => !keyword || keyword.length > keyword_max || /[\s#＃]/.test(keyword)),
      `关键词不带井号或空格，每个不超过${keyword_max}字`,
    ],
    [new Set(keywords.map(keyword => keyword.toLocaleLowerCase())).size < keywords.length, '关键词不能重复'],
    [composePublishBody(metadata).length > description_max, `发布正文与话题合计不能超过${description_max}字`],
  ]
  // A rule without a title_pattern gives undefined here, which counts as passed.
  return faults.flatMap(([isBroken, sentence]) => (isBroken ? sentence : []))
}

/** All reasons why a platform doesn't accept this title. */
export const titleFaults = (platform: SocialPlatform, title: string) =>
  checkPlatformMetadata({ platform, title, summary: '-', keywords: [] })

/**
 * A run of separators splits once, and empty pieces are dropped, so blank text gives an empty
 * list. A space doesn't split: 'a b' stays one keyword, which the check then refuses.
 */
export const splitKeywords = (text: string): string[] =>
  text
    .split(/[,，、;；\n#]+/)
    .map(keyword => keyword.trim())
    .filter(Boolean)

/**
 * Uses a separator that splitKeywords knows, so valid keywords without separators survive the way
 * there and back.
 */
export const joinKeywords = (keywords: readonly string[]) => keywords.join('，')
