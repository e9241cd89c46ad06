import { defaultRemakePrompt, type Purpose } from '../../state/scenes.ts'
import { state } from '../../state/state.ts'

/** Generates the sentences of the remake brief that say which picture replaces what, and updates them. */

/** `role` defaults to 'product'. */
export type Replacement = { id: string; role?: Purpose }

/** Picture 1 is the reference poster, so the replacements are numbered from 2. */
const FIRST = 2
export const pictureToken = (number: number) => `@图片${number}`
const replacementToken = (index: number) => pictureToken(index + FIRST)

const clauses: Record<Purpose, (tokens: string) => string> = {
  product: tokens => `将产品替换为${tokens}中的产品，保持产品外观与细节一致`,
  person: tokens => `将人物替换为${tokens}中的人物，保持人物外观一致`,
  outfit: tokens => `将服装替换为${tokens}中的服装`,
  background: tokens => `将场景替换为${tokens}中的场景`,
  prop: tokens => `将道具替换为${tokens}中的道具`,
  other: tokens => `根据${tokens}替换对应内容，保持素材特征一致`,
}

function replacementGuidance(list: readonly Replacement[]): string {
  const groups = new Map<Purpose, string[]>()
  for (const [index, { role = 'product' }] of list.entries())
    groups.set(role, [...(groups.get(role) ?? []), replacementToken(index)])
  return [...groups].map(([purpose, tokens]) => `${clauses[purpose](tokens.join('、'))}。`).join('\n')
}

const joined = (...parts: string[]) => parts.filter(Boolean).join('\n')

/** The default brief for these replacements. */
export const remakeReferencePrompt = (list: readonly Replacement[]) =>
  joined(defaultRemakePrompt, replacementGuidance(list))

/** References as users write them: also "图2" or "图像 2", with or without "@". */
const anyToken = /(@?(?:图片|图像|图)\s*)(\d+)/g

/** Renumbers the references in the user's text, so that they still refer to the same pictures. */
function renumbered(text: string, previous: readonly Replacement[], next: readonly Replacement[]): string {
  return text.replace(anyToken, (token, word: string, number: string) => {
    const before = previous[Number(number) - FIRST]
    if (!before) return token
    const now = next.findIndex(({ id }) => id === before.id)
    return now < 0 ? '[已移除素材]' : `${word}${now + FIRST}`
  })
}

/**
 * Updates the brief after the list of replacements has changed. The generated sentences are replaced, unless the user
 * has edited them: then only the references are renumbered.
 */
export function briefAfterChange(
  brief: string,
  previous: readonly Replacement[],
  next: readonly Replacement[],
): string {
  if (brief === remakeReferencePrompt(previous)) return remakeReferencePrompt(next)
  const ours = replacementGuidance(previous)
  if (!ours) return joined(renumbered(brief, previous, next), replacementGuidance(next))
  if (!brief.includes(ours)) return renumbered(brief, previous, next)
  const own = brief.replace(ours, () => '').trimEnd()
  return joined(renumbered(own, previous, next), replacementGuidance(next))
}

/** Updates the remake scene's brief after a change of its replacement pictures. */
export function syncReplacementPrompt(previous: readonly Replacement[], next: readonly Replacement[]): void {
  const draft = state.drafts.remake
  draft.brief = briefAfterChange(draft.brief, previous, next)
}
