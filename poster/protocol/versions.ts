import type { Item } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { clone, isMissing } from '../state/state.ts'

/** The versions of a poster: the one that is shown, and the others, of which the last is the next to come back. */

/** The number of a poster's next version: an earlier one may be shown. */
export const nextRevision = ({ revision, versions = [] }: Item): number =>
  1 + Math.max(revision, ...versions.map(version => version.revision))

const withoutOldest = (versions: readonly Item[]): readonly Item[] => {
  const oldest = versions.reduce((one, other) => (other.revision < one.revision ? other : one))
  return versions.filter(version => version !== oldest)
}

/** Keeps the poster as it is, before it is made anew. */
export function keepVersion(item: Item): void {
  const { versions = [], ...present } = item
  item.revision = nextRevision(item)
  item.versions = [...(versions.length < limits.versions ? versions : withoutOldest(versions)), clone(present)]
}

/**
 * Returns the version that takes the poster's place. The poster itself becomes the last to come back, so that the user
 * is led round through all versions, each with its own layers; one that was never made is dropped.
 */
export function previousVersion(item: Item): Item {
  const { versions = [] } = item
  const previous = versions.at(-1)
  if (!previous) return item
  const others = versions.slice(0, -1)
  const { attachments, attachmentDraft = attachments } = isMissing(item) ? item : previous
  // An order whose answer was lost isn't sent by itself when this version comes back.
  Object.assign(item, { versions: undefined, session: undefined } satisfies Partial<Item>)
  return Object.assign(previous, {
    versions: isMissing(item) ? others : [item, ...others],
    // As they stood, which is no change that would end the choice to download the posters without them.
    attachments: attachmentDraft,
    attachmentDraft: undefined,
  } satisfies Partial<Item>)
}
