/*
 * Links official accounts to a user and saves article drafts to them, with jobs standing in for
 * the slow steps. A finished authorization job stores an account row, and a finished draft job
 * copies its request into the draft table. Clients poll views that are worked out from the job at
 * each request, so no separate status is kept. A new draft needs an account that belongs to the
 * user and isn't withdrawn. The draft page renders what the draft table holds.
 */
import { escapeHtml } from '#common/articles/markup.ts'
import { isRecord } from '#common/checks.ts'
import { outsideHosts, productionApiOrigin } from '#common/product.ts'
import { codePicture } from '../core/code-picture.ts'
import type { Job } from '../core/jobs.ts'
import { Reply, type Routes, refusal, route } from '../core/route.ts'
import { newToken, sha256 } from '../core/secrets.ts'
import { refusePages } from './orders.ts'

const AUTHORIZATION = 'wechat_authorization'
const DRAFT = 'wechat_draft'

/**
 * A withdrawn account keeps its row, so it can still be listed and later restored.
 */
type Account = { id: string; owner: string; name: string; withdrawn?: boolean }
/**
 * The cover and the image sources in html are keys of images, whose values are data URLs.
 */
type Draft = {
  accountId: string
  accountName: string
  articleId: string
  revisionId: string
  title: string
  html: string
  cover: string
  images: Record<string, string>
}

const names = ['禾田烘焙', '和睦路生活手记', '小满茶事', '阿杰的修车铺', '春和花艺']
const codeSeconds = 600

/**
 * Also decides which error codes become states of their own: draftView shows a failed job's code
 * only if it is a key here.
 */
const draftMessages: Record<string, string> = {
  uploading: '正在上传图片',
  verifying: '正在核对草稿',
  succeeded: '已保存到草稿箱',
  failed: '微信未接受这篇草稿，请重试',
  conflict: '草稿箱里的这篇文章已被改动，可另存为新草稿',
  missing: '草稿箱里已找不到这篇文章，可另存为新草稿',
}

/**
 * The pattern spans the whole string, so a value with a quote in it, which would end the src
 * attribute in draftPage, doesn't match.
 */
const isPicture = (value: unknown) =>
  typeof value === 'string' && /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/]+={0,2}$/.test(value)

