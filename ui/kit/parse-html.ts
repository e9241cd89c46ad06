/** Characters that are parsed at a time. */
const PIECE = 200

/**
 * Parses untrusted markup in a document where nothing runs and nothing loads, and returns its body. The parser repeats
 * an unclosed format in every later paragraph, so a short hostile text can grow into millions of elements and freeze
 * the page. When there are more elements than characters, parsing stops and only the text is kept.
 */
export function parseHtml(html: string): HTMLElement {
  const page = document.implementation.createHTMLDocument('')
  page.open()
  page.write('<!doctype html><body>')
  const made = page.getElementsByTagName('*')
  const frame = made.length
  for (let at = 0; at < html.length; at += PIECE) {
    page.write(html.slice(at, at + PIECE))
    if (made.length - frame <= html.length) continue
    page.body.replaceChildren(page.body.textContent ?? '')
    break
  }
  page.close()
  return page.body
}
