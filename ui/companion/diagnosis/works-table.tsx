/*
 * Lists the works of a diagnosis with their counts, and offers to read the next page from the
 * cursor that the diagnosis carries. The rows come from the stored snapshot, while the button
 * follows the panel's own state.
 */
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { Button, Table } from '#ui/kit/parts/index.ts'
import { useCompanionPage } from '../page/context.ts'
import { formatCount, formatDay } from './data/format.ts'
import { MOST_WORKS, worksOf } from './data/works.ts'
import { useDiagnosis } from './use-diagnosis.ts'

/**
 * The order must match the header labels in the table, since cells and headings are paired by
 * position alone.
 */
const columns = ['likes', 'comments', 'saves', 'shares', 'views'] as const

export function WorksTable({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  const page = useCompanionPage().diagnosis
  const busy = useDiagnosis(state => state.busy)
  // A capture that is still recorded disables the button even when nothing is busy, so no second
  // one starts beside it.
  const isPending = useDiagnosis(state => state.capture !== null)
  const works = worksOf(diagnosis)
  // The button needs a non-empty string here and fewer than MOST_WORKS rows; null or an empty
  // string hides it.
  const { nextCursor } = diagnosis
  return (
    <div className="sheet diagnosis-works">
      <Table>
        <thead>
          <tr>
            <th>作品</th>
            <th>发布</th>
            {['点赞', '评论', '收藏', '分享', '播放'].map(name => (
              <th key={name} className="number">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {works.map(work => (
            <tr key={work.id}>
              <td>
                {work.title || '未返回标题'}
                <small className="quiet">{work.id}</small>
              </td>
              <td>{work.publishedAt === null ? '—' : formatDay(work.publishedAt)}</td>
              {columns.map(name => (
                <td key={name} className="number">
                  {formatCount(work[name])}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </Table>
      {typeof nextCursor === 'string' && nextCursor && works.length < MOST_WORKS && (
        <Button
          variant="outline"
          busy={busy === 'capture'}
          disabled={busy !== null || isPending}
          onClick={() => void page.captureSnapshot(nextCursor)}
        >
          读取下一页作品
        </Button>
      )}
    </div>
  )
}