/** Refuses drafts that the platform would refuse. */
function checkDraft({ html, cover, images }: Record<string, unknown>): void {
  if (/<svg\b/i.test(String(html))) throw refusal(422, '草稿不支持矢量图形')
  if (!isRecord(images) || !Object.values(images).every(isPicture)) throw refusal(422, '草稿图片格式无效')
  // Collects the cover and each double-quoted image source in the html; the first item of a match
  // is the whole tag and is skipped.
  const used = [cover, ...[...String(html).matchAll(/<img [^>]*?src="([^"]*)"/g)].map(([, key]) => key)]
  // Looks at own keys only, so an inherited name such as toString doesn't pass for a picture.
  if (!used.every(key => Object.hasOwn(images, String(key)))) throw refusal(422, '草稿缺少图片，请重新添加图片')
}

/**
 * The user's official accounts and their draft boxes. Nothing leaves this machine: a code counts as scanned after some
 * seconds. `hold-jobs` lets it wait and `fail-job` lets it expire; a draft fails with the codes conflict and missing,
 * or without one. `expire` with an account's id withdraws what its owner has allowed.
 */
export const wechatPlatformRoutes: Routes = ({ jobs, store, clock, expiry }) => {
  const accounts = store.table<Account>('wechat-accounts')
  const draftBox = store.table<Draft & { id: string }>('wechat-drafts')
  const accountsOf = (owner: string) => accounts.all().filter(account => account.owner === owner)

  expiry.push(id => {
    const account = accounts.get(id)
    if (account) accounts.put({ ...account, withdrawn: true })
    // Tells the caller whether the id was that of an account.
    return account !== undefined
  })

  jobs.kind(AUTHORIZATION, {
    stages: [{ stage: 'scanning', label: '等待扫码', ms: 5000 }],
    finish({ id, owner }) {
      // Authorising again after a withdrawal restores the same account.
      const known = accountsOf(owner).find(({ withdrawn }) => withdrawn)
      // The number of accounts the owner has picks the name: the first gets index 0, and with five
      // already there the sixth starts over at 0.
      const name = names[accountsOf(owner).length % names.length] ?? ''
      // Depends on the owner alone, so it is the same at each authorization and matches the
      // component_appid in the login address. The job's id tells the owner's accounts apart.
      const app = `wx${sha256(owner).slice(0, 16)}`
      const account = known ?? { id: `${app}:wx${id.slice(0, 16)}`, owner, name }
      // Clears the flag on a restored row and sets it on a new one. If several accounts are
      // withdrawn, one authorization restores only the first.
      return { accountId: accounts.put({ ...account, withdrawn: false }).id }
    },
  })
  jobs.kind(DRAFT, {
    stages: [
      { stage: 'uploading', label: '正在上传图片', ms: 3000 },
      { stage: 'verifying', label: '正在核对草稿', ms: 1500 },
    ],
    finish({ id, request }) {
      draftBox.put({ id, ...(request as Draft) })
      return {}
    },
  })

  function authorizationView(job: Job) {
    const { id, status, accountId } = jobs.view(job) as ReturnType<typeof jobs.view> & { accountId?: string }
    // job.at is in milliseconds, the answer in whole seconds: a job at 1000500 expires at 1000 +
    // 600 = 1600.
    const expiresAt = Math.floor(job.at / 1000) + codeSeconds
    // Comes before the time check, so an authorization that succeeded doesn't turn into an expired
    // one later.
    if (status === 'succeeded') return { id, status, expiresAt, accountId }
    // A job that ended without success shows as expired at once, even if its time isn't up.
    const late = job.end || clock() / 1000 >= expiresAt
    return { id, status: late ? 'expired' : 'pending', expiresAt }
  }

  // The id that clients see. The same owner and key give the same id, and two users with equal
  // keys get different ones.
  const draftId = ({ owner, key }: Job) => sha256(`${owner}:${key}`)

  function draftOf(owner: string, id: string): Job {
    // The hash can't be turned back into a key, so the owner's draft jobs are hashed one by one
    // until one matches. Drafts of other users aren't in this list and end in the 404.
    const job = jobs.list(owner).find(row => row.kind === DRAFT && draftId(row) === id)
    if (!job) throw refusal(404, '草稿任务不存在')
    return job
  }

  function draftView(job: Job) {
    const { status, progress, error = '' } = jobs.view(job)
    const { accountId, accountName, articleId, revisionId, images } = job.request as Draft
    // A failed job with a listed code shows that code, such as conflict; another ended job shows
    // its status; one that hasn't ended shows its stage.
    const state = status === 'failed' && error in draftMessages ? error : job.end ? status : progress.stage
    const totalImages = Object.keys(images).length
    // Reaches the full number at 67 percent: of 4 images, 34 percent gives 2.03, so 2. In other
    // states, failed ones included, the total is reported.
    const uploaded = state === 'uploading' ? Math.floor((progress.percent / 67) * totalImages) : totalImages
    return {
      id: draftId(job),
      state,
      message: draftMessages[state],
      accountId,
      accountName,
      articleId,
      revisionId,
      totalImages,
      uploadedImages: uploaded,
    }
  }

  return [
    route({
      method: 'GET',
      path: '/v1/wechat-platform/accounts',
      handle: ({ user }) => ({
        accounts: accountsOf(user.id).map(({ id, name, withdrawn }) => ({
          accountId: id,
          name,
          officialState: withdrawn ? 'withdrawn' : 'authorized',
        })),
      }),
    }),
    route({
      method: 'DELETE',
      path: '/v1/wechat-platform/accounts/<account>',
      handle({ user, params }) {
        // The id contains a colon, which may arrive percent-encoded in the path.
        const id = decodeURIComponent(params.account)
        if (accounts.get(id)?.owner !== user.id) throw refusal(404, '公众号不存在')
        // Removes the row instead of marking it withdrawn, so a later authorization can't restore
        // this account and makes a new one.
        accounts.remove(id)
        return { detached: true }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/wechat-platform/authorizations',
      handle({ user }) {
        // Without a key, each request starts an authorization of its own.
        const job = jobs.create({ owner: user.id, kind: AUTHORIZATION, key: null, request: {}, paid: false })
        const url = new URL(`https://${outsideHosts.wechatPlatform}/cgi-bin/componentloginpage`)
        // URLSearchParams encodes the values, so the callback address with its own query stays a
        // single parameter.
        url.search = String(
          new URLSearchParams({
            component_appid: `wx${sha256(user.id).slice(0, 16)}`,
            pre_auth_code: `preauthcode@@@${newToken()}`,
            redirect_uri: `${productionApiOrigin}/v1/wechat-platform/callback?state=${newToken()}`,
            auth_type: '1',
          }),
        )
        const qrImage = `data:image/png;base64,${codePicture(job.id).toString('base64')}`
        return { ...authorizationView(job), url: url.href, qrImage }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/wechat-platform/authorizations/<id>',
      handle({ user, params }) {
        const job = jobs.get(user.id, params.id)
        // The lookup goes by job id whatever the kind, so the id of a draft job has to be refused
        // here.
        if (job.kind !== AUTHORIZATION) throw refusal(404, '授权不存在')
        return authorizationView(job)
      },
    }),
    route({
      method: 'POST',
      path: '/v1/wechat-platform/drafts',
      handle({ user, body }) {
        const key = String(body.requestKey)
        const earlier = jobs.byKey(user.id, key)
        // A repeated request gets the existing draft before the account and content are checked,
        // so it still works after the account was withdrawn.
        if (earlier) return draftView(earlier)
        const account = accounts.get(String(body.accountId))
        // Covers an unknown account, one of another user and a withdrawn one with the same answer.
        if (account?.owner !== user.id || account.withdrawn) throw refusal(422, '公众号授权已失效，请重新授权后同步')
        checkDraft(body)
        // accountName stands after the body, so the client can't set it. The draft keeps this name
        // even if the account is removed later.
        const request = { ...body, accountName: account.name }
        return draftView(jobs.create({ owner: user.id, kind: DRAFT, key, request, paid: false }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/wechat-platform/drafts/<sha>',
      handle: ({ user, params }) => draftView(draftOf(user.id, params.sha)),
    }),
    route({
      method: 'POST',
      path: '/v1/wechat-platform/drafts/<sha>/retry',
      // Conflict and missing are states of their own, so such a draft comes back unchanged, just
      // as a running or saved one does.
      handle({ user, params }) {
        const job = draftOf(user.id, params.sha)
        // Only a failed draft is restarted.
        return draftView(draftView(job).state === 'failed' ? jobs.restart(job) : job)
      },
    }),
    route({
      method: 'GET',
      path: '/~drafts',
      open: true,
      handle(call) {
        refusePages(call)
        return draftPage(draftBox.all())
      },
    }),
  ]
}

/** A page with all drafts as readers would see them, newest first. */
function draftPage(drafts: Draft[]): Reply {
  // toReversed returns a new array, so the caller's list keeps its order.
  const shown = drafts.toReversed().map(({ title, accountName, html, cover, images }) => {
    // Sources in the html are keys such as image-1 and become data URLs here. A key without a
    // picture leaves its attribute as it was.
    const body = html.replace(/src="(image-[^"]+)"/g, (whole, key) => (images[key] ? `src="${images[key]}"` : whole))
    return `<article><img src="${images[cover]}" alt=""><h1>${escapeHtml(title)}</h1><p>${escapeHtml(accountName)}</p>${body}</article>`
  })
  const style = `body { margin: 0; padding: 32px; display: flex; flex-wrap: wrap; gap: 32px; background: #eee; font: 15px sans-serif }
article { box-sizing: border-box; width: 375px; padding: 16px; background: #fff; align-self: start; overflow: hidden }
article img { max-width: 100% }
article > img { width: 100%; aspect-ratio: 2.35; object-fit: cover }
h1 { font-size: 22px } h1 + p { color: #888 }`
  const content = shown.join('') || '<p>草稿箱是空的'
  const page = `<!doctype html><meta charset="utf-8"><title>草稿箱</title><style>${style}</style>${content}`
  // An article's html goes into the page as markup, and default-src 'none' keeps scripts in it
  // from running. Pictures need data: because they are embedded, and the style element needs
  // 'unsafe-inline'.
  const headers = {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; img-src data:; style-src 'unsafe-inline'",
  }
  return new Reply(200, headers, () => [page])
}
