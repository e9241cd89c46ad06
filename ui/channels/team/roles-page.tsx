/*
 * Loads the roles and lets the user create, rename and edit them one at a time. The selected role
 * is copied into a draft, which the fields change and which is written together with the name. All
 * writes pass through one save function that runs alone and, after an unclear outcome, asks for
 * the result of the earlier request before anything new can be sent. Changes of the selection go
 * through the editor guard, which knows about unsaved work from the state registered here.
 */
import { useQuery } from '@tanstack/react-query'
import { Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import { defaultRoleData, type Role, type RoleData, type RolesAnswer } from '#common/channels/team.ts'
import { useEditorGuard, useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { toastRefusal } from '#ui/console/shared/requests/refused-form.ts'
import { customerRequest, isOutdated, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { usePendingRequest } from '#ui/console/shared/requests/use-pending-request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  FailedFace,
  Field,
  Input,
  LoadingFace,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  onEnter,
  PageHead,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { RoleFields } from './role-fields.tsx'
import './team.css'

/**
 * The cache key is the same for each caller, so pages that use this share one answer. Without
 * retries an error shows up after the first failure, and the callers offer a button to try again.
 * Passing false holds the request back.
 */
export const useRoles = (enabled = true) =>
  useQuery({
    queryKey: consoleKey('roles'),
    queryFn: () => customerRequest('GET', '/roles'),
    enabled,
    retry: false,
  })

/** Manages roles and their permissions. */
export function RolesPage() {
  const { data, error, refetch } = useRoles()
  // Data is checked before the error, so a refresh that fails later doesn't take away the editor
  // and its draft.
  if (!data) {
    if (!error) return <LoadingFace label="正在加载角色权限…" />
    return <FailedFace title="角色权限没有加载出来" text={error.message} onRetry={() => void refetch()} />
  }
  // Mounted only with an answer at hand, because the initial selection is read from it once.
  return <Roles answer={data} refetch={refetch} />
}

/**
 * With an existing role this is an update that is checked by version, and the key is not used.
 * Without one it creates a role, and the key identifies the request.
 */
type RoleWrite = { name: string; data: RoleData; existing?: Pick<Role, 'id' | 'version'>; key: string }

function Roles({ answer, refetch }: { answer: RolesAnswer; refetch(): Promise<unknown> }) {
  const { navigate } = useEditorGuard()
  // Undefined if there are no roles. Then no role is shown on the right, but one can still be
  // created.
  const [selected, setSelected] = useState(answer.items[0]?.id)
  const [naming, setNaming] = useState<Naming | null>(null)
  const draft = useRecordDraft<Role, { data: RoleData }>({
    stored: answer.items.find(({ id }) => id === selected),
    // Without a role the draft still needs data, so it starts from the defaults.
    draftOf: role => ({ data: role?.data ?? defaultRoleData() }),
  })
  const role = draft.base
  const { data } = draft.value
  // An immutable role can be selected and read, but its fields are disabled, it has no save button
  // and it never counts as dirty.
  const isOpen = role !== null && !role.immutable
  const dirty = isOpen && draft.dirty

  const { busy, alone } = useAlone()
  const request = usePendingRequest<RoleWrite, Role>({
    rule: 'standard',
    send: ({ name, data, existing, key }) =>
      existing
        ? customerRequest('PUT', `/roles/${existing.id}`, { name, data, expected_version: existing.version })
        : customerRequest('POST', '/roles', { name, data }, key),
  })
  const { unclear } = request
  // An unclear save locks the fields and the selection as well, since nobody knows yet which
  // version is stored. Only the save buttons stay usable, to ask for the result.
  const locked = busy || unclear

  // Resolves to true only if the role is stored. Otherwise the draft and an open name dialog stay
  // as they are.
  async function save(write: RoleWrite): Promise<boolean> {
    const isSaved = await alone(async () => {
      // After an unclear outcome the given write is not sent. The earlier request is queried
      // instead, so a second click on creating a role can't create another one.
      const outcome = await (unclear ? request.query() : request.send(write))
      if (outcome.state === 'refused' || outcome.state === 'unclear') {
        toastRefusal(outcome, { name: write.name }, write.existing)
        // The stored role is newer than the version that was sent, so the current one is loaded.
        // This isn't awaited, as the save has already failed.
        if (isOutdated(outcome)) void refetch()
      }
      if (outcome.state !== 'done') return false
      // The draft takes over the stored role before it is selected. A new role isn't in the answer
      // until the refetch below, so the selection alone wouldn't find it yet.
      draft.accept(outcome.value)
      setSelected(outcome.value.id)
      setNaming(null)
      // Awaited inside the exclusive run, so the page stays busy until the list contains the saved
      // role.
      await refetch()
      toast.success('保存成功')
      return true
    })
    // Undefined means that the run gave no result of its own, which counts as not saved.
    return isSaved ?? false
  }
  // Name and permissions are written together, so renaming a role also saves its changed
  // permissions, and the save button sends the name unchanged. Without a role or with a blank name
  // nothing is sent and the result is false. The key is empty because an update doesn't use it.
  const change = async (name: string) =>
    role !== null && name.trim() !== '' && save({ name: name.trim(), data, existing: role, key: '' })
  // An unclear save counts as unsaved work even if the draft has no changes, as for a new role.
  // Leaving without a question would lose the chance to ask for its result.
  useGuardedEditor({
    dirty: dirty || unclear,
    locked: busy,
    save: () => change(role?.name ?? ''),
    // Besides the draft, the pending request has to be forgotten, or its unclear state would keep
    // the page locked.
    discard() {
      draft.reset()
      request.forget()
      setNaming(null)
    },
  })

  const select = (id: string) => navigate(() => setSelected(id))
  const rename = (item: Role) => {
    // A new key for each opening. It identifies the request that creates a role and also makes the
    // dialog mount a new form.
    const open = () => setNaming({ mode: 'rename', name: item.name, key: newRequestKey() })
    // The role is already open, so nothing is left behind: its draft stays, and there is no need
    // to go through the guard.
    if (item.id === role?.id) return open()
    // The other role has to be selected before its name can be saved, because change always writes
    // the selected role.
    navigate(() => {
      setSelected(item.id)
      open()
    })
  }

  return (
    <section className="team-page stack" aria-label="角色权限">
      <PageHead title="角色权限" />
      <div className="two-columns">
        <nav className="stack team-groups scrolls" aria-label="角色列表">
          <header className="beside">
            <h2>角色列表</h2>
            <Tool
              label="添加角色"
              className="push"
              disabled={locked}
              onClick={() => navigate(() => setNaming({ mode: 'create', name: '', key: newRequestKey() }))}
            >
              <Plus className="icon" />
            </Tool>
          </header>
          {answer.items.map(item => (
            <div key={item.id} className="entry">
              <button
                type="button"
                className="row"
                aria-current={item.id === role?.id || undefined}
                disabled={locked}
                onClick={() => select(item.id)}
              >
                <span className="cut">{item.name}</span>
              </button>
              {!item.immutable && (
                <Menu>
                  <MenuTrigger asChild>
                    <Button variant="ghost" size="icon" aria-label={`${item.name}操作`} disabled={locked}>
                      <Ellipsis className="icon" />
                    </Button>
                  </MenuTrigger>
                  <MenuContent align="end">
                    <MenuItem onSelect={() => rename(item)}>编辑</MenuItem>
                  </MenuContent>
                </Menu>
              )}
            </div>
          ))}
        </nav>
        {role && (
          <div className="team-main">
            <header className="beside">
              <h2 className="cut">{role.name}</h2>
              {isOpen && (
                <Button className="push" busy={busy} onClick={() => void change(role.name)}>
                  {busy ? '保存中…' : unclear ? '查询原保存结果' : '保存'}
                </Button>
              )}
            </header>
            {role.immutable && <p className="quiet">{`${role.name}拥有全部权限，不能修改。`}</p>}
            {/* Focusable while it is read-only, so that the keyboard can scroll it. */}
            <section
              key={role.id}
              className="scrolls"
              aria-label={role.name}
              tabIndex={isOpen && !locked ? undefined : 0}
            >
              <fieldset className="stack role-fields" disabled={!isOpen || locked}>
                <RoleFields data={data} answer={answer} change={part => draft.change({ data: { ...data, ...part } })} />
              </fieldset>
            </section>
          </div>
        )}
      </div>
      <RoleDialog
        naming={naming}
        busy={busy}
        unclear={unclear}
        onClose={() => setNaming(null)}
        onSave={({ mode, name, key }) =>
          void (mode === 'create' ? save({ name: name.trim(), data: defaultRoleData(), key }) : change(name))
        }
      />
    </section>
  )
}

/**
 * What the name dialog was opened for. In the mode "rename" it refers to the selected role, so
 * there is no id here.
 */
export type Naming = {
  mode: 'create' | 'rename'
  name: string
  /** The idempotency key of this opening, so that a role is created only once. */
  key: string
}

type RoleDialogProps = {
  /**
   * Null closes the dialog.
   */
  naming: Naming | null
  busy: boolean
  unclear: boolean
  onClose(): void
  /**
   * Gets the name as typed. The page trims it before sending.
   */
  onSave(naming: Naming): void
}

function RoleDialog({ naming, busy, unclear, onClose, ...rest }: RoleDialogProps) {
  // Keeps the title and the form in place after naming has become null, so the dialog doesn't
  // change its text while it closes.
  const shown = useLastShown(naming)
  // Keeps the dialog open until the outcome is known. Otherwise the message that tells the user to
  // query the request would be gone.
  const locked = busy || unclear
  return (
    <Dialog open={naming !== null} onOpenChange={next => !next && !locked && onClose()}>
      <DialogContent aria-describedby={undefined} closeDisabled={locked}>
        <DialogTitle>{shown?.mode === 'rename' ? '编辑角色' : '创建角色'}</DialogTitle>
        {shown && <NameForm key={shown.key} start={shown} busy={busy} unclear={unclear} onClose={onClose} {...rest} />}
      </DialogContent>
    </Dialog>
  )
}

type NameFormProps = Omit<RoleDialogProps, 'naming'> & { start: Naming }

/**
 * The form inside the dialog, kept apart so that its state begins anew with each key. Its save
 * button stays enabled after an unclear outcome, because that click now queries the earlier
 * request, while the name itself can't be changed any more.
 */
function NameForm({ start, busy, unclear, onClose, onSave }: NameFormProps) {
  const [name, setName] = useState(start.name)
  // Also called by Enter, which doesn't pass the disabled button, so a blank name is stopped here
  // too. The mode and the key of the opening are passed on unchanged, so repeated attempts carry
  // the same key.
  const save = () => name.trim() && onSave({ ...start, name })
  return (
    <>
      <Field label="角色名称">
        <Input
          placeholder="输入角色名称"
          maxLength={50}
          value={name}
          disabled={busy || unclear}
          onChange={event => setName(event.target.value)}
          onKeyDown={onEnter(save)}
        />
      </Field>
      {unclear && (
        <p className="trouble" role="status">
          保存回执未确认，请点击保存查询原请求。
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={busy || unclear} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} disabled={!name.trim()} onClick={save}>
          {busy ? '保存中…' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}
