/*
 * Defines which operations on articles exist and checks a request before it is carried out. The
 * table of fields drives both sides: `checkInput` looks up the request's operation in it at run
 * time, and `Operations` derives from its keys the handlers that must exist. A handler gets the
 * checked fields together with the caller's scope and store as a `Call`.
 */
import type { AccountScope } from '#common/account.ts'
import { hasOnly, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { WechatPlatform } from './platform/index.ts'
import type { GrowthStore } from './store/index.ts'
import { type GrowthStoreData, isGrowthKey, type StoredArticle } from './store/records.ts'

/** The allowed fields of each operation. */
const fields = {
  state: [],
  create: ['accountId', 'kind', 'creationId'],
  read: ['articleId'],
  save: ['articleId', 'revisionId', 'patch', 'brief'],
  accept: ['articleId', 'revisionId', 'key'],
  setAside: ['key'],
  rename: ['articleId', 'revisionId', 'title'],
  delete: ['articleId'],
  restoreDeleted: ['articleId'],
  generate: ['articleId', 'key', 'task'],
  task: ['key'],
  cancel: ['key'],
  retryMedia: ['key', 'articleId', 'revisionId'],
  export: ['articleId'],
  copy: ['articleId'],
  imageExport: ['articleId'],
  imageImport: ['url'],
  history: ['articleId'],
  restore: ['articleId', 'revisionId', 'historyId'],
  manual: ['accountId', 'entries'],
  account: ['accountId', 'patch'],
  bind: [],
  sync: ['articleId'],
  connections: [],
  bindStatus: ['id'],
  syncStatus: ['id'],
  retrySync: ['id'],
  detachAccount: ['accountId'],
  syncTo: ['articleId', 'revisionId', 'accountId', 'intent'],
} as const satisfies Record<string, readonly string[]>

export type OperationName = keyof typeof fields

/**
 * A name listed here is optional in every operation that has it, so `create` passes without any
 * field and `syncTo` passes without `accountId`.
 */
const optional: readonly string[] = ['accountId', 'kind', 'creationId', 'brief']
/**
 * Checked by `isGrowthKey` wherever they are given. Only `undefined` counts as not given; `null`
 * is checked like any other value.
 */
const keys = ['articleId', 'creationId', 'key', 'revisionId']
const MOST_BYTES = 9_000_000

/**
 * A value that JSON can't express, such as a cycle, counts as infinitely large and so fails the
 * size limit instead of throwing here.
 */
function byteLength(value: unknown): number {
  try {
    return Buffer.byteLength(JSON.stringify(value))
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** The operation and its fields; fails unless every required field is there and no other. */
export function checkInput(input: unknown): { operation: OperationName; given: PlainRecord } {
  const refused = new Failure('文章操作参数无效')
  const { operation, ...given } = (typeof input === 'object' && input !== null ? input : {}) as PlainRecord
  // `Object.hasOwn` keeps inherited names such as `constructor` from passing as operations.
  if (Array.isArray(input) || typeof operation !== 'string' || !Object.hasOwn(fields, operation)) throw refused
  const name = operation as OperationName
  const complete = fields[name].every(field => optional.includes(field) || given[field] !== undefined)
  const sound = keys.every(key => given[key] === undefined || isGrowthKey(given[key]))
  // The size is measured last and covers the whole input, including the operation's name.
  if (!complete || !sound || !hasOnly(given, fields[name]) || byteLength(input) > MOST_BYTES) throw refused
  return { operation: name, given }
}

/** The context of an operation: the calling account, and its store. */
export type Call = {
  given: PlainRecord
  scope: AccountScope
  store: GrowthStore
  /** The store's records as of this call; changes go through `store`. */
  read(): Promise<GrowthStoreData>
  /** The article that the input names, unless it is deleted. */
  article(): Promise<StoredArticle>
  platform: WechatPlatform | undefined
}

/**
 * An entry added to `fields` without a handler is a type error wherever an `Operations` object is
 * built.
 */
export type Operations = Record<OperationName, (call: Call) => Promise<unknown>>
