import type { PosterBox, PosterBrief, PosterPlan, PosterTextStyle, ReceiptLayer } from '#common/posters/orders.ts'
import { rowsBelow } from '#common/posters/texts.ts'
import {
  type PosterRatio,
  type PosterSubject,
  posterFormats,
  posterSubjects,
  screenLines,
  subjectCalled,
  themeLines,
} from '../catalog/posters.ts'
import type { View } from '../studio/painter-poster.ts'
import { layOut, type PlannedPanel } from './poster-layout.ts'

type Brief = PosterBrief['brief']

/** The height below the picture for an offer's last line. */
const FOOT = 64
const nearby: View = { zoom: 1.4, lift: 0 }

const ownWords = ({ facts, modules = [] }: Brief) =>
  [facts.name, facts.full_copy, facts.headline, facts.benefits, ...modules].join(' ')

/** The subject of a brief. The user's own words come before those that the program added. */
function subjectOf(brief: Brief): PosterSubject {
  const { facts, scene } = brief
  const found = [ownWords(brief), `${facts.brief} ${scene}`].flatMap(
    text => posterSubjects.find(({ words }) => words.test(text)) ?? [],
  )
  return found[0] ?? subjectCalled()
}

const clauseOf = (text = '') => text.split(/[，。；、！!,;\n]/)[0]?.trim() ?? ''

/** Words that give instructions for the design and aren't meant to be printed. */
const isInstruction = /海报|图|画面|风格|背景|配色|文字|设计|突出|展示|生成|[做要用把换]|一张/

const share = ([x, y, width, height]: PosterBox, ratio: PosterRatio): PosterBox => {
  const canvas = posterFormats[ratio]
  return [x / canvas.width, y / canvas.height, width / canvas.width, height / canvas.height]
}

/** A picture of a set before its texts are laid out. */
type Draft = {
  label: string
  ratio: PosterRatio
  headline: string
  subtitle: string
  /** A close-up without texts. */
  silent?: boolean
}

function draftsOf(brief: Brief, subject: PosterSubject): Draft[] {
  const { mode, scene, count, facts, angles = [], modules = [] } = brief
  const ratio = brief.ratio as PosterRatio
  const lineOf = (index: number) => subject.lines[index % subject.lines.length] ?? ['', '']
  const name = facts.name ?? ''

  const ofCount = (label: string, index: number): Draft => {
    const [headline, subtitle] = (index === 0 && themeLines.get(facts.scene ?? '')) || lineOf(index)
    const wish = clauseOf(facts.brief)
    const isPrinted = wish.length <= 10 && !isInstruction.test(wish) && !`${name}\n${facts.benefits}`.includes(wish)
    // For offers the name is a headline; elsewhere it is that of the shop or product.
    const own = scene === 'activity' ? name : index === 0 && isPrinted ? wish : ''
    return { label: `${label}_${index + 1}`, ratio, headline: own || headline, subtitle: facts.benefits || subtitle }
  }
  const ofAngle = (label: string) => ({ label, ratio, headline: '', subtitle: '', silent: true })
  const ofScreen = (title: string): Draft => {
    const [, headline, subtitle] = screenLines.find(([about]) => about.test(title)) ?? [/./, title, lineOf(0)[1]]
    // The program shows the screens of a bundle in this format, whatever was ordered for its other pictures.
    const own = mode === 'bundle' ? '3:4' : ratio
    return { label: title, ratio: own, headline: headline || name || title, subtitle }
  }

  if (mode === 'angles') return angles.map(ofAngle)
  if (mode === 'detail') return modules.map(ofScreen)
  if (mode === 'bundle') return [ofCount('main', 0), ...angles.map(ofAngle), ...modules.map(ofScreen)]
  const label = scene === 'product' ? mode : ['remake', 'activity'].includes(scene) ? scene : 'moments'
  return Array.from({ length: count }, (_, index) => ofCount(label, index))
}

/** Lays out a panel. A remake shows the user's replacement copy unchanged, and no default headline. */
function panelOf(draft: Draft, brief: Brief, subject: PosterSubject): PlannedPanel {
  const { facts, scene, mode } = brief
  const { label, ratio } = draft
  const isRemake = scene === 'remake' || mode.endsWith('_remake')
  const headline = isRemake ? (facts.headline ?? '') : facts.headline || draft.headline
  const body = facts.full_copy || facts.benefits || draft.subtitle
  const hasNoText =
    draft.silent || (isRemake && !facts.full_copy) || /无字|不要文字|不带文字|无文字/.test(`${facts.style}`)
  const [title, rows] = hasNoText ? ['', ''] : [headline, rowsBelow(headline, body, facts).join('\n')]
  const hasFoot = scene === 'activity' && Boolean(facts.contact || facts.cta)
  const { design, boxes, view } = layOut(title, rows, subject, { ratio, lift: hasFoot ? FOOT : 0 })
  // The box at the bottom is for a headline that the user may add later.
  const { width, height } = posterFormats[ratio]
  const foot = [72, height - 96, width - 144, 70] as const
  return {
    label,
    prompt: `${clauseOf(facts.brief) || subject.lines[0]?.[0]}，${label}，主体清晰，留出安静的文字区域，画面中没有文字。`,
    headline,
    subtitle: draft.subtitle,
    headline_box: share(headline ? boxes.headline : foot, ratio),
    subtitle_box: share(boxes.body, ratio),
    font: subject.headline.font,
    color: subject.headline.color,
    design: {
      ...design,
      ...(!headline && { headline: { ...design.headline, size: 52 } }),
      ...(hasNoText && { text_mode: 'none' }),
    },
    ratio,
    subject: subject.name,
    view: draft.silent ? nearby : view,
    isSecond: subject.second?.test(ownWords(brief)) ?? false,
  }
}

/** A panel's texts at the positions at which the poster page draws them. */
export function wordsOf({ headline, subtitle, design, ratio, ...panel }: PlannedPanel, brief: Brief): ReceiptLayer[] {
  if (!design || design.text_mode === 'none') return []
  const { width, height } = posterFormats[ratio]
  const set = (text: string, [x, y, wide, high]: PosterBox, style: PosterTextStyle): ReceiptLayer => ({
    text,
    box: [x * width, y * height, wide * width, high * height].map(Math.round),
    font: style.font,
    font_size: style.size,
    color: style.color,
    weight: style.weight,
    line_height: style.size * style.line_height,
    region_background: style.background,
    region_radius: style.radius,
  })
  const { full_copy, benefits } = brief.facts
  const rows = rowsBelow(headline, full_copy || benefits || subtitle, brief.facts).join('\n')
  const layers = [set(headline, panel.headline_box, design.headline), set(rows, panel.subtitle_box, design.body)]
  return layers.filter(({ text }) => text)
}

/** Writes the plan for a brief, with one panel a picture. */
export function writePosterPlan(brief: Brief): Omit<PosterPlan, 'id'> {
  const subject = subjectOf(brief)
  const items = draftsOf(brief, subject).map(draft => panelOf(draft, brief, subject))
  const { name, benefits, brief: wish, price } = brief.facts
  const offer = price && /^[￥¥]?\d/.test(price) ? `现在只要${price}` : price
  const caption = [name, benefits || clauseOf(wish), offer, '欢迎到店坐坐，也可以直接私信我。']
  const isMoments = brief.scene === 'moments' || brief.scene === 'custom'
  return {
    plan: {
      items,
      questions: [],
      ...(isMoments && { moments_copy: [...new Set(caption.filter(Boolean))].join('\n') }),
    },
    brief,
  }
}
