import type { Twist } from './scripted-replies.ts'
import type { Talk } from './talk.ts'
import type { Answer } from './writer.ts'

/** Takes an ordered twist, if there is one: what it gives settles when the order is taken back. */
export type Ordered = (twist: Twist) => Promise<void> | null

/** One of the parts that the scripted model plays. It remembers nothing: all it knows stands in the request. */
export type Role = { fits(talk: Talk): boolean; next(talk: Talk, ordered: Ordered): Answer }
