/*
 * Builds a library of video copies by combining each opening of a trade with each of its middles.
 * Numbers and choices come from hashes of seed strings instead of a random source, so ids, likes
 * and ages are the same after a restart. The title is the seed for nearly everything in a copy,
 * which means that rewording it gives the copy a new identity.
 */
import { outsideHosts } from '#common/product.ts'
import { sha256 } from '../../core/secrets.ts'
import { type Trade, trades } from './trades.ts'

const DAY = 86_400
/**
 * The limit likesOf approaches: a draw of 0.25 gives the square root of this, 358. The formula
 * itself starts at 1, so zero likes come only from its separate 2% case.
 */
const MOST_LIKES = 128_000

/** A pseudo-random number from 0 to below 1, fixed for each seed. */
export const chance = (seed: string) => Number.parseInt(sha256(seed).slice(0, 8), 16) / 2 ** 32
/**
 * The list must not be empty: index 0 would then give undefined, which the cast hides.
 */
export const oneOf = <Item>(items: readonly Item[], seed: string) =>
  items[Math.floor(chance(seed) * items.length)] as Item

/** A video's number on its platform. */
export const workId = (seed: string) => `7${BigInt(`0x${sha256(seed)}`)}`.slice(0, 19)
export const workPage = (id: string) => `https://www.${outsideHosts.douyinWeb}/video/${id}`

/** A number of likes; high ones are rare. */
export const likesOf = (seed: string) =>
  chance(`unseen ${seed}`) < 0.02 ? 0 : Math.round(MOST_LIKES ** Math.sqrt(chance(`likes ${seed}`)))

function copyOf(trade: Trade, opening: Trade['openings'][number], middle: Trade['middles'][number]) {
  const [subject, point, words] = middle
  const filled = (pattern: string) => pattern.replace('○', subject).replace('◇', point)
  const titles = opening[0].split('|')
  // Titles take turns by the middle's position: with three titles, index 4 uses title 1. indexOf
  // compares references, so the middle must come from this trade's own list.
  const title = filled(titles[trade.middles.indexOf(middle) % titles.length] ?? '')
  const roll = (what: string) => chance(`${what} ${title}`)
  const script = [filled(opening[1]), words, oneOf(trade.endings, `ending ${title}`)].join('\n')
  const likes = roll('counted') < 0.04 ? null : likesOf(title)
  // Null (not counted) and 0 pass through unchanged. Otherwise the factor is 0.5 to below 1.5:
  // 1000 likes, part 0.04 and a roll of 0.5 give 40.
  const share = (what: string, part: number) => likes && Math.round(likes * part * (0.5 + roll(what)))
  const isReady = roll('ready') >= 0.05
  return {
    age: Math.floor((1 + roll('age') * 29) * DAY),
    /** Whether a one-person company made it. */
    opc: roll('opc') < 0.3,
    summary: {
      id: sha256(title).slice(0, 32),
      version: 1,
      title,
      industry_id: trade.id,
      author: oneOf(trade.authors, `author ${title}`),
      tags: [subject, trade.name],
      can_reference: isReady,
      platform: 'douyin',
      source_id: workId(title),
      source_url: workPage(workId(title)),
      metrics: {
        likes,
        comments: share('comments', 0.04),
        shares: share('shares', 0.08),
        favorites: share('favorites', 0.2),
        views: roll('seen') < 0.3 ? null : share('views', 24),
      },
      likes_label: likes !== null && likes >= 10_000 ? `${(likes / 10_000).toFixed(1)}万` : '',
    },
    texts: {
      transcript: isReady ? script.replaceAll('\n', '') : '',
      clean_script: isReady ? script : '',
      ocr: roll('ocr') < 0.5 ? `${subject}｜${point}` : '',
    },
  }
}

export type LibraryCopy = ReturnType<typeof copyOf>

/** The copy library: every opening of a trade with each of its middles, newest first. */
export const libraryCopies: readonly LibraryCopy[] = trades
  .flatMap(trade => trade.openings.flatMap(opening => trade.middles.map(middle => copyOf(trade, opening, middle))))
  .sort((a, b) => a.age - b.age)
