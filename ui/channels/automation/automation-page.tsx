/*
 * Shows the list of automations with its dialogs, or the editor in its place once a target is set.
 * Targets come from a template, a row or a copy of a row, and all pass through one opening
 * function. The editor also needs the resources joined with the customer fields' options, so a
 * target alone first shows a loading face. Editor, scope dialog and deletion share one object for
 * writes, and therefore its busy state. Changes to the editor's visibility are reported to the
 * console.
 */
import type { AutomationResources, StoredFlow } from '#common/channels/flows/records.ts'
import './automation.css'
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useCustomerResources } from '#ui/console/customers/index.ts'
import { FilterButtons } from '#ui/console/shared/lists/record-table.tsx'
import { searchField, useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ConfirmDialog,
  EmptyFace,
  FailedFace,
  Input,
  LoadingFace,
  NativeSelect,
  PageHead,
} from '#ui/kit/parts/index.ts'
import { FlowEditor } from './editor/flow-editor.tsx'
import { FlowTable, useFlows } from './list/flow-table.tsx'
import { firstPlace, TemplateDialog } from './list/template-dialog.tsx'
import { ScopeDialog, type Scoped } from './scope/scope-dialog.tsx'
import { type AutomationEditorTarget, targetOfCopy, targetOfRow, targetOfTemplate } from './target.ts'

const statuses = [
  ['all', '请选择状态'],
  ['enabled', '已启用'],
  ['disabled', '已禁用'],
] as const

/** What the editor offers, once the fields' options have arrived or failed: without them a field is compared by text. */
function useOffered(resources: AutomationResources | undefined): AutomationResources | undefined {
  // `isFetched` stays true while they are fetched again after a failure, so that the editor stays open.
  const { data, isFetched } = useCustomerResources()
  const known = data?.fields
  // Keeps the same object until an input changes. Undefined means not ready yet, which differs
  // from a ready result whose fields have no options.
  return useMemo(() => {
    if (!resources || !isFetched) return undefined
    // A text field may still have the options of its former type.
    const chosen = known?.filter(({ type }) => type === 'select' || type === 'multi')
    // A field of type "select" gets its options, while a "text" field with the same key is missing
    // from the chosen ones and gets undefined. If the customer fields failed to load, this applies
    // to every field.
    const optionsOf = (key: string) => chosen?.find(field => field.key === key)?.options
    return { ...resources, fields: resources.fields.map(field => ({ ...field, options: optionsOf(field.key) })) }
  }, [resources, known, isFetched])
}

type AutomationPageProps = {
  /** The editor hides the console's navigation. */
  onEditorChange(open: boolean): void
}

