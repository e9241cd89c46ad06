/*
 * Answers the mentor's searches from a fixed list of advice and makes up snapshots of social
 * accounts. A search splits the question into pairs of characters and ranks the advice by the
 * pairs they share. A snapshot is a paid job: the route checks the platform and account, creates
 * the job, settles it and answers with its state, while the finish handler computes the figures.
 * Later lookups go by the key of the request and build the same kind of answer.
 */
import { isAmong, isFilledText } from '#common/checks.ts'
import type { CaptureCapability } from '#common/cloud/answers/mentor.ts'
import { diagnosisPlatforms } from '#common/companion/state.ts'
import { chance, libraryCopies, workId } from '../catalog/library/copies.ts'
import { mentorAdvice } from '../catalog/mentor-advice.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'

const MAX_ADVICE = 5

const mentorRules = [
  '先给明确判断，再按问题复杂度提供充分、可执行的步骤。',
  '判断要说明依据：来自用户的资料、来自知识库，还是一般经验。',
  '一次只推动一件事，让用户本周就能开始。',
  '不评价同行，不承诺流量和成交。',
].join('\n')

/** Pairs of neighbouring characters, because Chinese has no spaces between words. */
const pairsOf = (text: string) =>
  new Set(text.match(/[\p{Script=Han}a-z\d]+/giu)?.flatMap(run => [...run].slice(1).map((next, at) => run[at] + next)))

/**
 * The pairs are computed once at load, as every search goes through all the advice.
 */
const advice = mentorAdvice.map(item => ({ item, title: pairsOf(item.title), all: pairsOf(item.title + item.content) }))
/** A pair of few pieces of advice weighs more than one that stands in many. */
const weightOf = (pair: string) => 1 / Math.max(1, advice.filter(({ all }) => all.has(pair)).length)

/** The advice that shares words with the question, the closest first. */
export function findAdvice(question: string) {
  // A pair found in 4 pieces of advice weighs 0.25. One found in none gets weight 1 but adds
  // nothing to a score.
  const asked = [...pairsOf(question)].map(pair => ({ pair, weight: weightOf(pair) }))
  // A pair in the title counts double: with weight 0.25 it adds 0.5, and 0.25 if it stands only in
  // the content.
  const found = advice.map(({ item, title, all }) => ({
    item,
    score: asked.reduce((sum, { pair, weight }) => sum + (all.has(pair) ? weight * (title.has(pair) ? 2 : 1) : 0), 0),
  }))
  // A question that shares no pair, such as a single character, gives an empty list rather than a
  // poor match.
  return found
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, MAX_ADVICE)
    .map(({ item }) => item)
}

/** The mentor's rules and her knowledge base. */
export const mentorRoutes: Routes = () => [
  route({ method: 'GET', path: '/v1/mentor/agent-config', handle: () => ({ version: 1, rules: mentorRules }) }),
  route({
    method: 'POST',
    path: '/v1/mentor/knowledge/search',
    handle({ body: { text } }) {
      if (!isFilledText(text, 2000)) throw refusal(422, '请输入要查的问题')
      return { status: 'available', mode: 'words', items: findAdvice(text) }
    },
  }),
]

const CAPTURE = 'account_capture'
const FIRST_PAGE = 40
const DAY = 86_400
/** Seconds between two works of an account. */
const PACE = 1.5 * DAY

const capabilities: readonly CaptureCapability[] = [
  { id: 'douyin', available: true, reason: '' },
  { id: 'xiaohongshu', available: true, reason: '' },
  { id: 'channels', available: false, reason: '视频号暂未开放公开数据，开放后即可采集' },
]
const isPlatform = isAmong(diagnosisPlatforms)

/**
 * Sorted by a number computed from the title, which mixes the subjects, and cut to 60 at most.
 */
const titles = libraryCopies
  .filter(({ summary }) => summary.industry_id === 'catering')
  .map(({ summary }) => summary.title)
  .sort((one, other) => chance(one) - chance(other))
  .slice(0, 60)

/** An account's name from the user's input: the name itself, or the end of the URL. */
function nameOf(input: string): string {
  // URL.parse gives null for a plain name, which is then returned whole. A path like '/user/abc/'
  // gives 'abc', and a URL with an empty path falls back to the input.
  const url = URL.parse(input)
  return url?.pathname.split('/').findLast(Boolean)?.slice(0, 24) ?? input
}

