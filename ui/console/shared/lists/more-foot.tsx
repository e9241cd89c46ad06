import type { ListState } from '#ui/console/shared/lists/use-paged-list.ts'
import { Button } from '#ui/kit/parts/index.ts'

type Growing<Row> = ListState<Row> & { hasMore: boolean; loadingMore: boolean; moreFailed: string; more(): unknown }

/** A further page that can't be read is told in place of the list, like the first one. */
export const withFurtherFailure = <Row,>(list: Growing<Row>): ListState<Row> =>
  list.moreFailed ? { ...list, failure: list.moreFailed, retry: () => void list.more() } : list

/** How many there are, and the next ones at a press. */
export const MoreFoot = <Row,>({ list }: { list: Growing<Row> }) => (
  <footer className="list-foot">
    <span className="small quiet">共{list.total}条记录</span>
    {list.hasMore && (
      <Button variant="ghost" size="sm" busy={list.loadingMore} onClick={() => void list.more()}>
        加载更多
      </Button>
    )}
  </footer>
)
