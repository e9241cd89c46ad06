// biome-ignore-all lint: temporary
import { compositeSvg, textLines } from '../../../poster/layers/index.ts'
import { layersOfPanel, layersOfReceipt } from '../../../poster/protocol/base-layers.ts'
import { sceneDefaults } from '../../../poster/state/scenes.ts'
import { html, draw, warmFonts } from '../../../poster/view/index.ts'
;(window as any).sheet = async (cases: any[], width: number) => {
  // The fonts come first, so that no text is measured or drawn in a substitute typeface.
  await warmFonts()
  for (const f of ['Sans', 'Serif', 'Rounded', 'Brush', 'Display'])
    for (const w of [400, 700, 900]) await document.fonts.load(`${w} 40px MorviaPoster${f}`, '面')
  const items = cases.map(({ panel, fields, src, layers }) => {
    // The later entries win: the case's fields replace the blanks, and these replace the defaults
    // of the scene.
    const all = { ...sceneDefaults('activity'), cta: '', scene: '', ...fields }
    // Layers set by the cloud are used as they are; for null, they are worked out from the panel.
    const base = layers ? layersOfReceipt(layers) : layersOfPanel(panel, all, textLines)
    return { label: '', kind: 'main', fields: all, panel, status: 'ready', revision: 1, src, baseLayers: base, attachments: [] }
  })
  draw(document.body, html`<div style="display:flex;flex-wrap:wrap;gap:8px;padding:8px">${items.map((item: any) => html`<div style="width:${width}px">${compositeSvg(item, false)}</div>`)}</div><style>svg.poster{width:100%;height:auto;display:block}</style>`)
  // The caller waits for this function, so its screenshot is taken after the pause.
  await new Promise(r => setTimeout(r, 300))
}
