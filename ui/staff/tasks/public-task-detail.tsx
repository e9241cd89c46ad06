/*
 * Shows one public task in a side sheet, with a button that hands the task to `onEdit`.
 * `PublicTaskDetail` controls the sheet and `Detail` draws the contents: name, trigger, action and
 * limits, with coded values turned into labels by `labelIn`. There is no open flag here: the
 * parent opens the sheet by passing a task and closes it by passing null.
 */
import type { ReactNode } from 'react'
import { taskDataOf } from '#common/staff/stored.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { AssetImage } from '#ui/console/shared/files/asset-image.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { Button, DialogBody, SideSheet, SideSheetContent, SideSheetTitle, useLastShown } from '#ui/kit/parts/index.ts'
import { TASK_ACTIONS, TASK_LEAD_SCOPES, TASK_MESSAGE_TYPES, TASK_SCOPES } from '#ui/staff/shared/vocabularies.ts'
import { labelIn, messageSummary, SmartTaskTriggerSummary } from './summaries.tsx'

type PublicTaskDetailProps = {
  /** Null while nothing is shown. */
  task: SmartTask | null
  /**
   * The sheet only asks to be closed. The parent has to set `task` to null in response, or it
   * stays open.
   */
  onClose(): void
  onEdit(task: SmartTask): void
}

/** A task of the library as one of those who follow it sees it: to read. */
export function PublicTaskDetail({ task, onClose, onEdit }: PublicTaskDetailProps) {
  // Whether the sheet is open follows `task`, while its contents follow `shown`; nothing is drawn
  // until there has been a task.
  const shown = useLastShown(task)
  return (
    <SideSheet open={task !== null} onOpenChange={next => !next && onClose()}>
      <SideSheetContent className="task-detail" aria-describedby={undefined}>
        <SideSheetTitle className="paper-title">智能任务</SideSheetTitle>
        {shown && <Detail task={shown} onEdit={onEdit} />}
      </SideSheetContent>
    </SideSheet>
  )
}

function Detail({ task, onEdit }: Pick<PublicTaskDetailProps, 'onEdit'> & { task: SmartTask }) {
  const data = taskDataOf(task)
  const { asset_id, advice_text, message_type } = data
  // For a task that pauses, the message rows are left out and only the action's label remains. An
  // image is loaded only if there is an `asset_id`; without one, `messageSummary` gives "[图片]", so
  // no path is built from a missing id.
  return (
    <DialogBody className="task-form">
      <div className="task-notice">
        <p>该任务来自公共任务库，请前往「知识与素材 → 智能任务」编辑内容</p>
        <Button variant="outline" size="sm" onClick={() => onEdit(task)}>
          去编辑
        </Button>
      </div>
      <section className="stack">
        <h3>任务名称</h3>
        <p>{task.name}</p>
      </section>
      <section className="stack">
        <h3>触发条件</h3>
        <SmartTaskTriggerSummary task={task} />
      </section>
      <section className="stack">
        <h3>执行</h3>
        <dl>
          <Fact name="动作类型">{labelIn(TASK_ACTIONS, data.action)}</Fact>
          {data.action !== 'pause' && (
            <>
              <Fact name="消息内容类型">{labelIn(TASK_MESSAGE_TYPES, message_type)}</Fact>
              <Fact name="消息内容">
                {message_type === 'image' && asset_id ? (
                  <AssetImage queryKey={consoleKey('material-image', asset_id)} path={`/material-assets/${asset_id}`} />
                ) : (
                  messageSummary(data)
                )}
              </Fact>
              {advice_text && <Fact name="补充消息">{advice_text}</Fact>}
            </>
          )}
        </dl>
      </section>
      <section className="stack">
        <h3>限制规则</h3>
        <dl>
          <Fact name="渠道账号">{labelIn(TASK_SCOPES, data.scope)}</Fact>
          <Fact name="顾客是否留资">{labelIn(TASK_LEAD_SCOPES, data.lead_scope)}</Fact>
        </dl>
      </section>
    </DialogBody>
  )
}

const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)
