import type { SaveOutcome } from '#common/bridge/index.ts'
import { openChannelEntry, openHomepage } from './opening.ts'
import { type ConsoleServices, download, downloadExport, downloadReport } from './saving.ts'

export type CustomerConsole = ReturnType<typeof createCustomerConsole>

/** What the customer-service console needs of the desktop. The page gives ids, never addresses, paths or bytes. */
export function createCustomerConsole(services: ConsoleServices) {
  return {
    openHomepage: async (input: unknown): Promise<void> => openHomepage(input, services),
    openChannelEntry: async (input: unknown): Promise<void> => openChannelEntry(input, services),
    download: async (input: unknown): Promise<SaveOutcome> => download(input, services),
    downloadExport: async (input: unknown): Promise<SaveOutcome> => downloadExport(input, services),
    async downloadReport(input: unknown): Promise<SaveOutcome> {
      const { createReportWorkbook } = await import('./workbook.ts')
      return downloadReport(input, { ...services, workbook: createReportWorkbook })
    },
  }
}
