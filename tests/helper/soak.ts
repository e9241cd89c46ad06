/*
 * Plays a retrying agent against a faulty cloud and compares what the cloud has counted with what
 * the media service still knows. `soakTools` sets up one account, one home folder and the uploads,
 * then takes the orders one after another. Each goes through `order`, whose tool calls run in
 * `call` against the current `life`. When a simulated kill ends that life, `call` lets the store
 * be damaged and starts a new service, which goes on with the same home.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createMediaService } from '#main/helper/media/index.ts'
import type { LocalCloud, Order } from '#platform/cloud/index.ts'
import { cloudAccount } from '../support/cloud-account.ts'
import { samples } from '../support/program.ts'
import { damageStore, questions, randomFrom, refusals, troubles } from '../support/troubles.ts'

type ToolsReport = {
  plans: number
  flows: number
  paid: number
  lost: number
  paidTwice: number
  killed: number
}

/**
 * An entry may carry `status` or `state`; the count at the end takes `status` first and falls back
 * to `state`.
 */
type Ordered = { status?: string; state?: string; job_id?: string | null }
type Answer = { plan_id?: string; flow_id?: string; tasks?: Ordered[]; steps?: Ordered[]; error?: unknown }

/** One order of an agent: how it is planned and ordered, and the most that the cloud may charge for it. */
type Wish = { name: 'plans' | 'flows'; path: string; prepare: object; cost: Record<string, number> }

const TRIES = 12

/**
 * An agent that retries its plans and flows under constant faults: the cloud loses, delays and refuses answers, the
 * program is killed before or after a request, and a stored file is damaged then. Counts what was charged.
 */
