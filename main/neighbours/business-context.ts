/*
 * Reading, saving and adding share one function that rejects with the error of `notYet`, so a
 * caller sees a failed promise, and neither the disk nor the cloud is touched.
 */
import type { SnapshotSource } from '#common/account.ts'
import type { MyContextDocument } from '#common/bridge/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import { notYet } from './not-yet.ts'

export type BusinessContextStore = {
  read(): Promise<MyContextDocument>
  save(id: unknown, values: unknown): Promise<MyContextDocument>
  add(title: unknown): Promise<MyContextDocument>
}

/** What the user has told the program about their business. */
export function createBusinessContext(_: {
  root: string
  snapshot: SnapshotSource
  request: CloudClient['request']
}): BusinessContextStore {
  const closed = async () => notYet('我的资料')()
  return { read: closed, save: closed, add: closed }
}
