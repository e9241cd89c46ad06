// The built-in music: its files, their licence note, and what the program must know of each file.
import { createHash } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { builtinMusic, type MusicFile } from '#common/creation/music.ts'
import { product } from '#common/product.ts'
import { ffmpeg, withWorkFolder } from '#platform/cloud/studio/cutter.ts'
import { pieces } from '../music/pieces.ts'
import { play } from '../music/play.ts'
import { perform } from '../music/score.ts'

const FOLDER = 'common/assets/music'
/**
 * Samples a second. The page renders at this rate and the encoder is told the same one; if they
 * differed, pitch and length would change.
 */
const RATE = 32_000
/** LUFS, the same for every track. */
const LOUDNESS = -17

const licence = `内置音乐 · 作者及许可说明

以下曲目的作曲、编曲与录音均为 ${product.name} 原创，由程序合成，未使用第三方录音或采样。
作者依据 CC0 1.0 通用公共领域贡献声明，在法律允许的范围内放弃其全部著作权及邻接权：
可以复制、修改、发行和表演，包括用于商业视频，无需署名或另行许可。
https://creativecommons.org/publicdomain/zero/1.0/

${builtinMusic.map(({ id, name, title, author }) => `${id}.mp3  ${name} · ${title} · ${author}`).join('\n')}
`

/** Encodes the sound into `file`, with its few highest peaks held down. */
const encode = (samples: Buffer, file: string) =>
  withWorkFolder(async folder => {
    const raw = join(folder, 'sound.raw')
    await writeFile(raw, samples)
    // Raw sound has no header, so format, rate and channels stand before `-i`: little-endian
    // 32-bit floats in stereo. `level=0` stops the limiter from raising the volume again after it
    // has cut the peaks. Without an ID3v2 tag and with a bit-exact muxer, the muxer's version
    // stays out of the file and so out of its hash.
    await ffmpeg([
      ...['-f', 'f32le', '-ar', RATE, '-ac', 2, '-i', raw, '-af', 'alimiter=limit=0.75:level=0'],
      ...['-c:a', 'libmp3lame', '-b:a', '64k', '-id3v2_version', 0, '-fflags', '+bitexact', file],
    ])
  })

export default async function draw() {
  await mkdir(FOLDER, { recursive: true })
  const files: Record<string, MusicFile> = {}
  const browser = await chromium.launch({ executablePath: process.env.SHELL_CHROMIUM })
  try {
    const page = await browser.newPage()
    for (const [slug, piece] of Object.entries(pieces)) {
      const performance = perform(piece)
      // Playwright sends `play` to the page as source text, so it can use its argument and the
      // browser's own features, but nothing from its module's scope. The samples return as base64
      // text.
      const samples = await page.evaluate(play, { ...performance, rate: RATE, loudness: LOUDNESS })
      const file = join(FOLDER, `dv-bgm-${slug}.mp3`)
      await encode(Buffer.from(samples, 'base64'), file)
      const bytes = await readFile(file)
      const sha256 = createHash('sha256').update(bytes).digest('hex')
      // Size and hash describe the encoded MP3, but the duration is the performance's own, rounded
      // to milliseconds: 61.23456 becomes 61.235.
      files[slug] = { duration: Number(performance.seconds.toFixed(3)), bytes: bytes.length, sha256 }
    }
  } finally {
    await browser.close()
  }
  // Reached only after every piece is encoded; a failure above leaves the earlier note and JSON as
  // they were.
  await writeFile(join(FOLDER, 'LICENSE.txt'), licence)
  await writeFile('common/creation/music-files.json', `${JSON.stringify(files, null, 2)}\n`)
}
