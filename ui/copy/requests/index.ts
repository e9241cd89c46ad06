/** Requests for texts, which cost money, for all screens that have copies written. */
export * from './intents.ts'
export * from './keeping.ts'
export { dropPending, NO_TEXT, type TextAnswer } from './ledger.ts'
export * from './pending-copy.tsx'
export * from './text-generation.ts'
export * from './text-work.ts'
