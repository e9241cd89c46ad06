import { product } from '../product.ts'
import files from './music-files.json' with { type: 'json' }

/** Written by the art command when it creates the file. */
export type MusicFile = {
  /** Seconds. */
  duration: number
  bytes: number
  sha256: string
}

export type BuiltinMusic = MusicFile & {
  /** The name of its file in common/assets/music, without ".mp3". */
  id: string
  name: string
  /** The recording's original title. */
  title: string
  author: string
}

const tracks: readonly (readonly [slug: keyof typeof files, name: string, title: string])[] = [
  ['bossa-nova', '轻快波萨', 'Bossa Nova'],
  ['next-to-you', '温暖陪伴', 'Next to You'],
  ['mirror-lake', '静谧湖畔', 'Mirror Lake'],
  ['contemplation-0', '安静时光', 'Contemplation'],
  ['revelation', '清新木吉他', 'Revelation'],
  ['jazz-1', '午后爵士', 'Jazz'],
  ['basically-not-fusion-jazz', '灵动电钢琴', '(Basically not) Fusion Jazz'],
  ['look-up', '晴朗吉他', 'Look Up (Guitar Jazz)'],
  ['done-rock-and-jazz', '活力律动', 'Done (Rock and Jazz)'],
  ['empty-stretch', '城市出发', 'Empty Stretch'],
]

/** The built-in music in display order. */
export const builtinMusic: readonly BuiltinMusic[] = tracks.map(([slug, name, title]) => ({
  id: `dv-bgm-${slug}`,
  name,
  title,
  author: product.name,
  ...files[slug],
}))
