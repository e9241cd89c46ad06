/*
 * Renders the customer list and swaps it for the export view while `exporting` is set. The search
 * text and the applied conditions are combined into one `filters` object that goes both to the
 * paged search request and to the export button, so the two share the same criteria. Conditions
 * are held twice: `conditions` is what the popover edits and `applied` is what the search uses,
 * and applying or resetting brings both up to date. The workspace id from the resources is needed
 * for the column settings, and an export stays disabled until resources and columns are both
 * there.
 */
import './customers.css'
import { useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { Customer, CustomerCondition, CustomerPage, ExportTask } from '#common/console/customers.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, FailedFace, SearchInput, Spinner } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { RecordTable } from '../shared/lists/record-table.tsx'
import { searchFieldWithoutButton, useFilter, useGrowingList } from '../shared/lists/use-paged-list.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { CustomerExportButton, CustomerExports } from './exports.tsx'
import { CustomerColumnSettings } from './list/column-settings.tsx'
import {
  columnName,
  columnsKey,
  customerColumns,
  useCustomerColumns,
  useCustomerResources,
  visibleColumns,
} from './list/columns.tsx'
import { CustomerFilterPopover, initialConditions } from './list/filter-popover.tsx'
import { CustomerSide } from './profile/customer-side.tsx'

/**
 * Sent as the request's limit and given to the list as its page size; the two have to stay equal.
 */
const PAGE = 24

/** All customers who have ever written to the shop, with search, filters, profile and export. */
export function CustomerCenter() {
  // Part of the list's key and of the columns' query key, which keeps the entries of different
  // users apart.
  const userId = useSession().user?.id ?? ''
  const [exporting, setExporting] = useState(false)
  const [selected, setSelected] = useState('')
  const name = useFilter({ q: '' })
  // Passed uncalled, so React runs it for the first render only; the reset below calls it again
  // for a fresh draft.
  const [conditions, setConditions] = useState(initialConditions)
  const [applied, setApplied] = useState<CustomerCondition[]>([])
  const resources = useCustomerResources()
  const columns = useCustomerColumns(resources.data?.workspace_id, userId)
  // Taken from the applied text, not from what is being typed.
  const q = searchedText(name.applied.q)
  // The cloud searches either by name or by conditions.
  const filters = { q, conditions: q ? [] : applied }

  // `applied` stays in the key during a name search although it isn't sent then: with a name and
  // two applied conditions, the request carries the name and an empty condition list.
  const list = useGrowingList<Customer, CustomerPage>({
    key: ['records', 'customers', q, applied, userId],
    read: offset => customerRequest('POST', '/customers/search', { ...filters, offset, limit: PAGE }),
    size: PAGE,
    enabled: !exporting,
  })

  // The clone detaches the search from the popover's draft, so later edits to the draft can't
  // alter the key or the request. The name has to be cleared because it takes precedence: with a
  // name left over, the new conditions would not be sent.
  function applyConditions(next: CustomerCondition[]) {
    setApplied(structuredClone(next))
    name.clear()
  }
  // Opens the export view for a failed task as well; an empty reason falls back to the general
  // text.
  function showExport({ status, reason }: ExportTask) {
    setExporting(true)
    if (status === 'failed') toast.error(reason || '导出失败')
  }
  // Has to stay below the hooks, since React needs the same ones in every render. The conditions
  // and the selection live in this component and are still there on the way back.
  if (exporting) return <CustomerExports onBack={() => setExporting(false)} />

  // The popover gets a count only when the total results from its conditions, not from a name
  // search.
  const isFiltered = !q && applied.length > 0
  const keys = visibleColumns(columns.data)
  // An error of the resources goes first, and the retry button picks its refetch by the same
  // order.
  const trouble = resources.error ?? columns.error
  return (
    <div className="customer-center" data-open={selected ? '' : undefined}>
      <section className="customer-list" aria-label="顾客列表">
        <header className="beside">
          <SearchInput aria-label="搜索顾客" placeholder="请输入顾客姓名" {...searchFieldWithoutButton(name)} />
          <CustomerFilterPopover
            resources={resources.data}
            conditions={conditions}
            found={isFiltered ? list.total : undefined}
            onChange={setConditions}
            onApply={next => {
              setConditions(next)
              applyConditions(next)
            }}
            onReset={() => {
              // The draft returns to its initial conditions, while the search gets none at all.
              setConditions(initialConditions())
              applyConditions([])
            }}
          />
          <div className="beside push">
            <Button variant="ghost" size="sm" onClick={() => setExporting(true)}>
              导出任务
            </Button>
            <CustomerColumnSettings
              key={resources.data?.workspace_id}
              columns={columns.data}
              disabled={columns.isError || resources.isError}
              queryKey={columnsKey(resources.data?.workspace_id ?? '', userId)}
              nameOf={key => columnName(key, resources.data)}
            />
            <CustomerExportButton
              wanted={{ filters, columns: keys }}
              disabled={Boolean(list.failure) || !resources.data || !columns.data || trouble !== null}
              onAsk={() => name.apply()}
              onMade={showExport}
            />
          </div>
        </header>
        {trouble && (
          <div className="beside trouble" role="alert">
            {trouble.message}
            <Button variant="link" onClick={() => void (resources.error ? resources.refetch() : columns.refetch())}>
              重试
            </Button>
          </div>
        )}
        <RecordTable
          label="顾客"
          list={list}
          columns={customerColumns(keys, resources.data, selected !== '')}
          empty="暂无数据"
          loadingText="正在加载顾客…"
          current={selected}
          onSelect={({ id }) => setSelected(id)}
          growing={{
            // After a failed page this does nothing, so further scrolling doesn't repeat the
            // request; the retry in the foot calls `list.more` directly.
            more: () => void (!list.moreFailed && list.more()),
            foot: list.loadingMore ? (
              <p className="beside quiet" role="status">
                <Spinner />
                加载更多数据...
              </p>
            ) : (
              list.moreFailed && (
                <FailedFace title="后面的顾客没有加载出来" text={list.moreFailed} onRetry={() => void list.more()} />
              )
            ),
          }}
        />
        {list.pages.length > 0 && <footer className="small quiet">共{list.total}条记录</footer>}
      </section>
      {selected && <CustomerSide id={selected} resources={resources.data} onClose={() => setSelected('')} />}
    </div>
  )
}