/** The list of automations, or the editor of one. */
export function AutomationPage({ onEditorChange }: AutomationPageProps) {
  const resources = useQuery({
    queryKey: consoleKey('automation-resources'),
    queryFn: () => customerRequest('GET', '/automations/resources'),
    retry: false,
  })
  const offered = useOffered(resources.data)
  const flows = useFlows()
  const [target, setTarget] = useState<AutomationEditorTarget | null>(null)
  // The row is kept beside the edited data because saving needs its name and the stored record it
  // replaces.
  const [scoped, setScoped] = useState<(Scoped & { row: StoredFlow }) | null>(null)
  const [deleting, setDeleting] = useRowInQuestion(flows.list.rows)
  const [picking, setPicking] = useState(false)
  const [place, setPlace] = useState(firstPlace)
  // The success text follows what is open: with a target it is the editor that saves, otherwise
  // the scope dialog.
  const writes = useRecordWrites({
    rule: 'cloud-only',
    untilRead: true,
    saved: target ? '规则已保存' : '生效范围已保存',
  })

  // The navigation stays visible until the resources have loaded, so that the user can still go elsewhere.
  const isEditing = target !== null && offered !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the console is notified once per change
  useEffect(() => {
    // The cleanup reports false on unmounting too, so the navigation can't stay hidden after the
    // user has left this page.
    onEditorChange(isEditing)
    return () => onEditorChange(false)
  }, [isEditing])

  // This must stay below all hooks, as React needs them called in the same order on each render.
  // Only a failure without data ends here; during the first load the list is rendered with its add
  // buttons disabled.
  if (resources.error && !resources.data)
    return resources.isFetching ? (
      <LoadingFace label="加载中…" />
    ) : (
      <FailedFace title="暂时无法读取自动化" text={resources.error.message} onRetry={() => void resources.refetch()} />
    )

  // Closes the template dialog as well, since a target may come from there; otherwise it would be
  // open again on returning to the list.
  const open = (next: AutomationEditorTarget) => {
    setPicking(false)
    setTarget(next)
  }
  // Opening and copying differ only in how the target is made. A row without a trigger still
  // opens, with a notice to configure it again.
  function openRow(row: StoredFlow, targetOf = targetOfRow) {
    if (!row.data.trigger) toast.info('请重新配置触发事件和动作')
    open(targetOf(row))
  }
  // Serves the editor, its loading face and the scope dialog, so it clears both states. The writes
  // are shared, so they are told to forget before something else uses them.
  function close() {
    writes.forget()
    setTarget(null)
    setScoped(null)
  }
  // Order matters: the second line is reached only while resources or options are still loading,
  // and its cancel button leads back to the list.
  if (target && offered) return <FlowEditor target={target} writes={writes} resources={offered} onClose={close} />
  if (target) return <LoadingFace label="加载中…" onCancel={close} />

  const { filter, list, isFiltered } = flows
  // Applying the filter and returning to the start belong together: a later page of the old result
  // may not exist in the new one.
  const search = () => {
    filter.apply()
    list.first()
  }
  // Used in the page head and in the empty list. It is disabled until the resources have arrived,
  // because the template dialog takes its triggers from them.
  const add = (onClick: () => void, variant?: 'outline') => (
    <Button variant={variant} disabled={!resources.data} onClick={onClick}>
      <Plus className="icon" />
      添加自动化
    </Button>
  )
  return (
    <section className="automation stack" aria-label="自动化列表">
      <PageHead
        title="自动化列表"
        actions={add(() => {
          // Starts the dialog at its first place instead of where it was last left, since the
          // place is kept here when the dialog closes.
          setPlace(firstPlace)
          setPicking(true)
        })}
      />
      <search className="beside filters">
        <Input aria-label="搜索规则名称" placeholder="搜索规则名称" {...searchField(filter, search)} />
        <NativeSelect
          aria-label="规则状态"
          value={filter.typed.status}
          onChange={event => filter.type({ status: event.target.value })}
        >
          <Options options={statuses} />
        </NativeSelect>
        <FilterButtons
          onReset={() => {
            // Clearing changes the result like a search does, so the list goes back to its start
            // here too.
            filter.clear()
            list.first()
          }}
          onSearch={search}
        />
      </search>
      <FlowTable
        flows={flows}
        writes={writes}
        resources={resources.data}
        empty={
          <EmptyFace
            title={isFiltered ? '暂无匹配的自动化' : '立即添加你的第一个自动化'}
            text="自动化可以帮助你提升效率，减少重复操作"
            action={add(() => setPicking(true), 'outline')}
          />
        }
        onOpen={openRow}
        onCopy={row => openRow(row, targetOfCopy)}
        onScope={row => setScoped({ row, data: row.data })}
        onDelete={setDeleting}
      />

      <TemplateDialog
        open={picking}
        place={place}
        triggers={resources.data?.triggers ?? {}}
        onPlace={setPlace}
        onPick={(template, preview) => open(targetOfTemplate(template, preview))}
        onClose={() => setPicking(false)}
      />
      <ScopeDialog
        scoped={scoped}
        channels={resources.data?.channel ?? []}
        busy={writes.busy}
        unclear={writes.unclear}
        onClose={close}
        onConfirm={async data => {
          // The dialog learns from the returned boolean whether the scope was stored.
          if (!scoped) return false
          const { row } = scoped
          // Passes the row's own name along with the new data, so this changes the scope without
          // renaming the rule.
          const stored = await writes.save({ kind: 'automation', name: row.name, data, existing: row })
          // A null result keeps the dialog open with its row, so that the user can try again.
          if (stored) setScoped(null)
          return stored !== null
        }}
      />
      <ConfirmDialog
        open={deleting !== null}
        title="删除自动化"
        text={`确定删除“${deleting?.name}”？`}
        confirmLabel="确定"
        busy={writes.busy}
        onCancel={() => setDeleting(null)}
        onConfirm={async () => {
          // The question closes only after a successful removal; otherwise the row stays selected
          // and can be confirmed again.
          if (deleting && (await writes.remove('automation', deleting))) setDeleting(null)
        }}
      />
    </section>
  )
}
