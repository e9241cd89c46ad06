/*
 * Shows one outreach record in a dialog, either as a mass-send task or as an automatic plan. The
 * caller controls it through `row`: a record opens it and null closes it. The row supplies just
 * the id and title; the contents come from a detail request, which `Detail` makes once a row is
 * shown and then hands to the view for its kind.
 */
import { useQuery } from '@tanstack/react-query'
import {
  type OutreachDetail,
  type OutreachKind,
  type OutreachRecord,
  reachAudienceLabel,
  reachTriggerLabel,
} from '#common/channels/outreach.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogTitle,
  FailedFace,
  LoadingFace,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { TaskDetail } from './task-detail.tsx'

type OutreachDetailDialogProps = { kind: OutreachKind; row: OutreachRecord | null; onClose(): void }

/** What was sent to whom, and what became of it. */
export function OutreachDetailDialog({ kind, row, onClose }: OutreachDetailDialogProps) {
  // `row` turns null as soon as the dialog closes, so the title and body read the row kept here
  // and don't go blank while it disappears.
  const shown = useLastShown(row)
  const isTask = kind === 'mass_send'
  return (
    <Dialog open={row !== null} onOpenChange={next => !next && onClose()}>
      <DialogContent className="outreach-detail" aria-describedby={undefined}>
        <DialogTitle>{isTask ? shown?.name : '计划详情'}</DialogTitle>
        {shown && <Detail key={shown.id} id={shown.id} isTask={isTask} />}
      </DialogContent>
    </Dialog>
  )
}

function Detail({ id, isTask }: { id: string; isTask: boolean }) {
  // The key contains the id, so records don't share answers. Automatic retries are off: a failure
  // shows at once, and the user decides whether to ask again.
  const { data, error, refetch } = useQuery({
    queryKey: consoleKey('outreach-detail', id),
    queryFn: () => customerRequest('GET', `/outreach/${id}/detail`),
    retry: false,
  })
  // Data is checked before the error. If a later refetch fails, the details already loaded
  // therefore stay visible, and the failure face appears only when there is nothing to show.
  if (!data) {
    if (!error) return <LoadingFace label="加载中…" />
    return <FailedFace title="详情没有加载出来" text={error.message} onRetry={() => void refetch()} />
  }
  return (
    // The keyboard scrolls it, too.
    <DialogBody className="stack" tabIndex={0}>
      {isTask ? <TaskDetail detail={data} /> : <PlanDetail detail={data} />}
    </DialogBody>
  )
}

function PlanDetail({ detail: { record, card } }: { detail: OutreachDetail }) {
  // The same defaults as in the plan list, so a record without these values gets the same labels
  // in both places.
  const { plan_type = 'short_video', crowd_type = 'intent', content } = record.data
  const reach = { plan_type, crowd_type }
  return (
    <>
      <dl className="facts">
        <dt>计划名称</dt>
        <dd>{record.name}</dd>
        <dt>发送人群</dt>
        <dd>{reachAudienceLabel(reach)}</dd>
        <dt>触发事件</dt>
        <dd>{reachTriggerLabel(reach)}</dd>
      </dl>
      <h3>消息预览</h3>
      <div className="phone-frame">
        <small>9:41</small>
        <p className="bubble">{content}</p>
        {card && (
          <div className="bubble">
            <b>{card.name}</b>
            {card.description && <p className="small">{card.description}</p>}
            {!card.available && <small className="trouble">已失效</small>}
          </div>
        )}
      </div>
    </>
  )
}
