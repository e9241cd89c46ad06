/*
 * Shows the team's name and owner and carries out renaming, transfer and closing. The component
 * picks one dialog at a time and turns a confirmation into a rename or an operation. The hook
 * below sends an operation once under a key, and as long as its outcome is unclear, a further
 * press asks about that key instead of sending again. Success closes the dialog and informs the
 * parent; a known failure shows a toast and reads the settings again.
 */
import { useEffect, useRef, useState } from 'react'
import type { TeamOperation, TeamOperationAnswer, TeamSettings } from '#common/channels/team.ts'
import { statusOf } from '#common/failure.ts'
import { useMembersApart } from '#ui/console/shared/namesakes.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { CustomerRequestError, customerRequest } from '#ui/console/shared/requests/request.ts'
import { usePendingRequest } from '#ui/console/shared/requests/use-pending-request.ts'
import { NAMESAKE_NOTE, namesakesIn } from '#ui/kit/namesakes.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Field, Input, NativeSelect, onEnter } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { TeamDialog } from './team-dialog.tsx'
import type { useTeamSettings } from './use-team-settings.ts'

const MOST_NAME = 30

type TeamInformationProps = {
  settings: TeamSettings
  team: ReturnType<typeof useTeamSettings>
  mutex: ReturnType<typeof useAlone>
  onFinished(action: TeamOperation['action']): void
}

/** The team's name and owner, and the actions to transfer or close it. */
export function TeamInformation({ settings, team, mutex, onFinished }: TeamInformationProps) {
  const { name, owner, is_owner, items, revision } = settings
  const { user } = useSession()
  const { busy } = mutex
  // The signed-in user is removed first, so the owner isn't offered as recipient and the namesake
  // hint counts just the people in the list.
  const others = useMembersApart(items.filter(({ user_id }) => user_id !== user?.id))
  const [dialog, setDialog] = useState<'name' | 'transfer' | 'close' | null>(null)
  const [typed, setTyped] = useState('')
  // Holds the id of an entry in items, not its user_id; this is what goes out as member_id.
  const [member, setMember] = useState('')
  const close = () => setDialog(null)
  const { unclear, run } = useTeamOperation({
    mutex,
    readAgain: team.readAgain,
    onFinished(action) {
      close()
      onFinished(action)
    },
  })

  async function saveName() {
    if (!typed.trim()) return void toast.error('请输入团队名称')
    if (await team.rename(typed.trim())) close()
  }
  function operate(action: TeamOperation['action']) {
    // With an unclear outcome the check is skipped: the press is then a lookup of the earlier
    // request and must not be stopped by an empty selection.
    if (action === 'transfer' && !member && !unclear) return void toast.error('请选择接收管理员的成员')
    void run(action === 'transfer' ? { revision, action, member_id: member } : { revision, action, member_id: '' })
  }
  // Props shared by the transfer and close dialogs. busy is also part of locked, but unclear alone
  // keeps the dialog locked after the request has returned.
  const operation = (action: TeamOperation['action'], confirm: string) => ({
    open: dialog === action,
    busy,
    locked: busy || unclear,
    unclear: unclear ? UNCONFIRMED : '',
    confirm: unclear ? '查询原请求' : confirm,
    ready: true,
    onConfirm: () => operate(action),
    onClose: close,
  })

  return (
    <>
      <section className="stack part" aria-label="基本信息">
        <h2>基本信息</h2>
        <dl className="facts">
          <dt>团队名称</dt>
          <dd>
            <span className="cut">{name}</span>
            <Button
              variant="outline"
              size="sm"
              disabled={busy || !is_owner}
              onClick={() => {
                setTyped(name)
                setDialog('name')
              }}
            >
              编辑
            </Button>
          </dd>
          <dt>超级管理员</dt>
          <dd>
            <span>
              {owner.name || '—'}
              {owner.user_id === user?.id && ' (你)'}
            </span>
            <span className="quiet">{owner.phone}</span>
            {is_owner && (
              <Button
                variant="outline"
                size="sm"
                disabled={busy}
                onClick={() => {
                  setMember('')
                  setDialog('transfer')
                }}
              >
                转让
              </Button>
            )}
          </dd>
        </dl>
      </section>
      {is_owner && (
        <section className="stack part" aria-label="注销团队">
          <h2>注销团队</h2>
          <p className="quiet">注销后团队内所有成员都将无法再进入工作台，该操作不可撤销。</p>
          <Button variant="destructive" className="start" disabled={busy} onClick={() => setDialog('close')}>
            注销团队
          </Button>
        </section>
      )}

      <TeamDialog
        open={dialog === 'name'}
        title="修改团队名称"
        locked={busy}
        busy={busy}
        unclear=""
        confirm="确定"
        ready={!team.unknown}
        onConfirm={() => void saveName()}
        onClose={close}
      >
        <Field label="团队名称" hint={`${typed.length}/${MOST_NAME}`}>
          <Input
            placeholder="请输入团队名称"
            maxLength={MOST_NAME}
            value={typed}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={onEnter(() => void saveName())}
          />
        </Field>
      </TeamDialog>
      <TeamDialog title="转让团队" {...operation('transfer', '确定')}>
        <p>一个企业只有1个超级管理员，转让后你的角色权限将变成「普通用户」</p>
        <p>{`当前超级管理员：${owner.name} ${owner.phone}`}</p>
        <Field label="转让给" hint={namesakesIn(others).length > 0 ? NAMESAKE_NOTE : undefined}>
          <NativeSelect aria-label="新的超级管理员" value={member} onChange={event => setMember(event.target.value)}>
            <Options first="请选择新的超级管理员" options={others.map(({ id, name }) => [id, name])} />
          </NativeSelect>
        </Field>
      </TeamDialog>
      <TeamDialog title="注销团队" destructive {...operation('close', '确认注销')}>
        <p>团队注销后无法再进入，确认注销吗？</p>
      </TeamDialog>
    </>
  )
}

