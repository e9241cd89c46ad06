import type { SaveOutcome } from '#common/bridge/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import { notYet } from '../neighbours/not-yet.ts'
import type { Saving } from '../saving/saving.ts'

export type CustomerConsole = {
  openHomepage(input: unknown): Promise<void>
  openChannelEntry(input: unknown): Promise<void>
  download(input: unknown): Promise<SaveOutcome>
  downloadExport(input: unknown): Promise<SaveOutcome>
  downloadReport(input: unknown): Promise<SaveOutcome>
}

/** The openers and downloads of the customer-service console. */
export function createCustomerConsole(_: {
  request: CloudClient['request']
  generation(): number | undefined
  openExternal(url: string): Promise<void>
  choose: Saving['saveTarget']
  write(path: string, bytes: Uint8Array): Promise<void>
}): CustomerConsole {
  const closed = notYet('AI 客服')
  return {
    openHomepage: closed,
    openChannelEntry: closed,
    download: closed,
    downloadExport: closed,
    downloadReport: closed,
  }
}
