import type { PageContext } from '../chat/contract.ts'

/** A module's own styles, in the page for as long as the module is. */
export const addStyles = (ctx: PageContext, styles: string) =>
  ctx.effect(() => {
    const sheet = document.createElement('style')
    sheet.textContent = styles
    document.head.append(sheet)
    return () => sheet.remove()
  })
