import type { CreationMode } from '#common/creation/modes.ts'
import { pause } from '#common/waiting.ts'
import type { Order } from '#platform/cloud/index.ts'
import type { DeskView } from '../desk/desk.tsx'
import { openDesk } from '../desk/index.ts'
import type { RunningProgram } from '../support/program.ts'
import { addSample } from '../support/samples.ts'

/** What the user has to work with. `text` is another one for every wish. */
type Given = { text: string; voiceId: string; avatarId: string; photoId: string }

/** Something that the user has made, and what it costs. The functions run in the page. */
type Wish = {
  button: string
  mode?: CreationMode
  /** Where it is ordered. */
  path: string
  /** The kinds that are paid for, once each. */
  cost: readonly string[]
  /** Makes it differ from everything that was made before. */
  prepare?(desk: DeskView, given: Given): void
  /** The result that the user sees; another one than before means that the wish has come true. */
  result(desk: DeskView): unknown
}

/** A day's work, over and over. */
const round: readonly Wish[] = [
  {
    ...{ button: '配音', path: '/v1/jobs', cost: ['voice'] },
    prepare: ({ workflow }, { text, voiceId, avatarId }) => workflow.update({ copy: text, voiceId, avatarId }),
    result: ({ workflow }) => workflow.read().artifacts.audio?.id,
  },
  {
    ...{ button: '数字人', path: '/v1/jobs', cost: ['avatar'] },
    result: ({ workflow }) => workflow.read().artifacts.avatar?.id,
  },
  {
    ...{ button: '包装', path: '/v1/jobs', cost: ['effects'] },
    result: ({ workflow }) => workflow.read().artifacts.video?.id,
  },
  {
    ...{ button: '标题', path: '/v1/text/generate', cost: ['title'] },
    result: ({ workflow }) => workflow.read().title,
  },
  {
    ...{ button: '封面', path: '/v1/jobs', cost: ['cover'] },
    result: ({ workflow }) => workflow.read().artifacts.cover?.id,
  },
  {
    ...{ button: '试听', path: '/v1/jobs', cost: ['voice'] },
    result: ({ workflow }) => workflow.read().voicePreview?.id,
  },
  {
    ...{ button: '换装', path: '/v1/jobs', cost: ['outfit'] },
    prepare: ({ workflow }, { text, photoId }) =>
      workflow.update({
        ...{ avatarMode: 'image', avatarId: photoId, photoEditTarget: 'outfit' },
        photoEditDrafts: { outfit: { mode: 'text', text } },
      }),
    result: ({ workflow }) => workflow.read().artifacts.outfit?.id,
  },
  {
    ...{ button: '一键成片', path: '/v1/jobs', cost: ['voice', 'avatar', 'effects', 'title', 'cover'] },
    prepare: ({ workflow }, { text, avatarId }) => workflow.update({ copy: text, avatarMode: 'video', avatarId }),
    result: ({ workflow }) => workflow.read().artifacts.cover?.id,
  },
  {
    ...{ button: '提示词', mode: 'creative', path: '/v1/creation/prompt', cost: ['prompt'] },
    prepare: ({ video }, { text }) => void video?.update({ intent: text }),
    result: ({ video }) => video?.candidate,
  },
  {
    ...{ button: '视频', mode: 'creative', path: '/v1/creation/jobs', cost: ['video_generate'] },
    prepare: ({ video }) => video?.acceptCandidate(),
    result: ({ workspace }) => workspace.active?.draft.selectedOutputId,
  },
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

/** What can go wrong with any request. */
const troubles = [
  { do: 'lose', when: 'before' },
  { do: 'lose', when: 'after' },
  { do: 'answer', when: 'before', status: 503 },
  { do: 'answer', when: 'after', status: 500 },
  { do: 'answer', when: 'after', status: 502, body: '<html>Bad gateway</html>' },
  { do: 'delay', ms: 300 },
  { do: 'delay', ms: 1500 },
] as const

/** After the work was done no honest cloud says that it refuses. */
const refusals = [
  { do: 'answer', when: 'before', status: 422, body: { detail: '内容未通过审核' } },
  { do: 'answer', when: 'before', status: 429 },
] as const

export type SoakReport = {
  ordered: number
  paid: number
  lost: number
  paidTwice: number
  killed: number
  killedWithBrowser: number
}

/** Every trouble passes, so only what is lost takes this long. */
const PATIENCE_MS = 90_000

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
  const report: SoakReport = { ordered: 0, paid: 0, lost: 0, paidTwice: 0, killed: 0, killedWithBrowser: 0 }

  await program.signIn()
  await openDesk(program)
  const materials = {
    voiceId: await addSample(program, 'voice', 'voice.wav'),
    avatarId: await addSample(program, 'avatar', 'talk.mp4'),
    photoId: await addSample(program, 'photo', 'photo.jpg'),
  }

  /**
   * What a user does who waits for something: looks whether it is there, and presses whatever brings it nearer.
   * Null: there is nothing to see for now.
   */
  const look = (wish: Wish, before?: string) =>
    program.page.evaluate(
      ([result, name, mode, before]) => {
        const press = (name: string) => {
          const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)
          const isFree = button && !button.closest('[inert], [aria-hidden=true]')
          if (isFree) button.click()
          return isFree
        }
        if (press('重新读取') || document.querySelector('[role=dialog]')) return null
        if (location.hash !== '#/desk') location.hash = '#/desk'
        const { desk } = window
        if (!document.getElementById('desk') || !desk.workspace.active || desk.isMakingVideo) return null
        if (desk.workspace.mode !== mode) {
          desk.workspace.selectMode(mode).catch(() => {})
          return null
        }
        const found = String(new Function('desk', `return (${result})(desk)`)(desk) ?? '')
        if (before !== undefined && (found === before || found === '')) press(name)
        return found
      },
      [String(wish.result), wish.button, wish.mode ?? 'digital', before] as const,
    )

  function stir({ path, cost }: Wish): (() => void)[] {
    // A refusal ends a whole video, and the next press rightly begins another one.
    const ofOrders = cost.length > 1 ? troubles : [...troubles, ...refusals]
    const some = Array.from({ length: Math.floor(random() * 4) }, () => {
      const trouble = random() < 0.5 ? { ...oneOf(ofOrders), path } : { ...oneOf(troubles), path: oneOf(questions) }
      return { ...trouble, times: 1 + Math.floor(random() * 3) } as Order
    })
    for (const each of some) say(`    ${JSON.stringify(each)}`)
    return some.map(each => cloud.order(each).end)
  }

  async function kill() {
    const browser = report.killedWithBrowser <= report.killed
    report[browser ? 'killedWithBrowser' : 'killed']++
    say(`    killed${browser ? ' with the browser' : ''}`)
    await program.kill({ browser })
    await program.startAgain()
  }

  /** Whether the result came in the end. */
  async function want(wish: Wish, text: string): Promise<boolean> {
    const giveUp = Date.now() + PATIENCE_MS
    let before = await look(wish)
    for (; before === null && Date.now() < giveUp; before = await look(wish)) await pause(30)
    if (before === null) return false
    if (wish.prepare)
      await program.page.evaluate(`(${wish.prepare})(window.desk, ${JSON.stringify({ text, ...materials })})`)

    const calm = stir(wish)
    const arrival = cloud.order({ do: 'delay', ms: 0, path: wish.path })
    // The program dies some time after the order has reached the cloud, or else the moment that its result is seen.
    let isDoomed = random() < 0.25
    const life = random() * 1000 * wish.cost.length
    let dies = Number.POSITIVE_INFINITY
    void arrival.met.then(() => {
      dies = Date.now() + life
    })
    try {
      for (; Date.now() < giveUp; await pause(30)) {
        const now = await look(wish, before)
        const hasCome = Boolean(now) && now !== before
        if (isDoomed && (hasCome || Date.now() > dies)) {
          isDoomed = false
          await kill()
        } else if (hasCome) return true
      }
      return false
    } finally {
      for (const end of [...calm, arrival.end]) end()
    }
  }

  for (let place = 0; report.ordered < count; place++) {
    const wish = round[place % round.length] as Wish
    const before = { ...cloud.counts.chargesByKind }
    say(`${place} ${wish.button}`)
    const came = await want(wish, `今天的第${place}炉面包刚刚出炉，欢迎来店里尝尝。`)
    report.ordered += wish.cost.length
    for (const [kind, total] of Object.entries(cloud.counts.chargesByKind)) {
      const paid = total - (before[kind] ?? 0)
      const tooMany = Math.max(0, paid - (wish.cost.includes(kind) ? 1 : 0))
      report.paid += paid
      report.paidTwice += tooMany
      if (tooMany) say(`  PAID TWICE: ${kind} ${paid}`)
    }
    if (!came) {
      report.lost++
      say('  LOST')
    }
  }
  return report
}
