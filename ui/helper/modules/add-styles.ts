import type { PageContext } from '../chat/contract.ts'

/** Adds a module's style sheet to the page until the module ends. */
export const addStyles = (ctx: PageContext, styles: string) =>
  ctx.effect(() => {
    const sheet = document.createElement('style')
    sheet.textContent = styles
    document.head.append(sheet)
    return () => sheet.remove()
  })
