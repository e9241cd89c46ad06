/*
 * Holds the forms for adding or editing a member and for adding a group. Each dialog keeps its
 * input in local state, hands trimmed values to submit, and calls onSaved when the request is
 * done. Both take the mutex from the caller and show its busy state in the confirm button. Initial
 * values are read only on mounting, so the caller has to mount a dialog anew, for example with a
 * new key, to get a fresh form.
 */
import { useState } from 'react'
import { OWNER, type Role, type TeamGroup, type TeamMember } from '#common/channels/team.ts'
import { isMobileNumber, typedMobileNumber } from '#common/mobile-number.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { useOpenedRequest } from '#ui/console/shared/requests/use-record-writes.ts'
import { Field, Input, NativeSelect, onEnter } from '#ui/kit/parts/index.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { TeamDialog } from './team-dialog.tsx'

type MemberDialogProps = {
  /**
   * Closing by this flag alone keeps the component mounted, and with it whatever was typed.
   */
  open: boolean
  /** Null creates a new member. */
  member: TeamMember | null
  groups: readonly TeamGroup[]
  roles: readonly Role[]
  /**
   * Belongs to the caller, so that several dialogs can share one.
   */
  mutex: ReturnType<typeof useAlone>
  onClose(): void
  onSaved(): void
}

/**
 * An empty role_id means that no role has been chosen yet and blocks saving. An empty group_id is
 * allowed and stands for no group.
 */
type MemberForm = Pick<TeamMember, 'name' | 'nickname' | 'role_id' | 'group_id' | 'phone'>

/**
 * Adds a member if there is none, otherwise edits the given one. The phone number can be entered
 * only when adding.
 */
export function MemberDialog({ open, member, groups, roles, mutex, onClose, onSaved }: MemberDialogProps) {
  // Runs once per mount, so a later change of member or roles doesn't reach the form. A new member
  // starts with the role marked as default; if no role is marked, role_id stays empty and the user
  // has to choose.
  const [form, setForm] = useState<MemberForm>(() => ({
    name: member?.name ?? '',
    nickname: member?.nickname ?? '',
    phone: member?.phone ?? '',
    role_id: member?.role_id ?? roles.find(({ default_member_role }) => default_member_role)?.id ?? '',
    group_id: member?.group_id ?? '',
  }))
  const { unclear, locked, submit } = useOpenedRequest<MemberForm, unknown>({
    rule: 'standard',
    mutex,
    // The phone number is taken out of the body, because only the request that adds a member
    // carries it.
    send({ phone, ...body }, key) {
      if (!member) return customerRequest('POST', '/team/members', { ...body, phone }, key)
      // Sends the version the dialog was opened with instead of a key, so the server can tell
      // whether the member has changed since then.
      return customerRequest('PUT', `/team/members/${member.id}`, { ...body, expected_version: member.version })
    },
    onDone: onSaved,
  })
  // Builds on the form of the current render. Two calls in the same event would lose the first
  // part, so fields that change together belong in one call.
  const change = (part: Partial<MemberForm>) => setForm({ ...form, ...part })
  // Props shared by the two plain text fields. Spaces are kept while typing and trimmed only on
  // submitting.
  const text = (field: 'name' | 'nickname') => ({
    maxLength: 50,
    value: form[field],
    onChange: (event: { target: { value: string } }) => change({ [field]: event.target.value }),
  })
  // The owner's role can't be changed: the select is disabled, and the OWNER role is offered as an
  // option only here, so that the select has something to show.
  const isOwner = member?.immutable_identity === true
  // The phone number is checked only for a new member. For an existing one the field is disabled,
  // so a number that fails the check could never be corrected and would block every save.
  const ready = form.name.trim() !== '' && form.role_id !== '' && (member !== null || isMobileNumber(form.phone))

  return (
    <TeamDialog
      open={open}
      locked={locked}
      ready={ready}
      onClose={onClose}
      title={member ? '编辑客服' : '添加客服'}
      busy={mutex.busy}
      unclear={unclear ? '回执未确认，请重试原保存请求。' : ''}
      confirm={mutex.busy ? '保存中…' : member ? '保存' : '添加'}
      onConfirm={() => void submit({ ...form, name: form.name.trim(), nickname: form.nickname.trim() })}
    >
      <Field label="姓名 *">
        <Input placeholder="请输入姓名" {...text('name')} />
      </Field>
      <Field label="手机号 *">
        <Input
          inputMode="numeric"
          placeholder="请输入手机号"
          value={form.phone}
          disabled={member !== null}
          // No `maxLength`: it would cut pasted numbers with spaces or a country code.
          onChange={event => change({ phone: typedMobileNumber(event.target.value) })}
        />
      </Field>
      <Field label="昵称">
        <Input placeholder="请输入昵称" {...text('nickname')} />
      </Field>
      <Field label="分组">
        <NativeSelect value={form.group_id} onChange={event => change({ group_id: event.target.value })}>
          <Options first="选择分组" options={groups.map(({ id, name }) => [id, name])} />
        </NativeSelect>
      </Field>
      <Field label="角色">
        <NativeSelect
          value={form.role_id}
          disabled={isOwner}
          onChange={event => change({ role_id: event.target.value })}
        >
          {form.role_id === '' && <option value="">请选择角色</option>}
          <Options options={roles.flatMap(({ id, name }) => (id === OWNER && !isOwner ? [] : [[id, name] as const]))} />
        </NativeSelect>
      </Field>
    </TeamDialog>
  )
}

type GroupDialogProps = { open: boolean; mutex: ReturnType<typeof useAlone>; onClose(): void; onSaved(): void }

/**
 * Adds a group by name. There is no editing here, so the form starts empty on each mount.
 */
export function GroupDialog({ open, mutex, onClose, onSaved }: GroupDialogProps) {
  const [name, setName] = useState('')
  const { unclear, locked, submit } = useOpenedRequest<{ name: string }, unknown>({
    rule: 'standard',
    mutex,
    // The key goes along with the POST, since a new group has no version to compare.
    send: (body, key) => customerRequest('POST', '/team/groups', body, key),
    onDone: onSaved,
  })
  const ready = name.trim() !== ''
  // Checks ready again, because the Enter key calls this directly and not through the confirm
  // button.
  const save = () => ready && void submit({ name: name.trim() })
  return (
    <TeamDialog
      open={open}
      locked={locked}
      ready={ready}
      onClose={onClose}
      title="添加分组"
      busy={mutex.busy}
      unclear={unclear ? '回执未确认，请重试原添加请求。' : ''}
      confirm={mutex.busy ? '添加中…' : '添加'}
      onConfirm={save}
    >
      <Field label="分组名称">
        <Input
          placeholder="请输入分组名称"
          maxLength={50}
          value={name}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(save)}
        />
      </Field>
    </TeamDialog>
  )
}
