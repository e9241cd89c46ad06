/*
 * Shows the team's name and owner, and lets the owner rename, transfer or close the team through
 * three dialogs. One dialog state decides which is open, so two can't overlap. Renaming goes
 * through the team hook passed in, while transfer and close go through useTeamOperation, which
 * reports success back so that the dialog closes before the parent hears of it. The busy flag of
 * one disables the page's buttons during a request.
 */
import { useState } from 'react'
import type { TeamOperation, TeamSettings } from '#common/channels/team.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Field, Input, NativeSelect, onEnter } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { TeamDialog } from '../team-dialog.tsx'
import { UNCONFIRMED, useTeamOperation } from './use-team-operation.ts'
import type { useTeamSettings } from './use-team-settings.ts'

/**
 * Serves both as the input's limit and as the total in the counter: a name of 4 characters shows
 * 4/30.
 */
const MOST_NAME = 30

type TeamInformationProps = {
  settings: TeamSettings
  team: ReturnType<typeof useTeamSettings>
  one: ReturnType<typeof useAlone>
  onFinished(action: TeamOperation['action']): void
}

/** What the team is called, whose it is, and the two ways out. */
export function TeamInformation({ settings, team, one, onFinished }: TeamInformationProps) {
  const { name, owner, is_owner, items, revision } = settings
  const { user } = useSession()
  const { busy } = one
  // 'transfer' and 'close' are spelled like the operation's actions on purpose of the comparison
  // in operation(); 'name' has no such action.
  const [dialog, setDialog] = useState<'name' | 'transfer' | 'close' | null>(null)
  const [typed, setTyped] = useState('')
  const [member, setMember] = useState('')
  const close = () => setDialog(null)
  const { unclear, run } = useTeamOperation({
    one,
    readAgain: team.readAgain,
    // Closing comes first, because the parent may replace this whole section once it learns of the
    // success.
    onFinished(action) {
      close()
      onFinished(action)
    },
  })

  // The dialog closes just when rename reports success. Otherwise it stays open with the typed
  // text, so the user can try again.
  async function saveName() {
    if (!typed.trim()) return void toast.error('请输入团队名称')
    if (await team.rename(typed.trim())) close()
  }
  // A transfer needs a chosen member, except when the outcome is unclear: then run looks up the
  // request already sent, and the operation built here is not sent. The revision is that of the
  // settings on screen.
  function operate(action: TeamOperation['action']) {
    if (action === 'transfer' && !member && !unclear) return void toast.error('请选择接收管理员的成员')
    void run(action === 'transfer' ? { revision, action, member_id: member } : { revision, action, member_id: '' })
  }
  // Gives both irreversible actions the same dialog behaviour. An unclear outcome locks the fields
  // and the way out but leaves the main button ready, now labelled as a lookup, since that press
  // is how the user gets the dialog free.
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
                // Refilled on each opening, so a draft abandoned earlier doesn't come back in
                // place of the current name.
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
                  // Cleared on each opening, so that a member picked in a cancelled transfer can't
                  // be submitted unnoticed.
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
        <Field label="转让给">
          <NativeSelect aria-label="新的超级管理员" value={member} onChange={event => setMember(event.target.value)}>
            <Options
              first="请选择新的超级管理员"
              options={items.flatMap(({ id, name, user_id }) => (user_id === user?.id ? [] : [[id, name] as const]))}
            />
          </NativeSelect>
        </Field>
      </TeamDialog>
      <TeamDialog title="注销团队" destructive {...operation('close', '确认注销')}>
        <p>团队注销后无法再进入，确认注销吗？</p>
      </TeamDialog>
    </>
  )
}