export async function soakTools(
  cloud: LocalCloud,
  { orders, seed, say = () => {} }: { orders: number; seed: number; say?(line: string): void },
): Promise<ToolsReport> {
  // Faults, repeats and store damage all draw from this one generator, so an added or moved draw
  // changes what follows under the same seed.
  const random = randomFrom(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const report: ToolsReport = { plans: 0, flows: 0, paid: 0, lost: 0, paidTwice: 0, killed: 0 }
  const { client, snapshot, user } = cloudAccount(() => cloud, '13700137000')
  const home = await mkdtemp(join(tmpdir(), 'soak-'))
  // While this is true no request is fatal. Preparing and the closing questions rely on it,
  // because a null answer there would leave `order` without an id or a result.
  let isCalm = true

  /** The service for one run of the program. After a simulated kill its requests never settle. */
  function start() {
    let die = () => {}
    // Resolves with null instead of rejecting, so `call` can tell a kill from an error of the
    // tool.
    const death = new Promise<null>(resolve => {
      die = () => resolve(null)
    })
    const fatal = () => {
      report.killed++
      die()
      return new Promise<never>(() => {})
    }
    const service = createMediaService({
      ...client,
      snapshot,
      downloads: { save: async () => ({ path: '/saved', alreadySaved: false }) },
      async request(...given) {
        // One draw decides: below 0.03 the program dies before the request goes out, from 0.03 up
        // to 0.08 after the answer has come back. With 0.05 the cloud may thus have made and
        // charged a job of which the program never learns.
        const fate = isCalm ? 1 : random()
        if (fate < 0.03) return fatal()
        const answer = await client.request(...given)
        return fate < 0.08 ? fatal() : answer
      },
      chooseFile: async () => null,
      readBrandImage: async () => ({ mediaType: 'image/png', data: '' }),
      poster: async () => null,
    })
    return { service, death }
  }
  let life = start()

  /** A tool call's result; null if the program died meanwhile. */
  async function call(operation: string, args: object): Promise<Answer | null> {
    const context = { owner: user.id, home, workspace: home, sessionId: 'talk', signal: new AbortController().signal }
    const answer = await Promise.race([life.service.execute(operation, args, context), life.death])
    if (answer === null) {
      // The damage falls between two lives, before the new service gets its first call.
      say(`    ${damageStore(home, random)}`)
      life = start()
    }
    return answer as Answer | null
  }

  async function upload(kind: 'photo' | 'voice', name: string): Promise<string> {
    const bytes = await readFile(join(samples, name))
    const expectedSession = { ownerId: user.id, generation: snapshot().generation }
    return ((await client.upload({ kind, name, bytes, expectedSession })) as { id: string }).id
  }
  const edit = { type: 'image_edit', reference_id: await upload('photo', 'photo.jpg'), prompt: '换成白色厨师服' }
  const steps = [
    { id: 'text', type: 'text', input: { text: '写一段' } },
    { id: 'voice', type: 'voice', input: { reference_id: await upload('voice', 'voice.wav'), text: '@text.text' } },
  ]
  const wishes: readonly Wish[] = [
    { name: 'plans', path: '/v1/jobs', prepare: { tasks: [edit, edit] }, cost: { outfit: 2 } },
    { name: 'flows', path: '/v1/jobs', prepare: { steps }, cost: { copy: 1, voice: 1 } },
    { name: 'flows', path: '/v1/text/generate', prepare: { steps }, cost: { copy: 1, voice: 1 } },
  ]

  /** Retries through all faults until everything has ended; returns the final states. */
  async function order({ name, path, prepare }: Wish): Promise<Ordered[]> {
    const isPlan = name === 'plans'
    // For a plan each action is an operation of its own; a flow takes it as an argument of
    // `workflow`, where `generate` is called `run`.
    const act = (action: string, more: object) =>
      isPlan ? call(action, more) : call('workflow', { action: action === 'generate' ? 'run' : action, ...more })
    const planned = await act('prepare', prepare)
    const which = isPlan ? { plan_id: planned?.plan_id } : { flow_id: planned?.flow_id }

    // Zero to three faults stand at once, each for one or two requests. Refusals are drawn only
    // for the ordering path.
    const standing = Array.from({ length: Math.floor(random() * 4) }, () => {
      const trouble =
        random() < 0.6
          ? { ...oneOf([...troubles, ...refusals]), path, method: 'POST' }
          : { ...oneOf(troubles), path: oneOf(questions) }
      say(`    ${JSON.stringify(trouble)}`)
      return cloud.order({ ...trouble, times: 1 + Math.floor(random() * 2) } as Order)
    })
    isCalm = false
    // Every round orders again, even after a success or a kill, so repeats of finished orders are
    // tried as well.
    for (let round = 0; round < TRIES; round++) await act('generate', which)
    isCalm = true
    for (const { end } of standing) end()
    const answer = await act('status', which)
    const found = isPlan ? (await act('generate', which))?.tasks : answer?.steps
    if (!found) throw new Error(JSON.stringify(answer))
    return found
  }

  for (let place = 0; place < orders; place++) {
    const wish = wishes[place % wishes.length] as Wish
    // The charges are copied, so that what the cloud adds to its own object can't shift the
    // starting point.
    const [jobs, charges] = [cloud.counts.jobs, { ...cloud.counts.chargesByKind }]
    say(`${place} ${wish.name} ${wish.path}`)
    const found = await order(wish)
    report[wish.name]++
    const known = found.filter(({ state, status = state }) => /^(submitted|succeeded|failed)$/.test(String(status)))
    // Two new jobs with one known entry give 1; one new job with two known entries gives -1. The
    // report adds absolute values, so the two can't cancel out.
    const lost = cloud.counts.jobs - jobs - known.length
    report.lost += Math.abs(lost)
    if (lost) say(`  LOST: ${lost}, ${JSON.stringify(found)}`)
    for (const [kind, total] of Object.entries(cloud.counts.chargesByKind)) {
      const paid = total - (charges[kind] ?? 0)
      // A plan may cost 2 `outfit`: if the total rises from 4 to 7, 3 were paid and 1 is too many.
      // A kind missing from `cost` has the limit 0.
      const tooMany = Math.max(0, paid - (wish.cost[kind] ?? 0))
      report.paid += paid
      report.paidTwice += tooMany
      if (tooMany) say(`  PAID TWICE: ${kind} ${paid}`)
    }
  }
  await rm(home, { recursive: true, force: true })
  return report
}
