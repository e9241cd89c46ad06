import type { AiStaff } from '#common/staff/records.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Button, FailedFace, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'

export type StaffListPageProps = { onCreate(): void; onSelect(record: AiStaff): void }

/** The shop's AI staff. */
export function StaffListPage({ onCreate, onSelect }: StaffListPageProps) {
  const { data, error, refetch } = useRecordCatalog<AiStaff>('staff')
  return (
    <section className="stack">
      <PageHead title="AI 员工" actions={<Button onClick={onCreate}>新增</Button>} />
      {!data && !error && <LoadingFace />}
      {!data && error && <FailedFace title="员工列表没有打开" text={error.message} onRetry={() => void refetch()} />}
      <div>
        {data?.items.map(record => (
          <button
            key={record.id}
            type="button"
            className="row"
            aria-label={`查看 ${record.name} 详情`}
            onClick={() => onSelect(record)}
          >
            <StaffPortrait id={record.id} />
            {record.name}
          </button>
        ))}
      </div>
    </section>
  )
}
