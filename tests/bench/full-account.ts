import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { createGrowthStore, pushHistory } from '#main/articles/store/index.ts'
import { draftText } from '#ui/creation/model/projects/drafts.ts'
import { storageKeys } from '#ui/creation/model/projects/storage.ts'
import { type RunningProgram, startProgram } from '../support/program.ts'
import { median, ms, type Row, type Rows } from '../tools/measures.ts'

const PROJECTS = 400
const ARTICLES = 200
const HISTORY = 20
const CLOUD_MS = 100
const ROUNDS = 5
const SAVES = 15

/** 41 characters; 3,000 in an article. */
const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥脆。'
const paragraph = (text: string): ArticleBlock => ({ tag: 'p', children: [{ text }] })
const pictures = Array.from(
  { length: 12 },
  (): ArticleBlock => ({
    tag: 'img',
    src: `data:image/jpeg;base64,${randomBytes(20_000).toString('base64')}`,
    alt: '',
  }),
)

/** Two years of daily use: the projects in the cloud with their drafts here, and articles whose histories are full. */
async function fill(program: RunningProgram): Promise<void> {
  const owner = await program.owner()
  const ids = Array.from({ length: PROJECTS }, () => randomBytes(16).toString('hex'))
  const drafts = ids.map((id, at) => [
    storageKeys.projectDraft(owner, id),
    draftText({ workflow: { copy: `第${at}条：${sentence.repeat(5)}` } }),
  ])
  await program.page.evaluate(
    async ({ ids, drafts }) => {
      const made = { method: 'POST', path: '/v1/creation/projects' }
      await Promise.all(ids.map(id => window.dovrelDesktop?.cloudRequest({ ...made, body: { id, mode: 'digital' } })))
      for (const [key = '', text = ''] of drafts) localStorage.setItem(key, text)
    },
    { ids, drafts },
  )

  const store = createGrowthStore(join(program.userData, 'wechat-growth'), owner)
  const { articleId } = await store.createArticle()
  await store.update(data => {
    const [first] = data.articles
    if (!first) return
    data.articles = Array.from({ length: ARTICLES }, (_, at) => {
      const article = {
        ...first,
        articleId: at ? `${articleId.slice(0, -3)}${String(at).padStart(3, '0')}` : articleId,
      }
      const body = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
      for (const [place, picture] of pictures.slice(at % 8, (at % 8) + 4).entries()) body.splice(place * 6, 0, picture)
      for (let draft = 0; draft <= HISTORY; draft++) {
        article.blocks = [...body, paragraph(`第${draft}稿`)]
        pushHistory(article)
      }
      return article
    })
  })
}

async function signingIn({ page, ...program }: RunningProgram, phone: string): Promise<number> {
  await program.call('logout')
  await page.getByRole('navigation', { name: '主导航' }).waitFor({ state: 'detached' })
  const begun = performance.now()
  await program.signIn(phone)
  await page.locator('nav[aria-label="主导航"]:not([inert])').waitFor()
  return performance.now() - begun
}

/** How long a save takes as the page orders it, and how long another call of the bridge has to wait meanwhile. */
async function saving(program: RunningProgram): Promise<{ save: number; call: number }> {
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const article = await ask('create')
  const blocks = Array.from({ length: 24 }, () => paragraph(sentence.repeat(3)))
  const rounds = await program.page.evaluate(
    async ({ article, blocks, saves }) => {
      let { revisionId } = article
      const rounds: { save: number; call: number }[] = []
      for (let round = 0; round < saves; round++) {
        const patch = { title: `第${round}稿`, blocks }
        const begun = performance.now()
        let isSaving = true
        const saved = window.dovrelDesktop
          ?.wechatGrowth({ operation: 'save', articleId: article.articleId, revisionId, patch })
          .finally(() => {
            isSaving = false
          })
        let call = 0
        while (isSaving) {
          const asked = performance.now()
          await window.dovrelDesktop?.getAppVersion()
          call = Math.max(call, performance.now() - asked)
        }
        revisionId = ((await saved) as typeof article).revisionId
        rounds.push({ save: performance.now() - begun, call })
      }
      return rounds
    },
    { article, blocks, saves: SAVES },
  )
  return { save: median(rounds.map(({ save }) => save)), call: median(rounds.map(({ call }) => call)) }
}

const beside = (full: number, empty: number, aim: string): Row => ({
  measured: ms(full),
  beside: `${ms(empty)} (nearly empty)`,
  ratio: (full / empty).toFixed(2),
  aim,
})

/** What grows with an account: the same steps in one that was used daily for two years, and in one that is nearly empty. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  const [emptyPhone, fullPhone] = ['13800000001', '13800000002']
  await program.signIn(fullPhone)
  await fill(program)

  const away = program.cloud.order({ do: 'delay', path: '/v1/*', ms: CLOUD_MS, times: 'all' })
  const signIns: { full: number; empty: number }[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const empty = await signingIn(program, emptyPhone)
    signIns.push({ empty, full: await signingIn(program, fullPhone) })
  }
  away.end()

  const full = await saving(program)
  await signingIn(program, emptyPhone)
  const empty = await saving(program)
  await program.stop()
  const signIn = { full: median(signIns.map(row => row.full)), empty: median(signIns.map(row => row.empty)) }
  return {
    [`sign-in to a usable sidebar with ${PROJECTS} projects, the cloud ${CLOUD_MS} ms away`]: beside(
      signIn.full,
      signIn.empty,
      'at most 1.4',
    ),
    [`saving an article among ${ARTICLES} with full histories`]: beside(full.save, empty.save, 'at most 20'),
    'the slowest other call of the bridge meanwhile': beside(full.call, empty.call, 'at most 2'),
  }
}
