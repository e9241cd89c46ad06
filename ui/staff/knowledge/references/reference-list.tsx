/*
 * Lists the references with search and paging, and opens the forms that edit them. One side sheet
 * serves both the reference editor and the automatic learning settings; `sheet` decides whether it
 * is open and `shown` what it holds. Both forms share one save state, while deletion has its own,
 * so their errors and busy states don't mix. A search applies the typed text and goes back to the
 * first page.
 */
import { Ellipsis, Plus, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { type Column, FilterButtons, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { searchField, useFilter, usePagedList, useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { deleteRecord, listRecords } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import {
  Button,
  ConfirmDialog,
  Input,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  SideSheet,
  SideSheetContent,
  SideSheetTitle,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useFormSave } from '../../shared/form-save.tsx'
import { AccountsWaiting, ReferenceLearningSheet } from './learning-sheet.tsx'
import { type ReferenceKnowledge, useReferenceLearning } from './reference.ts'
import { ReferenceEditor } from './reference-editor.tsx'

const PAGE = 20

/** The open side sheet. `opening` counts, so that each opening mounts a new form. */
type Sheet = { about: 'learning' | 'reference'; record: ReferenceKnowledge | null; opening: number }

/**
 * These columns need nothing from the component, so they are built once; the menu column is added
 * inside it, since it opens the sheet and the dialog. A missing created_at becomes NaN before it
 * is formatted.
 */
const columnsBefore: Column<ReferenceKnowledge>[] = [
  { title: '知识名称', className: 'name', cell: ({ name }) => name },
  {
    title: '知识内容',
    className: 'cards',
    // A record may have no cards, which leaves the cell empty. Inactive ones stay listed with a
    // mark.
    cell: ({ data }) =>
      data.cards?.map(({ id, name, active }) => (
        <p key={id} title={name}>
          {active ? name : `${name}（已失效）`}
        </p>
      )),
  },
  {
    title: '知识描述',
    className: 'description',
    cell: ({ data }) => (
      <p title={data.description}>
        {data.is_summarized && <Sparkles className="icon" role="img" aria-label="本描述由 AI 生成" />}
        {data.description}
      </p>
    ),
  },
  { title: '创建时间', className: 'time', cell: ({ created_at = Number.NaN }) => formatLocalDateTime(created_at) },
  { title: '更新时间', className: 'time', cell: ({ updated_at }) => formatLocalDateTime(updated_at) },
]

/** Descriptions of the notes that customers may send. */
export function ReferenceList() {
  const filter = useFilter({ q: '' })
  // Requests use the applied text, not the typed one, so typing alone doesn't reload the list.
  const { q } = filter.applied
  const list = usePagedList<ReferenceKnowledge>({
    key: ['records', 'reference', q],
    read: offset => listRecords('reference', q, offset, '', PAGE),
    size: PAGE,
    blank: true,
  })
  // Preloads the accounts, because the editor offers them.
  const learning = useReferenceLearning()
  const { navigate } = useEditorGuard()
  const refresh = useConsoleRefresh()
  const saving = useFormSave()
  const deletion = useFormSave('删除失败')
  const [sheet, setSheet] = useState<Sheet | null>(null)
  // Once the sheet is closed `sheet` is null, so its content and the opening count are read from
  // here.
  const shown = useLastShown(sheet)
  const [deleting, setDeleting] = useRowInQuestion(list.rows)

  // Counts up from the last opening: 1 for the first, 2 for the next. The count is the form's key,
  // so opening the same record again starts with a new draft.
  const open = (about: Sheet['about'], record: ReferenceKnowledge | null = null) =>
    setSheet({ about, record, opening: (shown?.opening ?? 0) + 1 })
  // Clears the error because the next form uses the same save state and would show it. The forms
  // call this after a save; closing the sheet itself reaches it through the guard's navigate.
  function close() {
    saving.setError('')
    setSheet(null)
  }
  // Trims the text, so ' 价目 ' searches for '价目'. The list returns to its first page because the
  // old offset may lie beyond the new results.
  function search() {
    filter.apply({ q: filter.typed.q.trim() })
    list.first()
  }
  async function remove() {
    // On failure the dialog stays open and shows the error from `deletion`.
    if (!deleting || !(await deletion.run(() => deleteRecord('reference', deleting)))) return
    setDeleting(null)
    void refresh()
  }

  const columns: Column<ReferenceKnowledge>[] = [
    ...columnsBefore,
    {
      title: '操作',
      width: '64px',
      cell: row => (
        <Menu>
          <MenuTrigger asChild>
            <Button variant="ghost" size="icon" aria-label={`操作${row.name}`}>
              <Ellipsis className="icon" />
            </Button>
          </MenuTrigger>
          <MenuContent align="end">
            <MenuItem onSelect={() => open('reference', row)}>编辑</MenuItem>
            <MenuItem
              destructive
              onSelect={() => {
                // Otherwise the error of an earlier failed deletion would show for this row.
                deletion.setError('')
                setDeleting(row)
              }}
            >
              删除
            </MenuItem>
          </MenuContent>
        </Menu>
      ),
    },
  ]
  // The editor gets the row from the current list, so that it sees a refreshed version, and falls
  // back to the record it was opened with if that row has left the page. A new reference has no id
  // to find and gets null. The editor is held back until the accounts are loaded, whereas the
  // learning sheet handles that itself.
  return (
    <section className="knowledge-list" aria-label="参考知识">
      <div className="beside tools">
        <search className="beside">
          <Input aria-label="搜索知识名称" placeholder="请输入知识名称" {...searchField(filter, search)} />
          <FilterButtons
            onReset={() => {
              filter.clear()
              list.first()
            }}
            onSearch={search}
          />
        </search>
        <Button variant="outline" className="push" onClick={() => open('learning')}>
          自动学习
        </Button>
        <Button onClick={() => open('reference')}>
          <Plus className="icon" />
          添加参考知识
        </Button>
      </div>
      <RecordTable label="参考知识" list={list} columns={columns} empty="暂无数据" loadingText="正在加载…" />
      {!list.loading && !list.failure && <ListFoot {...list} page={list.offset / PAGE + 1} />}

      {/* Closing asks about unsaved changes. */}
      <SideSheet open={sheet !== null} onOpenChange={next => !next && !saving.busy && navigate(close)}>
        <SideSheetContent
          aria-describedby={undefined}
          className="knowledge-sheet"
          closeDisabled={saving.busy}
          holdsWork={false}
        >
          {shown?.about === 'learning' && (
            <ReferenceLearningSheet key={shown.opening} learning={learning} saving={saving} onClose={close} />
          )}
          {shown?.about === 'reference' &&
            (learning.data ? (
              <ReferenceEditor
                key={shown.opening}
                record={list.rows.find(({ id }) => id === shown.record?.id) ?? shown.record}
                accounts={learning.data.items}
                saving={saving}
                onClose={close}
              />
            ) : (
              <>
                <SideSheetTitle className="paper-title">
                  {shown.record ? '编辑参考知识' : '添加参考知识'}
                </SideSheetTitle>
                <AccountsWaiting waiting="正在读取账号…" read={learning} />
              </>
            ))}
        </SideSheetContent>
      </SideSheet>
      <ConfirmDialog
        open={deleting !== null}
        title="删除参考知识"
        text={`确定删除“${deleting?.name}”？删除后不会用于新的回复。`}
        confirmLabel="删除"
        destructive
        busy={deletion.busy}
        error={deletion.error}
        onCancel={() => setDeleting(null)}
        onConfirm={() => void remove()}
      />
    </section>
  )
}
