/** Ways in which the making of a whole video stops before its end. */

/** Nobody follows it any more: it is stored and goes on with the next start of the program. */
export class QuickVideoStopped extends Error {}
/** Nobody knows what became of an order: it goes on with the same one later. */
export class QuickVideoWaiting extends Error {}
/** It can't go on: the user has changed what it is made of, or a step has no result. */
export class QuickVideoConflict extends Error {}

const kinds = [QuickVideoStopped, QuickVideoWaiting, QuickVideoConflict]
export const isQuickVideoStop = (error: unknown) => kinds.some(Kind => error instanceof Kind)

export const accountChanged = () => new QuickVideoWaiting('登录状态已变化，请重新登录原账号后继续核对同一请求')
