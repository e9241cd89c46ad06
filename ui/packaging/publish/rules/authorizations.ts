/*
 * Takes an account's authorization from the first request to its end. Each answer goes through
 * show(), which stores it and polls while it is in progress; success removes it and reloads the
 * lists. Requests without a clear answer stay in the state as adding, reauthorizing or refreshing,
 * which lets them be repeated and lets a cancel find out first what they started.
 */
import type { SocialAuthorization } from '#common/cloud/answers/social.ts'
import { cleanBridgeError, Failure } from '#common/failure.ts'
import { isInProgress } from '../social-client.ts'
import { authorizationGone, type Core, definiteSocialFailure, type IsCurrent, PAUSE_AFTER_FAILURE_MS } from './core.ts'

const POLL_MS = 1500

/** Adds accounts by a QR code that the user scans. */
export function createAuthorizations(core: Core) {
  const { client, timer, read, set } = core
  // Rises with each stopPoll. A poll compares it with the value it began with, because clearing
  // the timer can't recall a request that is already on its way.
  let polls = 0
  let handle: unknown

  function stopPoll(): void {
    polls++
    if (handle !== undefined) timer.clear(handle)
    handle = undefined
  }

  // Ends the earlier poll before it plans another, so two chains never run side by side. As poll()
  // comes back here with each unfinished answer, the pause of 1500 ms runs from the answer, not
  // from the request.
  function show(authorization: SocialAuthorization): void {
    stopPoll()
    set({ authorization })
    if (read().open && isInProgress(authorization)) pollLater(authorization.id, POLL_MS)
  }

  function pollLater(id: string, ms: number): void {
    const isCurrent = core.begin()
    const begun = polls
    // Asked before the request, after it and after a failure, since the dialog may close or show
    // another authorization during each wait.
    const isWanted = () => isCurrent() && polls === begun && read().open && read().authorization?.id === id
    async function poll() {
      if (!isWanted()) return
      try {
        const authorization = await client.authorization(id)
        if (!isWanted()) return
        // Clears an error left by an earlier poll only; errors about other things stay on the
        // screen.
        if (read().errorAbout === 'poll') set({ error: '' })
        if (authorization.status !== 'succeeded') return show(authorization)
        stopPoll()
        set({ authorization: null, error: '' })
        await core.reload(isCurrent, 'bound')
      } catch (error) {
        if (!isWanted()) return
        set({ error: cleanBridgeError(error, '授权查询失败，请刷新'), errorAbout: 'poll' })
        // Unless the authorization is gone, a failure only delays the next attempt, and the QR
        // code stays.
        if (!authorizationGone(error)) return pollLater(id, PAUSE_AFTER_FAILURE_MS)
        stopPoll()
        set({ authorization: null, refreshing: null })
      }
    }
    handle = timer.set(() => void poll(), ms)
  }

  // While a refresh is unanswered, the code on the screen may already have been replaced, so it
  // isn't polled.
  function resumePoll(): void {
    const { authorization, refreshing } = read()
    if (authorization && !refreshing) show(authorization)
  }

  async function sendAdd() {
    // A stored request wins over the form's present fields: a repeat must carry the same platform
    // and label as the request it repeats.
    const { platform, label } = read().adding ?? { platform: read().platform, label: read().label.trim() }
    if (!label) throw new Failure('请填写账号备注')
    return (await core.sendOnce('adding', { platform, label }, key => client.add(platform, label, key)))?.value
  }

  /** Needs no idempotency key: the account's reference identifies the request. */
  async function sendReauthorization(accountRef: string, isCurrent: IsCurrent) {
    // Set before the request and cleared by an answer or a definite failure. After an unclear one
    // it stays, which blocks other accounts until this one is settled.
    set({ reauthorizing: accountRef })
    try {
      const authorization = await client.reauthorize(accountRef)
      if (!isCurrent()) return undefined
      set({ reauthorizing: null })
      return authorization
    } catch (error) {
      if (isCurrent() && definiteSocialFailure(error)) set({ reauthorizing: null })
      throw error
    }
  }

  async function sendRefresh(id: string) {
    try {
      return (await core.sendOnce('refreshing', { id }, key => client.refresh(id, key)))?.value
    } catch (error) {
      if (authorizationGone(error)) set({ authorization: null })
      throw error
    }
  }

  /**
   * Cancels the authorization in the cloud. Requests with an unknown outcome are sent again first, to find what they
   * may have started.
   */
  async function cancel(isCurrent: IsCurrent): Promise<void> {
    const { adding, reauthorizing, refreshing } = read()
    const outstanding = [
      adding && sendAdd,
      reauthorizing !== null && (() => sendReauthorization(reauthorizing, isCurrent)),
      refreshing && (() => sendRefresh(refreshing.id)),
    ]
    // Runs one request after another. A definite failure has started nothing that needs cancelling
    // and is passed over; an unclear one ends the whole cancel with its error.
    for (const send of outstanding) {
      if (!send) continue
      const authorization = await send().catch(error => {
        if (!definiteSocialFailure(error)) throw error
      })
      if (!isCurrent()) return
      if (authorization) set({ authorization })
    }
    // Read again, because the loop may have stored an authorization that the repeats brought to
    // light.
    const { authorization } = read()
    if (authorization && isInProgress(authorization))
      await client.cancelAuthorization(authorization.id).catch(error => {
        // One that is already gone counts as cancelled.
        if (!authorizationGone(error)) throw error
      })
    if (isCurrent()) set({ authorization: null, refreshing: null })
  }

  /** While it can't be cancelled, its QR code stays on the screen, and the user may still scan it. */
  async function end(isCurrent: IsCurrent): Promise<void> {
    // Polling stops first, so that no late answer puts the code back during the cancel.
    stopPoll()
    try {
      await cancel(isCurrent)
    } catch (error) {
      if (isCurrent()) resumePoll()
      throw error
    }
  }

  const showAnswer = (authorization?: SocialAuthorization) => authorization && show(authorization)

  return {
    stopPoll,
    end,
    resumePoll,

    async add(): Promise<void> {
      const { pending, reauthorizing, authorization } = read()
      // An unanswered add doesn't stand in the way, since sendAdd then repeats it.
      if (!pending && !reauthorizing && !authorization) showAnswer(await sendAdd())
    },

    async reauthorize(accountRef: string, isCurrent: IsCurrent): Promise<void> {
      const { pending, adding, authorization, reauthorizing } = read()
      // The same account may be tried again to settle an unclear request, but another one has to
      // wait.
      if (pending || adding || authorization || (reauthorizing && reauthorizing !== accountRef)) return
      showAnswer(await sendReauthorization(accountRef, isCurrent))
    },

    async refresh(): Promise<void> {
      const { authorization, refreshing } = read()
      if (!authorization) return
      stopPoll()
      try {
        // An unanswered refresh is repeated with the id it was first sent for.
        showAnswer(await sendRefresh((refreshing ?? authorization).id))
      } catch (error) {
        // After a definite failure the old code is shown and polled again. After an unclear one
        // polling stays off, as the cloud may have replaced the code.
        if (definiteSocialFailure(error) && !authorizationGone(error)) show(authorization)
        throw error
      }
    },
  }
}
