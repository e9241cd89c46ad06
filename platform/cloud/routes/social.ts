/*
 * Keeps users' accounts on social platforms and acts out authorising and publishing as timed jobs.
 * An authorisation job carries the whole account record as its request, and the record reaches the
 * table only when that job finishes. Publishing looks up stored accounts and creates one job for
 * each, which is turned into the client's view whenever it is read. Texts for the posts are
 * written at once from the speech and handed to `deliver` under a job kind of their own.
 */
import { isFilledText, isRecord } from '#common/checks.ts'
import {
  isSocialPlatform,
  type PublishJob,
  type SocialPlatform,
  socialPlatforms,
} from '#common/cloud/answers/social.ts'
import { codePicture } from '../core/code-picture.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { speechOf } from '../studio/speech.ts'
import { deliver } from './copies.ts'

const AUTHORIZATION = 'social_authorization'
const PUBLISH = 'social_publish'
/**
 * Exported because the text routes accept jobs of this kind when a client looks up a request by
 * its key.
 */
export const SOCIAL_METADATA = 'social_metadata'

/**
 * `owner` is a user's id. One table holds the accounts of all users, so each lookup has to compare
 * it.
 */
type Account = { id: string; owner: string; platform: string; display_name: string }

/** The style of posts on each platform. */
const styles: Record<SocialPlatform, { opening: string; ending: string; keywords: string[] }> = {
  douyin: { opening: '', ending: '你想先试哪一个？评论区告诉我。', keywords: ['同城好店', '门店日常', '探店'] },
  tencent: { opening: '老板亲口讲', ending: '觉得有用，就转给身边的朋友。', keywords: ['同城好店', '实体店'] },
  kuaishou: { opening: '跟你说，', ending: '路过就进来坐坐。', keywords: ['实在生意', '门店日常'] },
  xiaohongshu: {
    opening: '私藏小店｜',
    ending: '先收藏，下次路过不迷路。',
    keywords: ['宝藏小店', '周末去哪儿', '真实分享'],
  },
}

function writePosts(speech: string) {
  // Takes the first stretch between punctuation marks that has a Chinese character in it, then
  // keeps only its Chinese characters and digits. `Hi！我们店3周年，欢迎` gives `我们店3周年`, as the stretch
  // before the exclamation mark has none. Without such a stretch, the empty string makes the
  // second match null.
  const letters = (speech.match(/[^，。！？,.!?\n]*[\u4e00-\u9fff][^，。！？,.!?\n]*/)?.[0] ?? '').match(
    /[\u4e00-\u9fff0-9]/g,
  )
  // A single character is too little for a headline and gets the stock phrase, as does null.
  // Longer ones are cut to ten characters.
  const headline = letters && letters.length > 1 ? letters.slice(0, 10).join('') : '今天的新鲜事'
  // Runs of control characters and spaces become one space. `Array.from` splits by code points, so
  // the cut at 100 can't leave half an emoji's surrogate pair.
  const summary = Array.from(speech.replace(/[\0-\x20\x7f]+/g, ' ').trim()).slice(0, 100)
  return socialPlatforms.map(platform => {
    const { opening, ending, keywords } = styles[platform]
    return { platform, keywords, title: opening + headline, summary: `${summary.join('')}\n${ending}` }
  })
}

const authorizationMessages: Record<string, string> = {
  running: '请用手机上的平台 App 扫码，并确认授权',
  succeeded: '授权成功',
  failed: '授权未完成，请刷新二维码',
  cancelled: '授权已取消',
}
const publishMessages: Record<string, string> = {
  succeeded: '已发布到平台',
  needs_review: '平台尚未确认，请到账号里核实',
  failed: '平台未接受这条视频',
}

