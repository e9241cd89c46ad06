/*
 * Draws the accounts to publish to, the code that authorizes one, and the publish jobs. The lists
 * read one snapshot of the state and pass clicks to the controller, so a change shows only with
 * the next snapshot. Adding an account and authorizing one again exclude each other: while one is
 * under way, the buttons of the other are disabled, and its own button turns into a retry. Both
 * lists share the placeholder for having no rows and the badge for states.
 */
import { QrCode, RefreshCw } from 'lucide-react'
import type { Ref } from 'react'
import { isSocialPlatform, type SocialAuthorization, socialPlatforms } from '#common/cloud/answers/social.ts'
import { Button, Checkbox, classes, Input, NativeSelect, onEnter, Spinner } from '#ui/kit/parts/index.ts'
import { platformName, SOCIAL_STATUS_LABELS } from '../platforms.ts'
import { isLocked, listsErrorOf, MOST_ACCOUNTS, type PublishSnapshot } from '../rules/state.ts'
import { isInProgress, isUsable } from '../social-client.ts'
import type { Publishing } from './use-publish-controller.ts'

/** The form for a new account, and the accounts to choose from. */
export function Accounts({ state, controller }: Publishing) {
  // `adding` and `reauthorizing` are null while no such authorization is open. `reauthorizing`
  // otherwise holds the reference of the account concerned, which is compared with each row below.
  const { accounts, selected, adding, reauthorizing } = state
  const locked = isLocked(state)
  // Platform and label are frozen while an authorization is open, so a retry goes with the same
  // values the first try had.
  const formLocked = locked || adding !== null || reauthorizing !== null
  // `adding` doesn't count here, unlike in `formLocked`: during an open authorization the fields
  // are disabled, but the button must stay usable for the retry. A label of spaces alone counts as
  // empty.
  const canAdd = !locked && !reauthorizing && state.label.trim() !== ''
  return (
    <section className="stack accounts" aria-label="发布账号">
      <h2>发布账号</h2>
      <div className="new-account">
        <NativeSelect
          aria-label="平台"
          value={state.platform}
          disabled={formLocked}
          onChange={({ target: { value } }) => isSocialPlatform(value) && controller.draft({ platform: value })}
        >
          {socialPlatforms.map(platform => (
            <option key={platform} value={platform}>
              {platformName(platform)}
            </option>
          ))}
        </NativeSelect>
        <Input
          aria-label="账号备注"
          placeholder="账号备注"
          maxLength={120}
          value={state.label}
          disabled={formLocked}
          onChange={({ target }) => controller.draft({ label: target.value })}
          onKeyDown={onEnter(() => void (canAdd && controller.add()))}
        />
        <Button
          variant={state.listed && accounts.length === 0 ? 'default' : 'secondary'}
          disabled={!canAdd}
          onClick={controller.add}
        >
          <QrCode className="icon" />
          {adding ? '重试同一授权' : '扫码添加账号'}
        </Button>
        {!formLocked && !canAdd && <p className="small quiet">填写账号备注后即可扫码添加</p>}
      </div>
      {accounts.length === 0 && <EmptyList state={state}>请先扫码添加发布账号。</EmptyList>}
      <ul>
        {accounts.map(account => {
          const { account_ref: ref, platform, display_name, name_source, status } = account
          // The limit holds back only accounts that aren't chosen yet. With `MOST_ACCOUNTS`
          // ticked, one of them can still be unticked to make room for another.
          const isChosen = selected.includes(ref)
          // The account being authorized again keeps its button even while its status is `busy`,
          // since a retry must remain possible. For the other accounts the button is off until
          // that authorization has ended, and an account that is `busy` for another reason can't
          // start one.
          const isRetry = reauthorizing === ref
          return (
            <li key={ref}>
              <Checkbox
                label={`${platformName(platform)} · ${display_name}${name_source === 'user_label' ? '（备注）' : ''}`}
                checked={isChosen}
                disabled={locked || !isUsable(account) || (!isChosen && selected.length >= MOST_ACCOUNTS)}
                onChange={() => controller.toggle(ref)}
              />
              <div className="beside small">
                <StatusBadge word={status} />
                <Button
                  variant="link"
                  disabled={locked || adding !== null || (!isRetry && (reauthorizing !== null || status === 'busy'))}
                  onClick={() => controller.reauthorize(ref)}
                >
                  {isRetry ? '重试同一授权' : '重新授权'}
                </Button>
              </div>
            </li>
          )
        })}
      </ul>
    </section>
  )
}

