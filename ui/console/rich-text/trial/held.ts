import type { CloudRequest } from '#common/cloud/exchange.ts'
import type { sanitizeRichHtml } from '../../shared/rich-text.ts'

declare global {
  interface Window {
    richTrial: {
      sanitizeRichHtml: typeof sanitizeRichHtml
      /** What the editor holds by now, as its form would store it. */
      value(): string
      give(html: string): void
      busy: boolean
      requests: CloudRequest[]
      /** The next imports are stored, but their answers get lost. */
      losing: boolean
      /** No stored picture can be read. */
      failing: boolean
    }
  }
}
