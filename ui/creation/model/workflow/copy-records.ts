import type { PlainRecord } from '#common/checks.ts'
import { flag, optional, recordOf, type Shape, text } from '#common/cloud/answers/shapes.ts'
import type { CloudPath } from '#common/cloud/contract.ts'

export type TextPath = Extract<CloudPath<'POST'>, '/v1/text/generate' | '/v1/copy/generate'>

/** The request that a copy was generated with. `kind` is the kind of its answer. */
export type CopyIntent = { path: TextPath; kind: string; body: PlainRecord }

export type CopyCreationMode = 'hooks' | 'idea'

/** The inputs of the forms for hooks and ideas. */
export type CopyCreation = { topic: string; idea: string; hook: string; expanded: boolean; useContext: boolean }

/** The last copy that was generated with these forms. */
export type CopyCreationResult = {
  mode: CopyCreationMode
  id: string
  text: string
  /** The user has accepted it as the project's copy. */
  accepted: boolean
  useContext: boolean
  intent?: CopyIntent
}

/** A topic of the content calendar, as the source of a copy. */
export type CompanionReference = {
  topicId: string
  title: string
  text: string
  instructions: string
  mode: 'original' | 'rewrite' | 'secondary'
}

const intent = recordOf({ path: text, kind: text, body: recordOf({}) })
const [someText, someFlag] = [optional(text), optional(flag)]

const shapes: Record<string, Shape> = {
  copyIntent: intent,
  copyGeneration: recordOf({ action: text, source: recordOf({ kind: text, id: text }) }),
  copyCreation: recordOf({ topic: someText, idea: someText, hook: someText, expanded: someFlag, useContext: someFlag }),
  copyCreationResult: recordOf({ mode: text, text, intent: optional(intent) }),
  companionReference: recordOf({ title: text, text, instructions: text, mode: text }),
}

/** A patch for a stored workflow that sets malformed records to undefined. */
export const withoutBrokenCopyRecords = (stored: PlainRecord): Record<string, undefined> =>
  Object.fromEntries(
    Object.entries(shapes)
      .filter(([name, fits]) => stored[name] !== undefined && !fits(stored[name]))
      .map(([name]) => [name, undefined]),
  )
