import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { invalidMedia } from '../core/jobs.ts'
import { type MediaFacts, mediaFacts } from '../facts/index.ts'
import { type Captions, paintCaptions } from './captions.ts'
import { ffmpeg, withWorkFolder } from './cutter.ts'
import { pngOf } from './painter.ts'
import type { Segment } from './speech.ts'

const SHORT_SIDE = 540
const LONGEST_SECONDS = 30
export const FRAME_RATE = 25

type Size = { width: number; height: number }
type Span = Pick<Segment, 'start' | 'end'>

/** A panned picture or, where `moves`, a part of a film. Both fill the frame. */
export type Shot = { file: string; moves: boolean; seconds: number }

/** A transparent picture over the film. Sheets follow one another; centre and width are fractions of the frame. */
export type Sheet = { bytes: Uint8Array; seconds: number; x: number; y: number; scale: number }

/** The parts of a film. */
export type Cut = {
  seconds: number
  /** The file or files to show. An `untouched` file's video stream is copied without any overlay. */
  picture: ({ file: string; untouched?: boolean } | { shots: readonly Shot[] }) & Size & { filter?: string }
  /** Films and pictures that are shown in the middle during some spans. */
  inserts?: readonly { file: string; moves: boolean; spans: readonly Span[] }[]
  captions?: Captions & { subtitles: readonly Segment[] }
  sheets?: readonly Sheet[]
  /** The file whose sound is heard. */
  speech?: string
  /** `from`: the second at which it begins. */
  music?: { file: string; volume: number; from?: number }
}

export type Film = { bytes: Buffer; facts: MediaFacts }

/** The length of the film that is made from a source. */
export const filmSeconds = (duration: number) => Math.min(duration || LONGEST_SECONDS, LONGEST_SECONDS)

const even = (pixels: number) => Math.max(2, Math.round(pixels / 2) * 2)

function filmSize({ width, height }: Size): Size {
  const scale = Math.min(1, SHORT_SIDE / Math.min(width, height))
  return { width: even(width * scale), height: even(height * scale) }
}

/** Writes a picture for each subtitle, and the list of their durations for ffmpeg. */
async function writeCaptions(folder: string, size: Size, captions: NonNullable<Cut['captions']>): Promise<string> {
  const shown = captions.subtitles.length > 0 ? captions.subtitles : [{ start: 0, end: 1, text: '' }]
  const entries = shown.map(async ({ start, end, text }, index) => {
    await writeFile(join(folder, `${index}.png`), await pngOf(await paintCaptions(size, captions, text)))
    return `file ${index}.png\nduration ${(end - start).toFixed(2)}\n`
  })
  const list = join(folder, 'captions.txt')
  await writeFile(list, await Promise.all(entries))
  return list
}

