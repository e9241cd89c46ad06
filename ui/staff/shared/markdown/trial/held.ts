import type { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import type { sanitizeClipboardHtml } from '../to-markdown.ts'

declare global {
  interface Window {
    markdownTrial: {
      markdownToHtml: typeof markdownToHtml
      sanitizeClipboardHtml: typeof sanitizeClipboardHtml
      toMarkdown(html: string): string
      /** What the form holds by now, and how often the field has told it something. */
      value: string
      told: number
      give(value: string): void
      insert(text: string): void
    }
  }
}
