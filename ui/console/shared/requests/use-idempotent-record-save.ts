import { useState } from 'react'
import type { ConsoleRecord, RecordKind } from '#common/console/records.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { newRequestKey, saveRecord } from './request.ts'

/** Saves records so that the same new content is made only once, however often its save is tried from this screen. */
export function useIdempotentRecordSave() {
  const [keys] = useState(() => new Map<string, string>())
  return async <Data extends object>(
    kind: RecordKind,
    name: string,
    data: Data,
    existing?: Pick<ConsoleRecord, 'id' | 'version'>,
  ): Promise<ConsoleRecord<Data>> => {
    if (existing) return saveRecord(kind, name, data, existing)
    const content = await sha256Hex(new TextEncoder().encode(JSON.stringify([kind, name.trim(), data])))
    const key = keys.get(content) ?? newRequestKey()
    keys.set(content, key)
    const created = await saveRecord(kind, name, data, undefined, key)
    keys.delete(content)
    return created
  }
}