/** Accounts on other platforms, and publishing to them. No platform is contacted: codes count as scanned in time. */
export const socialRoutes: Routes = core => {
  const { jobs, assets, store } = core
  const accounts = store.table<Account>('social-accounts')

  jobs.kind(AUTHORIZATION, {
    stages: [{ stage: 'scanning', label: '等待扫码', ms: 5000 }],
    // The only place that stores an account. When an authorisation is repeated, the request still
    // has the account's first id.
    finish: ({ request }) => accounts.put(request as Account),
  })
  jobs.kind(SOCIAL_METADATA, {
    stages: [{ stage: 'writing', label: '正在撰写', ms: 2000 }],
    // Nothing is written here: the result is the request itself.
    finish: job => job.request,
  })
  jobs.kind(PUBLISH, {
    stages: [
      { stage: 'queued', label: '等待上传', ms: 2000 },
      { stage: 'uploading', label: '正在上传视频', ms: 3000 },
      { stage: 'submitting', label: '正在交给平台', ms: 2000 },
    ],
    finish: () => ({}),
  })

  // Another user's account gets the same 404 as a missing one, so the answer doesn't reveal that
  // it exists.
  function accountOf(owner: string, ref: unknown): Account {
    const account = accounts.get(String(ref))
    if (account?.owner !== owner) throw refusal(404, '发布账号不存在')
    return account
  }

  // The kind is checked as well as the owner. Without that, the id of a publish job could be
  // cancelled or refreshed through the authorisation routes.
  function jobOf(owner: string, id: string, kind: string): Job {
    const job = jobs.get(owner, id)
    if (job.kind !== kind) throw refusal(404, '任务不存在')
    return job
  }

  function authorizationView(job: Job) {
    const { id, status } = jobs.view(job)
    const qr = `data:image/png;base64,${codePicture(id).toString('base64')}`
    // Once the job has ended, `!job.end && { qr }` is false and spreads to nothing, so the answer
    // has no code left to scan.
    return { id, status, message: authorizationMessages[status], ...(!job.end && { qr }) }
  }

  const authorize = (account: Account) =>
    authorizationView(
      jobs.create({ owner: account.owner, kind: AUTHORIZATION, key: null, request: account, paid: false }),
    )

  function publishView(job: Job): PublishJob {
    const { id, status: state, progress } = jobs.view(job)
    const { platform, title } = job.request as Pick<PublishJob, 'platform' | 'title'>
    // Changes the view only; the job itself stays succeeded. The new status also picks the message
    // below.
    const status = state === 'succeeded' && platform === 'kuaishou' ? 'needs_review' : state
    const course = job.end ? { message: publishMessages[status] } : { stage: progress.stage, message: progress.label }
    return { id, platform, title, status, ...course }
  }

  const jobsOf = (owner: string, wanted: string) => jobs.list(owner).filter(({ kind }) => kind === wanted)

  return [
    route({
      method: 'GET',
      path: '/v1/social/accounts',
      handle({ user }) {
        // Refs of the accounts with a publish job that hasn't ended. An ended job returns an empty
        // array, which `flatMap` drops.
        const busy = jobsOf(user.id, PUBLISH).flatMap(({ end, request }) => (end ? [] : request.account_ref))
        const own = accounts.all().filter(({ owner }) => owner === user.id)
        return {
          items: own.map(({ id, platform, display_name }) => ({
            account_ref: id,
            platform,
            display_name,
            name_source: 'user_label',
            status: busy.includes(id) ? 'busy' : 'ready',
          })),
        }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/social/authorizations',
      create: true,
      handle({ user, body: { platform, label } }) {
        if (!isSocialPlatform(platform)) throw refusal(422, '不支持的发布平台')
        if (!isFilledText(label, 120)) throw refusal(422, '账号备注无效')
        // The id is made now, but the account isn't listed until the job has finished.
        return authorize({ id: `${platform}-${newId()}`, owner: user.id, platform, display_name: label })
      },
    }),
    route({
      method: 'POST',
      path: '/v1/social/accounts/<ref>/authorizations',
      handle({ user, params }) {
        const account = accountOf(user.id, params.ref)
        // While a code for this account is still waiting to be scanned, the same job is shown
        // again instead of a second one being started. Its request is the account, hence the
        // comparison with `request.id`.
        const open = jobsOf(user.id, AUTHORIZATION).find(({ end, request }) => !end && request.id === account.id)
        return open ? authorizationView(open) : authorize(account)
      },
    }),
    route({
      method: 'GET',
      path: '/v1/social/authorizations/<id>',
      handle: ({ user, params }) => authorizationView(jobOf(user.id, params.id, AUTHORIZATION)),
    }),
    route({
      method: 'POST',
      path: '/v1/social/authorizations/<id>/refresh',
      create: true,
      // The cancelled job's request is the account record, so the new job is for the same account.
      // Its code differs, being drawn from the new job's id.
      handle: ({ user, params }) => authorize(jobs.cancel(jobOf(user.id, params.id, AUTHORIZATION)).request as Account),
    }),
    route({
      method: 'POST',
      path: '/v1/social/authorizations/<id>/cancel',
      handle: ({ user, params }) => authorizationView(jobs.cancel(jobOf(user.id, params.id, AUTHORIZATION))),
    }),
    route({
      method: 'POST',
      path: '/v1/social/metadata',
      create: true,
      handle({ user, key, body: { asset_id, script } }) {
        // The asset itself isn't used, so this call matters only if it throws, before any text is
        // written.
        assets.get(user.id, String(asset_id))
        // A script that fails the check isn't refused: the speech of the asset is used in its
        // place.
        const speech = isFilledText(script, 20_000) ? script : speechOf(core, user.id, asset_id)
        if (!speech.trim()) throw refusal(422, '这条成片没有口播，请补充口播原稿')
        return deliver(core, user.id, SOCIAL_METADATA, key, { items: writePosts(speech) })
      },
    }),
    route({
      method: 'GET',
      path: '/v1/social/publishes',
      handle: ({ user }) => ({ items: jobsOf(user.id, PUBLISH).map(publishView).reverse() }),
    }),
    route({
      method: 'POST',
      path: '/v1/social/publishes',
      create: true,
      handle({ user, body: { asset_id, account_refs, platform_metadata, title } }) {
        assets.get(user.id, String(asset_id))
        if (!Array.isArray(account_refs) || !Array.isArray(platform_metadata)) throw refusal(422, '发布内容无效')
        // All refs are resolved before the first job is created, so one unknown account refuses
        // the whole request and no part of it is published.
        const chosen = account_refs.map(ref => accountOf(user.id, ref))
        const made = chosen.map(({ id, platform }) => {
          // Accounts on the same platform share the first entry for it. Without an entry, or a
          // title in it, the request's common `title` is used.
          const post = platform_metadata.find(entry => isRecord(entry) && entry.platform === platform)
          const request = { account_ref: id, platform, title: String(post?.title ?? title) }
          return jobs.create({ owner: user.id, kind: PUBLISH, key: null, request, paid: false })
        })
        return { items: made.map(publishView) }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/social/publishes/<id>/cancel',
      handle({ user, params }) {
        const job = jobOf(user.id, params.id, PUBLISH)
        // The last stage is the point of no return. By the stage times above it begins after 2000
        // + 3000 = 5000 ms.
        if (jobs.view(job).progress.stage === 'submitting') throw refusal(409, '视频正在交给平台，已无法取消')
        return publishView(jobs.cancel(job))
      },
    }),
  ]
}
