import type { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import type { sanitizeClipboardHtml } from '../to-markdown.ts'

declare global {
  interface Window {
    markdownTrial: {
      markdownToHtml: typeof markdownToHtml
      sanitizeClipboardHtml: typeof sanitizeClipboardHtml
      toMarkdown(html: string): string
      /** The form's current value, and how often the field has reported a change. */
      value: string
      told: number
      give(value: string): void
      insert(text: string): void
    }
  }
}
