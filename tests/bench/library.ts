import type { Locator } from 'playwright-core'
import { button, goTo } from '../support/moves.ts'
import { type RunningProgram, startProgram } from '../support/program.ts'
import { median, ms, type Rows } from '../tools/measures.ts'

const TOTAL = 2000
const AT_ONCE = 100
const ROUNDS = 5

/** Has the cloud answer the next search with a large library, generated from sample items. */
async function serveLibrary({ cloud }: RunningProgram, sample: readonly object[]) {
  for (let offset = 0; offset < TOTAL; offset += AT_ONCE) {
    const items = sample.map((item, at) => ({
      ...item,
      id: String(offset + at).padStart(32, '0'),
      source_id: undefined,
    }))
    const body = { items, total: TOTAL, limit: AT_ONCE, offset }
    await cloud.order({ do: 'answer', when: 'before', path: '/v1/library/items', status: 200, body }).met
  }
}

/** The time from a click until the page shows this number of cards. */
const untilCards = (pressed: Locator, cards: number) =>
  pressed.evaluate(
    (element: HTMLElement, wanted) =>
      new Promise<number>((resolve, reject) => {
        setTimeout(() => reject(new Error(`No ${wanted} cards came`)), 20_000)
        const start = performance.now()
        const observer = new MutationObserver(() => {
          if (document.querySelectorAll('.topic-card').length !== wanted) return
          observer.disconnect()
          // Reading a height forces the layout.
          void document.body.offsetHeight
          resolve(performance.now() - start)
        })
        observer.observe(document.body, { childList: true, subtree: true })
        element.click()
      }),
    cards,
  )

/** The first page of a search loads and sorts the whole library; the second one comes from memory. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  const { page } = program
  const path = `/v1/library/items?limit=${AT_ONCE}`
  const { items } = (await program.call('cloudRequest', { method: 'GET', path })) as { items: object[] }
  await page.evaluate(() => {
    // Skips the pause that shows the user the loading state.
    const { setTimeout: wait } = window
    Object.assign(window, { setTimeout: (work: () => void, time = 0) => wait(work, time === 400 ? 0 : time) })
  })
  await goTo(program, '数字人视频')
  await page.getByRole('link', { name: '爆款参考' }).click()
  const [firsts, seconds]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    void serveLibrary(program, items)
    firsts.push(await untilCards(button(program, round === 0 ? '餐饮' : '搜索新的行业'), 24))
    await page.getByText(`库内共 ${TOTAL} 条`).waitFor()
    seconds.push(await untilCards(button(program, '加载更多文案'), 48))
  }
  await program.stop()
  const [first, second] = [median(firsts), median(seconds)]
  return {
    'the second page of a search in 2,000 copies': {
      measured: ms(second),
      beside: `${ms(first)} (the first)`,
      ratio: (second / first).toFixed(2),
      aim: 'at most 0.1',
    },
  }
}
