import type { Materials, Result } from './records.ts'
import type { Draft } from './scenes.ts'
import { current, draft, startState, state } from './state.ts'

/** The page's work is only in memory. A download saves it; the cloud keeps the pictures without their texts. */

/** Fields with a choice, which is quickly made again. */
const choices: readonly string[] = ['ratio', 'count', 'scene', 'style', 'platform', 'angles']

const textsOf = (form: Draft): string[] =>
  Object.entries(form).flatMap(([name, text]) => (choices.includes(name) ? [] : text))

const picturesOf = (materials: Materials): string[] =>
  Object.values(materials).flatMap(material => [material].flat().map(({ id }) => id))

const layersOf = ({ items }: Result): string[] =>
  items.flatMap(({ key, baseLayers, attachments, attachmentDraft = attachments }) =>
    [...baseLayers, ...attachmentDraft].map(layer =>
      // Every poll makes the text layers anew, with new ids. A picture of several megabytes is known by its layer's id.
      JSON.stringify({ key, ...layer, ...(layer.type === 'text' ? { id: undefined } : { src: undefined }) }),
    ),
  )

const formsOf = ({ drafts, productDrafts }: Pick<typeof state, 'drafts' | 'productDrafts'>) => [
  ...Object.values(drafts),
  ...Object.values(productDrafts),
]

/** The texts, pictures and layers that were downloaded as part of a poster, or were there from the start. */
const saved = new Set(formsOf(startState()).flatMap(textsOf))

/**
 * Call it before a download; the returned function marks the posters as saved, as they were at the call. One that was
 * downloaded stands for all of its order: the user has chosen it.
 */
export function savingPosters(): () => void {
  const result = current()
  const parts = [...textsOf(draft()), ...picturesOf(state.assets), ...(result ? layersOf(result) : [])]
  return () => {
    for (const part of parts) saved.add(part)
  }
}

/** Whether the end of the page would lose something that the user has made. */
export const hasUnsavedWork = (): boolean =>
  [
    ...formsOf(state).flatMap(textsOf),
    ...Object.values(state.sceneAssets).flatMap(picturesOf),
    ...Object.values(state.results).flatMap(layersOf),
  ].some(part => part !== '' && !saved.has(part))
