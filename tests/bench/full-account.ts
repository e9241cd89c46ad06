/*
 * Compares an account with two years of content against one with a month's, both in the same
 * running program. Each is filled with topics, works, articles and customers while it is signed
 * in, since the helpers write for the current owner. Sign-ins are then timed with a delayed cloud,
 * and after the delay has ended come the saves and a walk through the screens. Medians of both
 * accounts end up side by side as ratios.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { createGrowthStore, ownerFolder, pushHistory } from '#main/articles/store/index.ts'
import { draftText } from '#ui/creation/model/projects/drafts.ts'
import { storageKeys } from '#ui/creation/model/projects/storage.ts'
import { fillCalendar } from '../companion/full-calendar.ts'
import { addSample } from '../support/moves.ts'
import { type RunningProgram, startProgram } from '../support/program.ts'
import { median, ms, type Row, type Rows, writingAgain } from '../tools/measures.ts'

/** An account after two years. `projects` is the number of works with a draft on this machine. */
const twoYears = { works: 1000, projects: 400, articles: 200, customers: 2000, topics: 5000 }
/** An account after one month, with enough to fill its screens as well. */
const oneMonth = { works: 30, projects: 10, articles: 10, customers: 100, topics: 250 }
const TOPICS_A_DAY = 5
const HISTORY = 20
/**
 * Applies to the sign-ins alone; filling, saving and walking run without this delay.
 */
const CLOUD_MS = 100
const ROUNDS = 5
const SAVES = 15

/** 41 characters; 3,000 in an article. */
const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥脆。'
const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
/**
 * Each picture is 20,000 random bytes, which become 26,668 characters of base64. The articles
 * share these twelve, so building hundreds of histories doesn't need new random data each time.
 */
const pictures = Array.from(
  { length: 12 },
  (): ArticleBlock => ({
    tag: 'img',
    src: `data:image/jpeg;base64,${randomBytes(20_000).toString('base64')}`,
    alt: '',
  }),
)

type Counts = typeof twoYears

/** Adds works with a film each, and drafts for the latest ones. */
async function addWorks(program: RunningProgram, { works, projects }: Counts): Promise<void> {
  const owner = await program.owner()
  const film = await addSample(program, 'live_video', 'shop.mp4')
  // 16 bytes give 32 hexadecimal digits. The ids are made here rather than by the cloud, so that
  // drafts can be stored under the same ids.
  const ids = Array.from({ length: works }, () => randomBytes(16).toString('hex'))
  // Takes the end of the list: of 1,000 works, those at 600 to 999 get a draft.
  const drafts = ids
    .slice(-projects)
    .map((id, at) => [
      storageKeys.projectDraft(owner, id),
      draftText({ workflow: { copy: `第${at}条：${sentence.repeat(5)}` } }),
    ])
  // Runs in the page, because the drafts belong in its localStorage and the projects are made
  // through its bridge to the cloud.
  await program.page.evaluate(
    async ({ ids, film, drafts }) => {
      const path = '/v1/creation/projects'
      const post = (path: string, body: object) => window.dovrelDesktop?.cloudRequest({ method: 'POST', path, body })
      async function make(id: string) {
        await post(path, { id, mode: 'digital' })
        await post(`${path}/${id}/source`, { expected_version: 1, asset_id: film })
      }
      // Projects are made side by side, but within one the source has to follow the creation,
      // since it refers to version 1 of that project.
      await Promise.all(ids.map(make))
      for (const [key = '', text = ''] of drafts) localStorage.setItem(key, text)
    },
    { ids, film, drafts },
  )
}

const articlesOf = (program: RunningProgram) => join(program.userData, 'wechat-growth')

