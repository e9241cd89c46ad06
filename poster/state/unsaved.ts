import type { Item, Layer, Materials, Result } from './records.ts'
import type { Draft } from './scenes.ts'
import { current, draft, hasOwnCaption, isMissing, startState, state } from './state.ts'

/** The page's work is only in memory. A download saves it; the cloud keeps the pictures without their texts. */

/** Fields with a choice, which is quickly made again, and the caption, which is saved by copying it. */
const others: readonly string[] = ['ratio', 'count', 'scene', 'style', 'platform', 'angles', 'copy']

const textsOf = (form: Draft): string[] =>
  Object.entries(form).flatMap(([name, text]) => (others.includes(name) ? [] : text))

const picturesOf = (materials: Materials): string[] =>
  Object.values(materials).flatMap(material => [material].flat().map(({ id }) => id))

const partsOf = ({ key }: Item, layers: readonly Layer[]): string[] =>
  layers.map(layer =>
    // Every poll makes the text layers anew, with new ids. A picture of several megabytes is known by its layer's id.
    JSON.stringify({ key, ...layer, ...(layer.type === 'text' ? { id: undefined } : { src: undefined }) }),
  )

/** The posters with their other versions. One that could not be made anew has nothing that its last version lacks. */
const withVersions = (items: readonly Item[]): Item[] =>
  items.flatMap(item => {
    const { versions = [] } = item
    return versions.length > 0 && isMissing(item) ? versions : [item, ...versions]
  })

/** The texts that came with a poster. */
const givenOf = (item: Item) => (item.copyEdited ? [] : partsOf(item, item.baseLayers))
/** The texts that the user has corrected on a poster. The cloud sets them elsewhere on each version. */
const correctedOf = ({ key, copyEdited, baseLayers }: Item) =>
  copyEdited ? baseLayers.map(({ text }) => JSON.stringify({ key, text })) : []
/** The texts and pictures that the user has put on a poster. */
const addedOf = (item: Item) => partsOf(item, item.attachmentDraft ?? item.attachments)

const formsOf = ({ drafts, productDrafts }: Pick<typeof state, 'drafts' | 'productDrafts'>) => [
  ...Object.values(drafts),
  ...Object.values(productDrafts),
]

/** The texts, pictures and layers that were downloaded as part of a poster, or were there from the start. */
const saved = new Set(formsOf(startState()).flatMap(textsOf))
const isUnsaved = (part: string) => part !== '' && !saved.has(part)

/**
 * Call it before a download of these posters; `original`: without what the user has put on them. The returned function
 * marks them as saved, as they were at the call. They stand for their order and for their earlier versions, as the user
 * has chosen them, but not for what he has written on other posters or only on a later version.
 */
export function savingPosters(posters: readonly Item[], original: boolean): () => void {
  // What a later version has taken over from a file is saved with it.
  const files = posters.flatMap(file =>
    withVersions([file]).map(version => (version.revision > file.revision ? { ...file, key: version.key } : version)),
  )
  const parts = [
    ...textsOf(draft()),
    ...picturesOf(state.assets),
    ...withVersions(current()?.items ?? []).flatMap(givenOf),
    ...files.flatMap(correctedOf),
    ...(original ? [] : files.flatMap(addedOf)),
  ]
  return () => {
    for (const part of parts) saved.add(part)
  }
}

/** What the user has put on these posters or corrected there, and has not downloaded since. */
export const ownWorkOn = (results: readonly (Result | undefined)[]): string[] =>
  withVersions(results.flatMap(result => result?.items ?? []))
    .flatMap(item => [...correctedOf(item), ...addedOf(item)])
    .filter(isUnsaved)

const partOfCaption = (caption: string) => JSON.stringify({ caption })
export const markCopied = (caption: string): void => void saved.add(partOfCaption(caption))
/** Whether the user has written a caption for his moments that he has not copied since. */
export const hasUncopiedCaption = (): boolean =>
  hasOwnCaption(state.drafts.moments, state.scenePlans.moments) && isUnsaved(partOfCaption(state.drafts.moments.copy))

/** Whether the end of the page would lose something that the user has made. */
export const hasUnsavedWork = (): boolean =>
  [
    ...formsOf(state).flatMap(textsOf),
    ...Object.values(state.sceneAssets).flatMap(picturesOf),
    ...Object.values(state.results).flatMap(({ items }) => withVersions(items).flatMap(givenOf)),
  ].some(isUnsaved) ||
  ownWorkOn(Object.values(state.results)).length > 0 ||
  hasUncopiedCaption()
