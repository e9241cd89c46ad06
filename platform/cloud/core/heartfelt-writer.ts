import type { Speaker } from './writer.ts'

/** What can follow a thought, by the words that it holds; the last suits everything. */
const followings: readonly (readonly [about: RegExp, lines: readonly string[]])[] = [
  [
    /谢|感恩|顾客|客人|老客/,
    [
      '这些年\n谢谢你一直都在\n门常开着\n茶也温着',
      '话不会说\n就把每一单做好\n你常来\n我常在',
      '你记得这家小店\n我记得你的口味',
    ],
  ],
  [
    /累|难|坚持|苦|熬|努力/,
    [
      '难走的路\n走着走着就宽了\n别停\n天会亮的',
      '慢一点没关系\n心别散就好\n今天的辛苦\n明天会记得',
      '熬过的夜\n都会变成底气',
    ],
  ],
  [
    /生意|开店|赚钱|创业|品质|质量/,
    [
      '价钱会被忘记\n用心会被记得\n招牌是人做的\n不是灯做的',
      '不求一天卖完\n只求人人放心\n日子长了\n口碑就来了',
      '便宜是一时的\n放心是一辈子的',
    ],
  ],
  [
    /./s,
    [
      '话不多\n心意都在里面\n日子很长\n我们慢慢来',
      '小事做久了\n就成了大事',
      '认真过好今天\n就是最好的答案\n其余的\n交给时间',
    ],
  ],
]

const letters = (text: string) => text.replace(/[\s，。！？、,.!?；;：:]+$/u, '')

/** A few short lines on a topic, or what a copy comes down to. */
export function writeHeartfelt(words: string, isRewrite: boolean, { round }: Speaker): string {
  const clauses = words.split(/[\n，。！？；,.!?;]+/u).flatMap(clause => letters(clause.trim()) || [])
  const wish = /^(?:我?想|请|帮我|写一?[篇段个条]?|关于|表达)+/u
  const own = (isRewrite ? clauses.slice(0, 2) : [clauses.join('').replace(wish, '')]).flatMap(clause => {
    const all = [...clause]
    // A long thought stands on two lines.
    return all.length > 9 ? [all.slice(0, Math.ceil(all.length / 2)), all.slice(Math.ceil(all.length / 2))] : [all]
  })
  const lines = followings.find(([about]) => about.test(words))?.[1] ?? []
  const beginning = own.slice(0, 2).map(line => line.slice(0, 12).join(''))
  return [...beginning, lines[round % lines.length]].join('\n')
}
