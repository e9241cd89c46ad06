/** So many characters are read at a time. */
const PIECE = 200

/**
 * The body of markup that came from outside, in a document where nothing runs and nothing loads. The parser repeats a
 * format that was left open in every later paragraph: a short hostile text can grow into millions of elements and stop
 * the page. Where there are more of them than characters, reading ends and only the words stay.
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
