import { product } from '../product.ts'
import files from './music-files.json' with { type: 'json' }

/** What the art command found when it made a track's file. */
export type MusicFile = {
  /** Seconds. */
  duration: number
  bytes: number
  sha256: string
}

export type BuiltinMusic = MusicFile & {
  /** With ".mp3" the name of its file in common/assets/music. */
  id: string
  name: string
  /** The recording's own title. */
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

/** The music that comes with the program, in the order in which it is shown. */
export const builtinMusic: readonly BuiltinMusic[] = tracks.map(([slug, name, title]) => ({
  id: `dv-bgm-${slug}`,
  name,
  title,
  author: product.name,
  ...files[slug],
}))
