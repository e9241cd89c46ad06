/*
 * Draws the helper's pictures as PNG files by letting Chromium render SVG. The portraits start as
 * React components turned into static markup, while the two marks come from one logo file. They
 * all share a single browser page, so each picture must be saved before the next one is set.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright-core'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { advisers, appearances, Drawn } from '../appearances.tsx'

const folder = 'main/helper/host/plugins/brand'

/** The business helper's portraits and marks. SHELL_CHROMIUM names the Chromium that draws them. */
export default async function draw() {
  const tokens = readFileSync('ui/kit/look/tokens.css', 'utf8')
  const logo = readFileSync('ui/kit/drawings/logo.svg', 'utf8')
  const browser = await chromium.launch({ executablePath: process.env.SHELL_CHROMIUM })
  const page = await browser.newPage()
  // The SVG fills the viewport, so width and height are the PNG's size in pixels; without a height
  // the picture is square.
  async function save(file: string, svg: string, width: number, height = width) {
    await page.setViewportSize({ width, height })
    await page.setContent(
      `<style>${tokens} body { margin: 0 } svg { display: block; width: 100vw; height: 100vh }</style>${svg}`,
    )
    const path = join(folder, `${file}.png`)
    // A name may hold a folder, as the portraits' names do, so the folder is made for each file.
    mkdirSync(dirname(path), { recursive: true })
    await page.screenshot({ path, omitBackground: true })
  }
  try {
    // The box of 136 by 170 has the same 4:5 ratio as 384 by 480, so the drawing fills the picture
    // without empty bands.
    for (const [id, portrait] of Object.entries(appearances))
      await save(
        `portraits/${id}`,
        renderToStaticMarkup(createElement(Drawn, { portrait, box: '32 4 136 170' })),
        384,
        480,
      )
    for (const [id, portrait] of Object.entries(advisers))
      await save(id, renderToStaticMarkup(createElement(Drawn, { portrait, box: '32 4 136 136' })), 256)
    await save('mark', logo, 112)
    await save('icon', logo, 256)
  } finally {
    await browser.close()
  }
}
