import type { ConsoleRecord, RecordKind } from '#common/console/records.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { saveRecord } from './request.ts'
import { useContentKeys } from './use-content-keys.ts'

/** Saves records so that the same new content is made only once, however often its save is tried from this screen. */
export function useIdempotentRecordSave() {
  const sendOnce = useContentKeys()
  return async <Data extends object>(
    kind: RecordKind,
    name: string,
    data: Data,
    existing?: Pick<ConsoleRecord, 'id' | 'version'>,
  ): Promise<ConsoleRecord<Data>> => {
    if (existing) return saveRecord(kind, name, data, existing)
    const content = await sha256Hex(new TextEncoder().encode(JSON.stringify([kind, name.trim(), data])))
    return sendOnce(content, key => saveRecord(kind, name, data, undefined, key))
  }
}
