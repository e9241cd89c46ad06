// The posters and clips of the styles: Chromium takes screenshots of each page of art/styles at every frame's time.
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import type { EffectStyle } from '#common/creation/effects.ts'
import { ffmpeg, withWorkFolder } from '#platform/cloud/studio/cutter.ts'
import { blocks } from '../styles/blocks.ts'
import { clay } from '../styles/clay.ts'
import { mg } from '../styles/mg.ts'
import { newspaper } from '../styles/newspaper.ts'
import { papercut } from '../styles/papercut.ts'
import { COMPLETE_AT, HEIGHT, pageOf, SECONDS, WIDTH } from '../styles/stage.ts'
import { vox } from '../styles/vox.ts'
import { whiteboard } from '../styles/whiteboard.ts'

const FOLDER = 'common/assets/styles'
const FRAME_RATE = 25

/**
 * The keys become the file names of poster and clip. The Record type makes the compiler reject a
 * style that has no drawing; a drawing may be a promise, as some load pictures first.
 */
const drawings: Record<EffectStyle, () => string | Promise<string>> = {
  vox,
  newspaper,
  clay,
  papercut,
  whiteboard,
  blocks,
  mg,
}

async function film(browser: Browser, style: string, drawing: string) {
  // At a scale of 1.5 the screenshots are 960 by 540 pixels. The poster keeps that size, and the
  // clip is scaled down to 800 by 450.
  const page = await browser.newPage({ viewport: { width: WIDTH, height: HEIGHT }, deviceScaleFactor: 1.5 })
  await page.setContent(pageOf(drawing))
  await withWorkFolder(async folder => {
    // 3 seconds at 25 frames make 75 frames. Frame 0 is taken at 2600 ms, frame 10 at 3000 ms,
    // where the next loop begins, and frame 74 at 5560 ms, one frame short of the start's place in
    // the loop, so the clip repeats without a jump.
    for (let frame = 0; frame < SECONDS * FRAME_RATE; frame++) {
      // The clip starts with the poster's frame, so that nothing jumps when it replaces the poster.
      const ms = (COMPLETE_AT + frame / FRAME_RATE) * 1000
      // Pausing before setting the time makes a frame depend on `ms` alone, however long a
      // screenshot takes.
      await page.evaluate(`for (const each of document.getAnimations()) { each.pause(); each.currentTime = ${ms} }`)
      await writeFile(join(folder, `${frame}.png`), await page.screenshot({ timeout: 0 }))
    }
    await ffmpeg(['-i', join(folder, '0.png'), '-q:v', 5, '-pix_fmt', 'yuvj420p', join(FOLDER, `${style}.jpg`)])
    // Both the matrix used for the conversion and the tag that players read say bt709; if they
    // disagreed, colours would shift. `+faststart` puts the index first, so that playback can
    // begin before the whole file has arrived.
    await ffmpeg([
      ...['-framerate', FRAME_RATE, '-i', join(folder, '%d.png')],
      ...['-vf', 'scale=800:450:flags=lanczos:out_color_matrix=bt709,format=yuv420p', '-colorspace', 'bt709'],
      ...[
        '-c:v',
        'libx264',
        '-preset',
        'veryslow',
        '-crf',
        26,
        '-movflags',
        '+faststart',
        join(FOLDER, `${style}.mp4`),
      ],
    ])
  })
  await page.close()
}

export default async function draw() {
  await mkdir(FOLDER, { recursive: true })
  const browser = await chromium.launch({ executablePath: process.env.SHELL_CHROMIUM })
  try {
    // One style at a time: its drawing is awaited, then filmed and its page closed before the next
    // begins.
    for (const [style, drawing] of Object.entries(drawings)) await film(browser, style, await drawing())
  } finally {
    await browser.close()
  }
}
