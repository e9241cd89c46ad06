import type { CloudRequest } from '#common/cloud/exchange.ts'
import type { sanitizeRichHtml } from '../../shared/rich-text.ts'

declare global {
  interface Window {
    richTrial: {
      sanitizeRichHtml: typeof sanitizeRichHtml
      /** The editor's present value, as its form would store it. */
      value(): string
      give(html: string): void
      busy: boolean
      requests: CloudRequest[]
      /** Imports are stored, but their answers get lost. */
      losing: boolean
      /** No stored picture can be fetched. */
      failing: boolean
    }
  }
}
