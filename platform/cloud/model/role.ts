import type { TakeFault } from '../core/scripted-replies.ts'
import type { Talk } from './talk.ts'
import type { Answer } from './writer.ts'

/** One of the parts that the scripted model plays. It remembers nothing: all it knows stands in the request. */
export type Role = { fits(talk: Talk): boolean; next(talk: Talk, takeFault: TakeFault): Answer }