async function addArticles(program: RunningProgram, { articles }: Counts): Promise<void> {
  // Writes with the store's own code straight into the program's folder, not through the bridge
  // that the timed saves use.
  const store = createGrowthStore(articlesOf(program), await program.owner())
  const { articleId } = await store.createArticle()
  await store.update(data => {
    const [first] = data.articles
    if (!first) return
    // The one created article serves as the pattern for all. The first keeps its id; the others
    // have its last three characters replaced by their position, such as 007, which keeps the
    // length and stays within three digits up to 999.
    data.articles = Array.from({ length: articles }, (_, at) => {
      const article = {
        ...first,
        articleId: at ? `${articleId.slice(0, -3)}${String(at).padStart(3, '0')}` : articleId,
      }
      const body = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
      // Four neighbouring pictures per article, starting at a place that repeats every eight
      // articles: article 10 takes pictures 2 to 5. They land at positions 0, 6, 12 and 18 of the
      // body.
      for (const [place, picture] of pictures.slice(at % 8, (at % 8) + 4).entries()) body.splice(place * 6, 0, picture)
      // Runs from 0 to 20, so 21 drafts are pushed, which differ only in their last paragraph.
      for (let draft = 0; draft <= HISTORY; draft++) {
        article.blocks = [...body, paragraph(`第${draft}稿`)]
        pushHistory(article)
      }
      return article
    })
  })
}

/** Opens the console first, since the cloud creates the shop then. */
async function addCustomers({ page, cloud }: RunningProgram, { customers }: Counts): Promise<void> {
  await page.evaluate(() => location.assign('#/private-conversion'))
  await page.getByRole('button', { name: '对话', exact: true }).waitFor()
  // Leaves the console again before the customers are added.
  await page.evaluate(() => location.assign('#/'))
  for (let at = 0; at < customers; at++) cloud.order({ do: 'customer', name: `顾客${at}`, text: '在吗' })
}

async function fill(program: RunningProgram, counts: Counts): Promise<void> {
  const days = counts.topics / TOPICS_A_DAY
  // Spreads the topics evenly around today: 5,000 topics make 1,000 days, with offsets from -500
  // to 499, and 250 make 50 days, from -25 to 24.
  await fillCalendar(program, counts.topics, at => (at % days) - days / 2)
  await addWorks(program, counts)
  await addArticles(program, counts)
  await addCustomers(program, counts)
}

/**
 * Needs a signed-in account, since it logs out first. It waits until the old sidebar is gone,
 * because the final wait could otherwise match that one, and the logout stays outside the measured
 * time.
 */
async function signingIn({ page, ...program }: RunningProgram, phone: string): Promise<number> {
  await program.call('logout')
  await page.getByRole('navigation', { name: '主导航' }).waitFor({ state: 'detached' })
  const begun = performance.now()
  await program.signIn(phone)
  await page.locator('nav[aria-label="主导航"]:not([inert])').waitFor()
  return performance.now() - begun
}

/** Each screen's URL or the button that opens it, and a selector for its first item. */
const screens = [
  ['#/my-videos', 'ul[aria-label="作品"] li'],
  ['#/wechat-growth/articles', 'ul[aria-label="文章"] li'],
  ['#/ip-companion/calendar', '[aria-label^="查看选题"]'],
  ['#/private-conversion', '.console nav button'],
  ['对话', '[aria-label="聊天列表"] .rows button'],
] as const

/** Walks through the screens and waits for the first item of each. */
async function changing({ page }: RunningProgram): Promise<number> {
  const times: number[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    const time = await page.evaluate(async screens => {
      const begun = performance.now()
      // The last entry is a button's text instead of a URL. That button belongs to the console, so
      // the entry works only after the one that opens it.
      for (const [way, shown] of screens) {
        if (way.startsWith('#')) location.assign(way)
        else [...document.querySelectorAll('button')].find(({ textContent }) => textContent === way)?.click()
        // Waits at least one frame per screen before looking, so five screens take five frames or
        // more even when everything is ready.
        do await new Promise(requestAnimationFrame)
        while (!document.querySelector(shown))
      }
      return performance.now() - begun
    }, screens)
    // The first round loads the screens' code and isn't counted.
    if (round > 0) times.push(time)
  }
  return median(times)
}

type Saving = Record<'save' | 'call' | 'slowest' | 'write', number>

/**
 * The time of a save by the page, that of another bridge call meanwhile, on average and at most, and that of a plain
 * write of the same file.
 */
