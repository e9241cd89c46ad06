import { escapeHtml } from '#common/articles/markup.ts'
import { Failure } from '#common/failure.ts'
import { type CardRequest, layouts, themes } from './request.ts'

const isLocalPicture = (image: string) => /^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/=]+$/.test(image)

const policy = [
  "default-src 'none'",
  'img-src data:',
  "style-src 'unsafe-inline'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

const shown = (text = '') => escapeHtml(text).replaceAll("'", '&#39;')

/**
 * The card as a self-contained page. The photo is inserted by `showPhoto` after loading, because the browser is slow to
 * navigate to a URL of several megabytes.
 */
export function buildCardHTML(card: CardRequest, image: string) {
  if (image && !isLocalPicture(image)) throw new Failure('仅支持内嵌本地图片')
  const [width, height] = layouts[card.layout]
  const { background, ink, accent, panel } = themes[card.theme]
  const html = `<!doctype html>
<html lang="zh-CN"><head><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<style>
* { box-sizing: border-box; margin: 0 }
html, body { width: ${width}px; height: ${height}px; overflow: hidden }
body { display: flex; flex-direction: column; gap: 26px; padding: 64px; background: ${background}; color: ${ink};
  font-family: Arial, "PingFang SC", "Microsoft YaHei", sans-serif }
body > * { flex: none; max-width: 100% }
#badge { min-height: 34px; font-size: 26px; font-weight: 700; letter-spacing: 4px; color: ${accent} }
#title { max-height: 160px; overflow: hidden; overflow-wrap: anywhere; font-size: 64px; font-weight: 800; line-height: 1.4 }
#subtitle { max-height: 90px; overflow: hidden; overflow-wrap: anywhere; font-size: 30px; line-height: 1.45 }
#visual { flex: 1 1 0; min-height: 160px; display: grid; place-items: center; padding: 24px; border-radius: 32px;
  overflow: hidden; background: ${panel} }
#visual img { width: 100%; height: 100%; min-width: 0; min-height: 0; object-fit: contain }
#figure { width: 160px; height: 160px; border-radius: 50%; background: ${accent}; opacity: .2;
  box-shadow: 110px 45px ${accent}, -90px -35px ${accent} }
#price { font-size: 68px; font-weight: 800; color: ${accent} }
#footer { max-height: 70px; overflow: hidden; overflow-wrap: anywhere; font-size: 24px; line-height: 1.4; opacity: .7 }
</style></head><body>
<div id="badge">${shown(card.badge)}</div>
<div id="title">${shown(card.title)}</div>
<div id="subtitle">${shown(card.subtitle)}</div>
<div id="visual">${image ? '<img alt="">' : '<div id="figure"></div>'}</div>
${card.price ? `<div id="price">${shown(card.price)}</div>` : ''}
<div id="footer">${shown(card.footer)}</div>
</body></html>`
  return { width, height, html }
}

/** The result of a step in the page; contains nothing of the page's content. */
export type Outcome = { ok: boolean; error: string }

/** Source text of a step that is evaluated in the page; the page itself has no scripts. */
const step = (work: string) => `(async () => {
  try {
    ${work}
    return { ok: true, error: '' }
  } catch (error) {
    return { ok: false, error: String(error?.message ?? '').slice(0, 180) }
  }
})()`

export const showPhoto = (image: string) => step(`document.querySelector('img').src = ${JSON.stringify(image)}`)

export const untilDrawn = step(`
    await Promise.all([...document.images].map(image => image.decode()))
    await document.fonts.ready
    for (let frame = 0; frame < 2; frame++) await new Promise(done => requestAnimationFrame(done))`)

/** The texts in the order in which they are shrunk to fit, with the minimum font size of each. */
const smallest = { title: 40, subtitle: 22, footer: 18, badge: 20, price: 36 }

export const fitTexts = step(`
    for (const [name, least] of ${JSON.stringify(Object.entries(smallest))}) {
      const region = document.getElementById(name)
      if (!region) continue
      const tooLarge = () => region.scrollHeight > region.clientHeight || region.scrollWidth > region.clientWidth
      let size = parseFloat(getComputedStyle(region).fontSize)
      while (tooLarge() && size > least) region.style.fontSize = (size -= 2) + 'px'
      if (tooLarge()) throw new Error('文案过长，请缩短后重新出图（' + name + '）')
    }`)
