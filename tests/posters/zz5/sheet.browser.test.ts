// biome-ignore-all lint: temporary
import { writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { test } from 'vitest'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { hasSecondPicture, posterFormats } from '#platform/cloud/catalog/posters.ts'
import { typesetActivity } from '#platform/cloud/core/poster-activity.ts'
import { writePosterPlan } from '#platform/cloud/core/poster-writer.ts'
import { webpOf } from '#platform/cloud/studio/painter.ts'
import { paintPosterPicture } from '#platform/cloud/studio/painter-poster.ts'
import { sheets } from './cases.ts'

// Renders the sheets without the program: plans and pictures come straight from the cloud's
// modules, and the browser only lays them out. Each sheet ends up as one long screenshot in
// `/tmp`; nothing is compared.
test('sheet', async () => {
  const built: any = await build({
    ...{ configFile: false, logLevel: 'error', publicDir: false, base: './', root: import.meta.dirname },
    build: { write: false, target: 'es2023', assetsInlineLimit: 0, modulePreload: { polyfill: false } },
  })
  // The build stays in memory. Chunks carry `code` and other files `source`, and both are kept as
  // bytes under their names.
  const files = new Map<string, any>(built.output.map((f: any) => [f.fileName, Buffer.from(f.type === 'chunk' ? f.code : f.source)]))
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage({ viewport: { width: 1560, height: 1000 } })
  page.on('pageerror', e => console.log(e))
  const types: any = { js: 'text/javascript', css: 'text/css', html: 'text/html', ttf: 'font/ttf' }
  // Answers the page's requests from the map, without a server: `/index.html` is looked up as
  // `index.html`.
  await page.route('http://trial.test/**', route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname.slice(1))
    return route.fulfill({ body: files.get(name), contentType: types[name.split('.').pop() ?? ''] })
  })
  await page.goto('http://trial.test/index.html')
  await page.waitForFunction(() => (window as any).sheet)
  // A list such as `plain,tall` limits the run to these sheets; unset, all are made.
  const only = process.env.SHEETS?.split(',')
  for (const [name, { width = 300, briefs }] of Object.entries(sheets)) {
    if (only && !only.includes(name)) continue
    const cases: any[] = []
    for (const brief of briefs) {
      const { plan } = writePosterPlan(brief as any)
      for (const [index, panel] of plan.items.entries()) {
        const p: any = panel
        // Panels 1, 3 and so on take the second picture where the ratio has one, so neighbours in
        // a set differ.
        const arr = index % 2 === 1 && hasSecondPicture(p.ratio) ? '-b' : ''
        const pen = await paintPosterPicture({
          file: `common/assets/posters/${p.subject}-${posterFormats[p.ratio as '1:1'].file}${arr}.webp`,
          mirrored: false, zoom: p.close ? 1.4 : 1,
        })
        // The picture travels within the case itself, as the page gets its cases as plain data.
        const src = `data:image/webp;base64,${(await webpOf(pen, 86)).toString('base64')}`
        // Null makes the page derive the layers from the panel.
        const layers = (brief as any).scene === 'activity' ? typesetActivity(brief as any, p, false) : null
        // The page knows this fact under another name, so it is taken out and passed on as
        // `fullCopy`.
        const { full_copy, ...facts } = (brief as any).facts
        cases.push({ panel, src, layers, fields: { ...facts, brief: '', fullCopy: full_copy ?? '', ratio: p.ratio } })
      }
    }
    // Resolves only when the sheet has been drawn, so the screenshot can follow at once.
    await page.evaluate(([c, w]) => (window as any).sheet(c, w), [cases, width] as const)
    writeFileSync(`/tmp/r5-${name}.png`, await page.screenshot({ fullPage: true }))
  }
  await browser.close()
}, 240000)