/** The 60 works of an account, newest first. A few are very popular; 小红书 has no views and some missing figures. */
function worksOf(account: string, platform: string, now: number) {
  return titles.map((title, index) => {
    // The name of the figure is part of the text, so likes, comments and the others of one work
    // get separate numbers.
    const roll = (what: string) => chance(`${what} ${account} ${title}`)
    // Indexes 5, 18, 31, 44 and 57 are the popular works. A roll of 0.5 gives 310 likes, or 7440
    // for one of these.
    const likes = Math.round((60 + roll('likes') * 500) * (index % 13 === 5 ? 24 : 1))
    // The other figures follow the likes: 310 likes, a part of 0.07 and a roll of 0.5 give 22
    // comments.
    const share = (what: string, part: number) => Math.round(likes * part * (0.5 + roll(what)))
    const isOpen = platform === 'douyin'
    // Null means that the platform didn't return the figure, which differs from 0. On 抖音 there are
    // no such gaps.
    const shown = (what: string, part: number) => (isOpen || roll(`gap ${what}`) > 0.15 ? share(what, part) : null)
    // For rolls from 0 to 1, a work lies 0.2 to 0.8 of a step behind its index, so neighbours
    // can't swap and the order stays newest first.
    return {
      id: workId(`${account} ${title}`),
      title,
      likes,
      comments: shown('comments', 0.07),
      saves: shown('saves', 0.18),
      shares: shown('shares', 0.06),
      views: isOpen ? share('views', 28) : null,
      publishedAt: Math.floor(now - (index + 0.2 + 0.6 * roll('time')) * PACE),
    }
  })
}

/** Snapshots of public social accounts. */
export const companionRoutes: Routes = ({ jobs, clock }) => {
  const own = (owner: string) => jobs.list(owner).filter(({ kind }) => kind === CAPTURE)

  jobs.kind(CAPTURE, {
    finish({ id, owner, request }) {
      const { platform, account, cursor } = request
      const input = String(account)
      const accountId = workId(`${platform} ${input}`)
      // The clock counts milliseconds, but the times in a snapshot are seconds.
      const capturedAt = clock() / 1000
      // Counts the user's other captures of this account that have a result. Each adds 37
      // followers, so repeated snapshots show growth.
      const earlier = own(owner).filter(
        job => job.id !== id && job.end?.result && job.request.account === account && job.request.platform === platform,
      ).length
      const followers = Math.round(2000 + 9000 * chance(input)) + earlier * 37
      const works = worksOf(accountId, String(platform), capturedAt)
      // Any cursor means the second page: works 40 to 59, after 0 to 39 on the first.
      const from = cursor ? FIRST_PAGE : 0
      const page = works.slice(from, from + FIRST_PAGE)
      // Only the first page carries nextCursor, so paging stops after the second. The account's
      // likes are summed over all its works, not just this page.
      const snapshot = {
        platform,
        capturedAt,
        works: page,
        source: '平台公开主页',
        ...(cursor ? { cursor } : { nextCursor: String(FIRST_PAGE) }),
        account: {
          id: accountId,
          input,
          name: nameOf(input),
          followers,
          likes: works.reduce((sum, { likes }) => sum + likes, 0),
        },
        warnings: platform === 'douyin' ? [] : ['平台未公开播放量', '部分作品的指标未返回'],
      }
      return { capture: snapshot }
    },
  })

  function answerOf({ id, end }: Job) {
    if (!end) return { status: 'running', id }
    // The caller gets one general message, whatever made the job fail.
    if (end.status !== 'succeeded') return { status: 'failed', id, message: '这个账号暂时读取不到，请核对后重试' }
    return { status: 'succeeded', id, snapshot: end.result?.capture }
  }

  return [
    route({ method: 'GET', path: '/v1/ip-companion/capabilities', handle: () => ({ platforms: capabilities }) }),
    route({
      method: 'POST',
      path: '/v1/ip-companion/snapshots',
      create: true,
      handle({ user, key, body: { platform, account, cursor } }) {
        if (!isPlatform(platform) || !isFilledText(account, 2048)) throw refusal(422, '请填写账号 ID 或主页链接')
        // A platform without an entry here leaves available undefined and is refused like one that
        // is switched off.
        const { available, reason } = capabilities.find(({ id }) => id === platform) ?? {}
        if (!available) throw refusal(422, reason ?? '')
        // Trimmed so that stray spaces don't make another account, as earlier captures are matched
        // by this exact text.
        const request = { platform, account: account.trim(), cursor }
        const { id } = jobs.create({ owner: user.id, kind: CAPTURE, key, request, atOnce: true, paid: true })
        jobs.settle()
        // The job is read again after settling, because it may have ended in the meantime.
        return answerOf(jobs.get(user.id, id))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/ip-companion/snapshots/by-key/<key>',
      handle({ user, params }) {
        const job = own(user.id).find(({ key }) => key === params.key)
        if (!job) throw refusal(404, '没有找到这次采集')
        return answerOf(job)
      },
    }),
  ]
}
