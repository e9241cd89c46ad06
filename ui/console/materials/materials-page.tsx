/*
 * Shows one kind of material with its groups, and opens the editor or the delete question for a
 * row. The kind's entry in MATERIALS decides the labels and whether there are groups; the scope
 * and the selected group then decide which items are read. Groups and items share one editing
 * state, one deleting state and one writes object, so both pass through the same handlers. Quick
 * replies differ: they have tabs for the scope, and their editor takes the place of the whole
 * page.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { Material, MaterialKind, MaterialScope } from '#common/console/materials.ts'
import { Button, ConfirmDialog, PageHead, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { useRowInQuestion } from '../shared/lists/use-paged-list.ts'
import { useRecordWrites } from '../shared/requests/use-record-writes.ts'
import { MaterialDialog } from './material-dialog.tsx'
import { GroupList, MaterialTable } from './material-lists.tsx'
import { MATERIALS, useMaterialGroups, useMaterialList } from './materials.ts'
import { QuickReplyEditor } from './quick-reply-editor.tsx'
import type { Editing } from './use-material-editor.ts'
import './materials.css'

/** The tags, quick replies and customer fields that the enterprise's agents share. */
export function MaterialsPage({ kind }: { kind: MaterialKind }) {
  const words = MATERIALS[kind]
  const [scope, setScope] = useState<MaterialScope>('enterprise')
  const groups = useMaterialGroups(words.groups?.kind, scope)
  const { groupId } = groups
  // Waits for the groups: until they are loaded groupId is empty, and the list would be read
  // without the group that is about to be selected.
  const list = useMaterialList({ kind, scope, groupId, enabled: !groups.pending })
  const writes = useRecordWrites({ rule: 'standard', saved: '保存成功', deleted: '删除成功' })
  const [editing, setEditing] = useState<Editing | null>(null)
  const [shown, setShown] = useState(editing)
  const [deleting, setDeleting] = useRowInQuestion([...list.rows, ...groups.list.rows])
  // Keeps the form while its dialog fades out.
  if (editing && editing !== shown) setShown(editing)

  // Counts on from the last opening (1, 2, 3), so the editor's key changes and even the same row
  // gets a fresh form.
  const open = (target: Material['kind'], row: Material | null) =>
    setEditing({ kind: target, row, opening: (shown?.opening ?? 0) + 1 })
  function close() {
    writes.forget()
    setEditing(null)
  }
  // A saved group becomes the selected one, so a new group is shown at once.
  function saved(record: { id: string }) {
    if (editing && editing.kind === words.groups?.kind) groups.choose(record.id)
    close()
  }
  // Takes the row from the current list, so that a reloaded record reaches the open editor. A row
  // that isn't among the items, such as a group, stays as it was opened.
  const editor = shown && {
    editing: { ...shown, row: list.rows.find(({ id }) => id === shown.row?.id) ?? shown.row },
    page: kind,
    scope,
    groupId,
    groups: groups.list.rows,
    writes,
    open: editing !== null,
    onSaved: saved,
    onClose: close,
  }
  // Tests editing rather than shown, so the page returns as soon as the editor closes. Hooks must
  // stay above this return.
  if (editor && editing?.kind === 'quick_reply') return <QuickReplyEditor key={shown.opening} {...editor} />

  const lists = (
    <div className="material-lists" data-grouped={words.groups && ''}>
      {words.groups && (
        <GroupList
          name={words.groups.name}
          hasAll={words.groups.optional}
          list={groups.list}
          chosen={groupId}
          onChoose={groups.choose}
          onEdit={row => open(row.kind, row)}
          onDelete={setDeleting}
        />
      )}
      <MaterialTable
        kind={kind}
        list={list}
        writes={writes}
        onEdit={row => open(row.kind, row)}
        onDelete={setDeleting}
      />
    </div>
  )
  return (
    <section className="materials-page" aria-label={words.title}>
      <PageHead
        title={words.title}
        actions={
          <>
            {words.groups && (
              <Button variant="outline" onClick={() => words.groups && open(words.groups.kind, null)}>
                添加{words.groups.name}
              </Button>
            )}
            <Button disabled={kind === 'quick_reply' && !groupId} onClick={() => open(kind, null)}>
              <Plus className="icon" />
              {words.add}
            </Button>
          </>
        }
      />
      {kind === 'quick_reply' ? (
        <Tabs
          className="material-scopes"
          value={scope}
          onValueChange={next => {
            setScope(next as MaterialScope)
            // Drops the selection, so that the first group of the new scope is selected once its
            // groups arrive.
            groups.choose(null)
          }}
        >
          <TabList aria-label="快捷回复范围">
            <Tab value="enterprise">企业回复</Tab>
            <Tab value="personal">个人回复</Tab>
          </TabList>
          <TabPanel value={scope} asChild>
            {lists}
          </TabPanel>
        </Tabs>
      ) : (
        lists
      )}
      {editor && editor.editing.kind !== 'quick_reply' && <MaterialDialog key={shown.opening} {...editor} />}
      <ConfirmDialog
        open={deleting !== null}
        title="确认删除"
        text={`确定删除“${deleting?.name}”吗？`}
        confirmLabel="删除"
        destructive
        busy={writes.busy}
        onCancel={() => setDeleting(null)}
        onConfirm={async () => {
          // The question stays open when the removal doesn't succeed.
          if (deleting && (await writes.remove(deleting.kind, deleting))) setDeleting(null)
        }}
      />
    </section>
  )
}
