/*
 * Turns the chosen accounts and the drafts for each platform into one publish request, has the
 * user confirm it, and sends it. Control runs from toggle through review, which stores a copy of
 * the request as the confirmation, to publish, which does nothing without one. Requests and their
 * keys are kept in the registry under a text of their content, so that the same content goes out
 * under the same key. A pending request takes precedence over the present selection and drafts.
 */
import { codePointLength, isId } from '#common/checks.ts'
import { type PublishRequest, socialPlatforms } from '#common/cloud/answers/social.ts'
import { firstCodePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { checkPlatformMetadata, platformName } from '../platforms.ts'
import { isUsable } from '../social-client.ts'
import { type Core, definiteRepeatFailure, definiteSocialFailure, type IsCurrent } from './core.ts'
import { copyMetadata, type Drafts } from './drafts.ts'
import { isLocked, MOST_ACCOUNTS, type PublishSnapshot } from './state.ts'

/** Of the request's own title. Each platform's title has its own limit. */
const TITLE_LENGTH = 20
const DESCRIPTION_LENGTH = 1000
const NOTHING_SENT = '同样的内容已提交给这些账号，没有再次发布。请只选择没有成功的账号；仍未发布时，再修改标题或摘要。'

/** The canonical text of a request, by which the same publish is recognised. */
const canonicalText = (body: PublishRequest) => JSON.stringify({ ...body, account_refs: [...body.account_refs].sort() })

const isListedUsable = ({ accounts }: PublishSnapshot, ref: string) =>
  accounts.some(account => account.account_ref === ref && isUsable(account))

type Refusal = Pick<PublishSnapshot, 'error' | 'errorAbout'>

/** The request for the present selection and drafts, or why there can't be one. */
function newBody({ accounts, selected, metadataDrafts }: PublishSnapshot, assetId = ''): PublishRequest | Refusal {
  const chosen = accounts.filter(({ account_ref }) => selected.includes(account_ref))
  // One draft for each platform, however many of its accounts are chosen, in the order of
  // socialPlatforms rather than of selection. The first also supplies the general title,
  // description and tags.
  const drafts = socialPlatforms
    .filter(platform => chosen.some(account => account.platform === platform))
    .flatMap(platform => metadataDrafts.find(draft => draft.platform === platform) ?? [])
  for (const draft of drafts) {
    const faults = checkPlatformMetadata(draft)
    if (faults.length > 0)
      return { error: `${platformName(draft.platform)}：${faults.join('；')}`, errorAbout: draft.platform }
  }
  // Without a video there are no drafts either: then the missing video is reported.
  if (assetId && chosen.some(account => !drafts.some(draft => draft.platform === account.platform)))
    return { error: '请填写所有已选平台的发布内容' }
  const { title = '', summary = '', keywords = [] } = drafts[0] ?? {}
  // Takes every selected reference, even one that has left the list, so that faultOf can refuse
  // it. A title of 25 code points is cut to 20 here, while platform_metadata keeps all 25. The
  // summary isn't cut, so faultOf checks its length.
  return {
    asset_id: assetId,
    account_refs: [...selected],
    title: firstCodePoints(title.trim(), TITLE_LENGTH),
    description: summary,
    tags: [...keywords],
    platform_metadata: drafts.map(copyMetadata),
  }
}

function faultOf({ asset_id, title, description, account_refs }: PublishRequest, state: PublishSnapshot) {
  if (!isId(asset_id)) return '请先生成成片'
  if (!title.trim() || codePointLength(title) > TITLE_LENGTH || codePointLength(description) > DESCRIPTION_LENGTH)
    return '请核对标题和正文长度'
  if (account_refs.length === 0 || account_refs.length > MOST_ACCOUNTS) return '请选择 1–4 个发布账号'
  // A pending request is repeated unchanged, so its accounts needn't be listed as usable now.
  if (!state.pending && !account_refs.every(ref => isListedUsable(state, ref))) return '发布账号状态已变化，请重新核对'
  return ''
}

/** Selects accounts, asks for a confirmation, and publishes. */
export function createPublishing(core: Core, drafts: Drafts) {
  const { client, registry, read, set } = core

  function select(selected: string[]): void {
    // Remembered by asset, so that setAsset can restore the choice when the user returns to this
    // video.
    registry.selections.set(drafts.video().assetId ?? '', selected)
    set({ selected, error: '' })
  }

  return {
    toggle(accountRef: string): void {
      const { selected } = read()
      if (isLocked(read()) || !isListedUsable(read(), accountRef)) return
      if (selected.includes(accountRef)) select(selected.filter(ref => ref !== accountRef))
      else if (selected.length >= MOST_ACCOUNTS) set({ error: '一次最多选择 4 个发布账号' })
      else select([...selected, accountRef])
    },

    review() {
      const state = read()
      if (state.busy) return
      const body = state.pending?.body ?? newBody(state, drafts.video().assetId)
      // Only a refusal has an error key. Its errorAbout lets the drafts clear the message once
      // that platform's draft is valid.
      if ('error' in body) return set(body)
      const error = faultOf(body, state)
      if (error) return set({ error })
      // An AI answer still on its way becomes unwanted, so it can't change the drafts while the
      // user confirms them.
      drafts.invalidateRequest()
      set({ confirmation: structuredClone(body), error: '' })
    },

    back(): void {
      if (!read().busy) set({ confirmation: null })
    },

    async publish(isCurrent: IsCurrent): Promise<void> {
      const { confirmation, pending } = read()
      if (!confirmation) return
      // The account references are sorted in this text, so ['b', 'a'] finds the request stored for
      // ['a', 'b'] and reuses its key.
      const known = pending ?? registry.requests.get(canonicalText(confirmation))
      const request = known ?? { key: core.newKey(), body: structuredClone(confirmation) }
      // Read before sending: the assignment after success must not make a first publish look like
      // a repeat.
      const { body, taken } = request
      // Stored before sending, so that an attempt that fails can find its key again.
      registry.requests.set(canonicalText(body), request)
      drafts.show({ pending: structuredClone(request), listed: false })
      const send = (key: string) => client.publish(structuredClone(body), key)
      // A request that is still pending here was sent before.
      const isDefinite = pending ? definiteRepeatFailure : definiteSocialFailure
      try {
        if (await core.sendOnce('pending', { body }, send, isDefinite)) {
          request.taken = true
          registry.selections.delete(body.asset_id)
          // With another text, still chosen accounts would get the same film again.
          set({ selected: [], ...(taken && { error: NOTHING_SENT }) })
        }
      } finally {
        // Runs after a throw too. While the request is still pending, its drafts and confirmation
        // stay; otherwise the video's own drafts return.
        if (isCurrent() && !read().pending) drafts.showRecord({ confirmation: null, assetChanged: false })
      }
      await core.reload(isCurrent, 'published')
    },
  }
}