/**
 * Used as dialog text, as the error message and in the comparison that picks the toast kind, so
 * all three have to share this constant.
 */
const UNCONFIRMED = '操作结果尚未确认，请查询原请求。'

/** Throws while the operation hasn't ended, which makes its outcome unclear and blocks other operations. */
function ended(answer: TeamOperationAnswer): TeamOperationAnswer {
  // 'failed' and 'cancelled' are returned too, since they are final. It is left to run to tell
  // them from 'succeeded'.
  if (['succeeded', 'failed', 'cancelled'].includes(answer.status)) return answer
  throw new CustomerRequestError(UNCONFIRMED, 0)
}

/** Transfers or closes the team. As this can't be undone, the request is sent once and then only looked up. */
function useTeamOperation({
  mutex,
  readAgain,
  onFinished,
}: {
  mutex: ReturnType<typeof useAlone>
  readAgain(): Promise<unknown>
  onFinished(action: TeamOperation['action']): void
}) {
  const refresh = useConsoleRefresh()
  const request = usePendingRequest<TeamOperation, TeamOperationAnswer>({
    rule: 'with time-out',
    // The key sent along with the POST is the same one that find puts in the path, which is how a
    // later lookup reaches this very operation.
    send: async (body, key) => ended(await customerRequest('POST', '/team/operations', body, key)),
    async find(key) {
      try {
        return ended(await customerRequest('GET', `/team/operations/${key}`))
      } catch (error) {
        // The request never arrived. The dialog is unlocked, and the toast says why.
        if (statusOf(error) === 404) toastFailure(error)
        // Rethrown after the toast as well, so that the pending request learns that the lookup
        // failed and doesn't take it for an answer.
        throw error
      }
    },
  })

  // After a transfer the page may be unmounted before the user can look up the outcome. It is then looked up once
  // automatically.
  const left = useRef(false)
  /** Sends the operation, or looks up the pending one. */
  const run = (operation: TeamOperation) =>
    mutex.alone(async () => {
      // A pending body takes precedence over the argument, and is read before the await. If a
      // transfer is pending, its success is reported as a transfer, whatever was passed in.
      const { action } = request.body ?? operation
      let outcome = await (request.unclear ? request.query() : request.send(operation))
      // Covers leaving the page during the send. The cleanup below ran while nothing was unclear
      // yet and so asked nothing; the lookup has to happen here.
      if (outcome.state === 'unclear' && left.current) outcome = await request.query()
      if (outcome.state === 'done' && outcome.value.status === 'succeeded') {
        onFinished(action)
        // Not awaited: the success has already been reported and doesn't depend on the refresh.
        void refresh()
        return
      }
      if (outcome.state === 'changed') return
      if (outcome.state === 'unclear') {
        // The message from ended() means the operation is still under way, which is information;
        // another message is shown as an error. Returning here leaves the dialog locked for the
        // next lookup.
        toast[outcome.message === UNCONFIRMED ? 'info' : 'error'](outcome.message)
        return
      }
      // 'succeeded' has returned above, so a done outcome is 'failed' or 'cancelled' at this
      // point.
      if (outcome.state === 'done') toast.error('操作失败')
      if (outcome.state === 'refused') toast.error(outcome.message)
      // The user may try again from here, and the next operation carries the revision of the
      // settings, so they are read anew. After unmounting there is no page left to update.
      if (!left.current) await readAgain()
    })

  // The effect below runs with empty dependencies and would otherwise keep the request of the
  // first render, where nothing is pending. Going through useLatest lets its cleanup see the
  // current one.
  const ask = useLatest(() => {
    const { unclear, body } = request
    if (unclear && body) void run(body)
  })
  useEffect(() => {
    // Set back on mount because React's Strict Mode runs the cleanup and the effect once more in
    // development; left would otherwise stay true on a page that is still there.
    left.current = false
    return () => {
      left.current = true
      ask.current()
    }
  }, [])

  return { unclear: request.unclear, run }
}