/**
 * Until there is a code, its frame shows the message, or a loading text if the message is empty
 * too. The status line below stays on the page in both cases, so that screen readers can announce
 * a change of its text.
 */
export const AuthorizationCode = ({ authorization: { qr, message } }: { authorization: SocialAuthorization }) => (
  <section className="authorization" aria-label="账号授权">
    <div className="code">{qr ? <img src={qr} alt="平台授权二维码" /> : <p>{message || '二维码加载中…'}</p>}</div>
    <p role="status">{message}</p>
  </section>
)

/** The publish jobs, as they were last read. */
export const Jobs = ({ state, controller, ref }: Publishing & { ref: Ref<HTMLElement> }) => (
  <section ref={ref} className="stack jobs" aria-label="发布任务">
    <header className="beside">
      <h2>发布任务</h2>
      <Button variant="ghost" size="sm" className="push" aria-disabled={state.busy} onClick={controller.reload}>
        <RefreshCw className="icon" />
        刷新结果
      </Button>
    </header>
    {state.jobs.length === 0 && <EmptyList state={state}>还没有发布任务。</EmptyList>}
    <ul>
      {state.jobs.map(job => (
        <li key={job.id}>
          <b>
            {platformName(job.platform)} · {job.title}
          </b>
          <div className="beside small">
            <StatusBadge word={job.stage && SOCIAL_STATUS_LABELS.has(job.stage) ? job.stage : job.status} />{' '}
            <span className="quiet">{job.message}</span>
            {isInProgress(job) && job.stage !== 'submitting' && (
              <Button variant="link" className="push" disabled={state.busy} onClick={() => controller.cancel(job.id)}>
                取消
              </Button>
            )}
          </div>
        </li>
      ))}
    </ul>
  </section>
)

/** The placeholder of an empty list. `children` is only shown once the cloud has confirmed that the list is empty. */
function EmptyList({ state, children }: { state: PublishSnapshot; children: string }) {
  const { listed, busy } = state
  // Once the list has been read, its text stays even during another reading, so refreshing an
  // empty list doesn't swap it for the spinner. Before the first reading, an idle state asks the
  // user to refresh, because nothing is known yet about whether there are rows.
  if (listed || !(busy || listsErrorOf(state)))
    return <p className="quiet">{listed ? children : '尚未读取，请点击“刷新结果”。'}</p>
  return (
    <p className="beside quiet" role="status">
      <Spinner />
      正在加载
    </p>
  )
}

/**
 * The keys are class names and the lists hold the states that get them: `failed` gives `danger`,
 * `queued` gives `now`. States of accounts and of jobs share this one table, because one badge
 * serves both. A state in none of the lists finds no entry, and its badge has no tone. A new state
 * needs a place here for its colour and one in `SOCIAL_STATUS_LABELS` for its words.
 */
const tones = {
  done: ['ready', 'succeeded'],
  now: ['busy', 'queued', 'running', 'submitting', 'needs_review'],
  danger: ['login_required', 'verification_required', 'failed'],
}

/** The state of an account or a job; an unknown state is shown as it is. */
const StatusBadge = ({ word }: { word: string }) => (
  <span className={classes('badge', Object.entries(tones).find(([, words]) => words.includes(word))?.[0])}>
    {SOCIAL_STATUS_LABELS.get(word) ?? word}
  </span>
)