async function saving(program: RunningProgram): Promise<Saving> {
  const file = join(ownerFolder(articlesOf(program), await program.owner()), 'content-v1.json')
  // Every call leaves one more article in the account.
  const article = (await program.call('wechatGrowth', { operation: 'create' })) as GrowthArticle
  const blocks = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
  // A save names the revision it builds on, so each round passes on the one the previous save
  // returned.
  let { revisionId } = article
  const rounds: Saving[] = []
  for (let round = 0; round < SAVES; round++) {
    const order = {
      operation: 'save',
      articleId: article.articleId,
      revisionId,
      patch: { title: `第${round}稿`, blocks },
    }
    const { saved, ...times } = await program.page.evaluate(async order => {
      const begun = performance.now()
      let isSaving = true
      // Isn't awaited here, so that the loop below can send other calls while the save is under
      // way. The flag is cleared on failure too, which ends the loop and lets the error surface at
      // the later await.
      const saved = window.dovrelDesktop?.wechatGrowth(order).finally(() => {
        isSaving = false
      })
      const calls: number[] = []
      // Calls follow one another without a pause, and at least one is made. The save's time
      // divided by their number is therefore the average: 120 ms with 40 calls gives 3 ms.
      while (isSaving) {
        const asked = performance.now()
        await window.dovrelDesktop?.getAppVersion()
        calls.push(performance.now() - asked)
      }
      const save = performance.now() - begun
      return { saved: (await saved) as GrowthArticle, save, call: save / calls.length, slowest: Math.max(...calls) }
    }, order)
    revisionId = saved.revisionId
    // Done right after the save, so the comparison writes the file at the size it has now.
    rounds.push({ ...times, write: await writingAgain(file) })
  }
  // Each figure has its own median, so the four may stem from different rounds.
  const of = (name: keyof Saving) => median(rounds.map(times => times[name]))
  return { save: of('save'), call: of('call'), slowest: of('slowest'), write: of('write') }
}

/**
 * A ratio above 1 means that the first value is the slower: 150 ms beside 100 ms gives 1.50.
 */
const beside = (full: number, young: number, aim: string, other = 'after a month'): Row => ({
  measured: ms(full),
  beside: `${ms(young)} (${other})`,
  ratio: (full / young).toFixed(2),
  aim,
})

/** Compares the same steps after two years of daily use and after the first month. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  const [newPhone, fullPhone] = ['13800000001', '13800000002']
  await program.signIn(fullPhone)
  await fill(program, twoYears)
  await signingIn(program, newPhone)
  await fill(program, oneMonth)

  const away = program.cloud.order({ do: 'delay', path: '/v1/*', ms: CLOUD_MS, times: 'all' })
  const signIns: { full: number; young: number }[] = []
  // The accounts take turns, so a gradual slowdown of the machine affects both, and each sign-in
  // follows a logout from the other account.
  for (let round = 0; round < ROUNDS; round++) {
    const young = await signingIn(program, newPhone)
    signIns.push({ young, full: await signingIn(program, fullPhone) })
  }
  away.end()

  async function steps(phone: string) {
    await signingIn(program, phone)
    return { ...(await saving(program)), walk: await changing(program) }
  }
  // One after the other, as both share the program's single page and session.
  const both = async () => ({ full: await steps(fullPhone), young: await steps(newPhone) })
  // The first time isn't counted: the more often code has run, the better it is compiled.
  await both()
  const { full, young } = await both()
  await program.stop()
  const signIn = { full: median(signIns.map(row => row.full)), young: median(signIns.map(row => row.young)) }
  return {
    [`sign-in to a usable sidebar with ${twoYears.projects} projects, the cloud ${CLOUD_MS} ms away`]: beside(
      signIn.full,
      signIn.young,
      'at most 1.4',
    ),
    [`saving an article among ${twoYears.articles} with full histories`]: beside(
      full.save,
      full.write,
      'at most 1.5',
      'writing the same file once',
    ),
    'another call of the bridge meanwhile': beside(full.call, young.call, 'at most 2'),
    // The ratio means little here: beside a longer save there are more calls to choose from.
    'the slowest of these calls': beside(full.slowest, young.slowest, 'at most 16 ms'),
    'a walk through works, articles, the calendar and the conversations': beside(full.walk, young.walk, 'at most 1.5'),
  }
}
