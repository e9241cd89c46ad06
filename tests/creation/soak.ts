import { pause } from '#common/waiting.ts'
import type { Order } from '#platform/cloud/index.ts'
import type { DeskView } from '../desk/desk.tsx'
import { openDesk } from '../desk/index.ts'
import type { RunningProgram } from '../support/program.ts'
import { addSample } from '../support/samples.ts'

/** Something that the user has made, and what it costs. The functions run in the page. */
type Wish = {
  button: string
  /** Where it is ordered. */
  path: string
  /** What is paid for once, by its kind. */
  cost: Record<string, number>
  /** Makes it differ from everything that was made before. */
  prepare?(desk: DeskView, mark: string): void
  /** The result that the user sees; another one than before means that the wish has come true. */
  result(desk: DeskView): string | undefined
}

const wishes = {
  voice: {
    button: '配音',
    path: '/v1/jobs',
    cost: { voice: 1 },
    prepare: ({ workflow }, copy) => workflow.update({ copy }),
    result: ({ workflow }) => workflow.read().artifacts.audio?.id,
  },
  avatar: {
    button: '数字人',
    path: '/v1/jobs',
    cost: { avatar: 1 },
    result: ({ workflow }) => workflow.read().artifacts.avatar?.id,
  },
  effects: {
    button: '包装',
    path: '/v1/jobs',
    cost: { effects: 1 },
    result: ({ workflow }) => workflow.read().artifacts.video?.id,
  },
  title: {
    button: '标题',
    path: '/v1/text/generate',
    cost: { title: 1 },
    prepare: ({ workflow }) => workflow.update({ title: '' }),
    result: ({ workflow }) => workflow.read().title || undefined,
  },
  cover: {
    button: '封面',
    path: '/v1/jobs',
    cost: { cover: 1 },
    result: ({ workflow }) => workflow.read().artifacts.cover?.id,
  },
  preview: {
    button: '试听',
    path: '/v1/jobs',
    cost: { voice: 1 },
    result: ({ workflow }) => workflow.read().voicePreview?.id,
  },
} satisfies Record<string, Wish>

/** A day's work, over and over. */
const round: readonly Wish[] = [
  ...[wishes.voice, wishes.avatar, wishes.effects, wishes.title, wishes.cover],
  ...[wishes.preview, wishes.effects, wishes.title, wishes.cover],
]

/** Numbers between 0 and 1 that are the same for the same seed. */
function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const questions = [
  ...['/v1/jobs/by-key/<key>', '/v1/jobs/<id>', '/v1/text/requests/<key>', '/v1/assets/<id>/media'],
  '/v1/creation/projects/<id>',
]

/** What can go wrong with a request. After the work was done no honest cloud says that it refuses. */
const troubles = [
  { do: 'lose', when: 'before' },
  { do: 'lose', when: 'after' },
  { do: 'answer', when: 'before', status: 422, body: { detail: '内容未通过审核' } },
  { do: 'answer', when: 'before', status: 429 },
  { do: 'answer', when: 'before', status: 503 },
  { do: 'answer', when: 'after', status: 500 },
  { do: 'answer', when: 'after', status: 502, body: '<html>Bad gateway</html>' },
  { do: 'delay', ms: 300 },
  { do: 'delay', ms: 1500 },
] as const

export type SoakReport = { ordered: number; paid: number; lost: number; paidTwice: number }

const PATIENCE_MS = 20_000

/**
 * A user who doesn't give up, in a program that has nothing but trouble: orders one thing after another while the cloud
 * loses, delays and refuses answers and the program is killed, and counts what was paid for it.
 */
export async function soak(
  program: RunningProgram,
  { orders: count, seed, say = () => {} }: { orders: number; seed: number; say?(line: string): void },
): Promise<SoakReport> {
  const { cloud } = program
  const random = randomFrom(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const report: SoakReport = { ordered: 0, paid: 0, lost: 0, paidTwice: 0 }

  await program.signIn()
  await openDesk(program)
  const voiceId = await addSample(program, 'voice', 'voice.wav')
  const avatarId = await addSample(program, 'avatar', 'talk.mp4')
  await program.page.evaluate(settings => window.desk.workflow.update(settings), { voiceId, avatarId })

  /** What a user does who waits for something: looks whether it is there, and presses whatever brings it nearer. */
  const look = (wish: Wish, before?: { result: string | undefined }) =>
    program.page.evaluate(
      ([result, name, before]) => {
        const press = (name: string) => {
          const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)
          const isFree = button && !button.closest('[inert], [aria-hidden=true]')
          if (isFree) button.click()
          return isFree
        }
        if (press('重新读取') || document.querySelector('[role=dialog]')) return undefined
        if (location.hash !== '#/desk') location.hash = '#/desk'
        if (!window.desk?.workspace.active) return undefined
        const found: string | undefined = new Function('desk', `return (${result})(desk)`)(window.desk)
        if (before && found === before.result) press(name)
        return found
      },
      [String(wish.result), wish.button, before] as const,
    )

  function stir({ path }: Wish): (() => void)[] {
    const some = Array.from({ length: Math.floor(random() * 4) }, () => {
      const times = 1 + Math.floor(random() * 3)
      return { ...oneOf(troubles), path: random() < 0.5 ? path : oneOf(questions), times } as Order
    })
    for (const each of some) say(`    ${JSON.stringify(each)}`)
    return some.map(each => cloud.order(each).end)
  }

  /** Whether the result came in the end. */
  async function want(wish: Wish, mark: string): Promise<boolean> {
    await openDesk(program)
    if (wish.prepare) await program.page.evaluate(`(${wish.prepare})(window.desk, ${JSON.stringify(mark)})`)
    const before = { result: await look(wish) }
    const calm = stir(wish)
    const start = Date.now()
    let dies = random() < 0.15 ? start + random() * 1500 : Number.POSITIVE_INFINITY
    try {
      while (Date.now() < start + PATIENCE_MS) {
        if (Date.now() > dies) {
          dies = Number.POSITIVE_INFINITY
          const browser = random() < 0.5
          say(`    killed${browser ? ' with the browser' : ''}`)
          await program.kill({ browser })
          await program.startAgain()
        }
        if (Date.now() > start + PATIENCE_MS / 2) for (const end of calm) end()
        const now = await look(wish, before)
        if (now !== undefined && now !== before.result) return true
        await pause(30)
      }
      return false
    } finally {
      for (const end of calm) end()
    }
  }

  for (let place = 0; report.ordered < count; place++) {
    const wish = round[place % round.length] as Wish
    const before = { ...cloud.counts.chargesByKind }
    say(`${place} ${wish.button}`)
    const came = await want(wish, `今天的第${place}炉面包刚刚出炉，欢迎来店里尝尝。`)
    const after = cloud.counts.chargesByKind
    const kinds = new Set([...Object.keys(after), ...Object.keys(wish.cost)])
    for (const kind of kinds) {
      const paid = (after[kind] ?? 0) - (before[kind] ?? 0)
      const wanted = wish.cost[kind] ?? 0
      report.ordered += wanted
      report.paid += paid
      report.paidTwice += Math.max(0, paid - wanted)
      if (paid > wanted) say(`  PAID TWICE: ${kind} ${paid}`)
    }
    if (!came) {
      report.lost++
      say('  LOST')
    }
  }
  return report
}