/** Renders a film as an MP4 of at most 540 pixels on its short side. */
export const cutFilm = (cut: Cut, signal?: AbortSignal): Promise<Film> =>
  withWorkFolder(async folder => {
    const { seconds, picture, inserts = [], captions, sheets = [], speech, music } = cut
    const inputs: (string | number)[][] = []
    const graph: string[] = []
    const input = (file: string, ...options: (string | number)[]) => inputs.push([...options, '-i', file]) - 1
    const chain = (filters: string) => `[s${graph.push(`${filters}[s${graph.length + 1}]`)}]`
    const looped = ['-stream_loop', -1, '-t', seconds]

    function filled({ file, moves, seconds }: Shot, index: number, { width, height }: Size): string {
      const fill = (scale: number) =>
        `scale=${even(width * scale)}:${even(height * scale)}:force_original_aspect_ratio=increase`
      const timed = `setsar=1,format=yuv420p,fps=${FRAME_RATE},trim=duration=${seconds.toFixed(2)},setpts=PTS-STARTPTS`
      if (moves)
        return chain(
          `[${input(file, '-stream_loop', -1, '-t', seconds)}:v:0]${fill(1)},crop=${width}:${height},${timed}`,
        )
      // The picture is scaled once and then repeated. Every other shot is panned in the opposite direction.
      const passed = `n/${Math.ceil(seconds * FRAME_RATE)}`
      // Pans over the middle only, where the subject is.
      const way = `(0.3+0.4*${index % 2 === 0 ? passed : `(1-${passed})`})`
      const repeated = `loop=-1:1:0,setpts=N/${FRAME_RATE}/TB`
      const panned = `crop=${width}:${height}:(iw-ow)*${way}:(ih-oh)*${way}`
      return chain(`[${input(file)}:v:0]${fill(1.12)},format=yuv444p,${repeated},${panned},${timed}`)
    }

    async function composed(): Promise<string> {
      const size = filmSize(picture)
      const { width, height } = size
      const graded = [picture.filter ?? [], 'format=yuv420p'].flat().join(',')
      let shown: string
      if ('shots' in picture) {
        const shots = picture.shots.map((shot, index) => filled(shot, index, size))
        shown = chain(`${shots.join('')}concat=n=${shots.length},${graded}`)
      } else shown = chain(`[${input(picture.file)}:v:0]fps=${FRAME_RATE},scale=${width}:${height},setsar=1,${graded}`)
      for (const { file, moves, spans } of inserts) {
        const fit = `scale=${even(width * 0.86)}:${even(height * 0.62)}:force_original_aspect_ratio=decrease`
        const framed = `format=rgb24,${fit},pad=iw+10:ih+10:5:5:white`
        const begin = `setpts=PTS-STARTPTS+${Math.min(...spans.map(({ start }) => start))}/TB`
        const insert = chain(`[${input(file, ...(moves ? looped : []))}:v:0]${framed},${begin}`)
        const when = spans.map(({ start, end }) => `gte(t,${start})*lt(t,${end})`).join('+')
        shown = chain(`${shown}${insert}overlay=(W-w)/2:(H-h)*0.35:enable='${when}'`)
      }
      let start = 0
      for (const [index, { bytes, seconds, x, y, scale }] of sheets.entries()) {
        const sheet = join(folder, `sheet-${index}.png`)
        await writeFile(sheet, bytes)
        const sized = chain(`[${input(sheet)}:v:0]scale=${even(scale * width)}:-2`)
        const when = `gte(t,${start})*lt(t,${start + seconds})`
        shown = chain(`${shown}${sized}overlay=W*${x}-w/2:H*${y}-h/2:enable='${when}'`)
        start += seconds
      }
      if (!captions) return shown
      return chain(`${shown}[${input(await writeCaptions(folder, size, captions), '-f', 'concat')}:v]overlay`)
    }

    function mixed(): string | undefined {
      const alike = 'aformat=sample_rates=44100:channel_layouts=stereo'
      const voice = speech && chain(`[${input(speech)}:a:0]${alike},apad,atrim=0:${seconds}`)
      if (!music) return voice
      const fading = `afade=t=out:st=${Math.max(0, seconds - 0.8).toFixed(2)}:d=0.8`
      const tune = chain(
        `[${input(music.file, '-ss', music.from ?? 0, ...looped)}:a:0]${alike},asetpts=N/SR/TB,volume=${music.volume},${fading}`,
      )
      // amix halves the volume of both.
      return voice ? chain(`${voice}${tune}amix=duration=first,volume=2,alimiter=level=0`) : tune
    }

    const video =
      'file' in picture && picture.untouched
        ? ['-map', `${input(picture.file)}:v:0`, '-c:v', 'copy']
        : ['-map', await composed(), '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', 23, '-g', 2 * FRAME_RATE]
    const sound = mixed()
    const audio = sound ? ['-map', sound, '-c:a', 'aac', '-aac_coder', 'fast', '-b:a', '96k'] : []
    const file = join(folder, 'film.mp4')
    const output = ['-t', seconds, '-map_metadata', -1, '-movflags', '+faststart', file]
    const filters = graph.length > 0 ? ['-filter_complex', graph.join(';')] : []
    await ffmpeg([...inputs.flat(), ...filters, ...video, ...audio, ...output], signal)
    const facts = await mediaFacts(file)
    if (facts?.family !== 'video') throw invalidMedia()
    return { bytes: await readFile(file), facts }
  })
