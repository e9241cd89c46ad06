/*
 * Holds back a route change until the article is saved, and opens a dialog when that saving
 * failed. The router calls the saving function as its blocking test, and a non-empty message from
 * it both blocks the navigation and becomes the cause shown. From the dialog the user can stay,
 * save again, or discard the changes and go.
 */
import { useBlocker } from '@tanstack/react-router'
import { useState } from 'react'
import { articleMoved } from '#common/articles/records.ts'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { useGeneration, useGrowthPage } from '../page/context.ts'
import { isActiveTask } from '../page/tasks.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'

/** Saves before any navigation away from the article; if that fails, asks whether to discard the changes. */
export function LeaveGuard() {
  const page = useGrowthPage()
  const { ask } = useGeneration()
  const [busy, setBusy] = useState(false)
  const [cause, setCause] = useState('')
  /** Whether leaving would lose changes. */
  const [cannotSave] = useState(() => async () => {
    // An empty string stands for a successful save. The state initializer runs once, so this
    // function keeps its identity across renders.
    let trouble = await page.saveOrExplain()
    if (trouble === articleMoved && isActiveTask(page.store.read().task)) {
      // Refused because a generation has just ended: merges its result, then saves again.
      await ask()
      trouble = await page.saveOrExplain()
    }
    setCause(trouble)
    return trouble !== ''
  })
  const leaving = useBlocker({ shouldBlockFn: cannotSave, enableBeforeUnload: page.hasFailedSave, withResolver: true })
  if (leaving.status !== 'blocked') return null

  async function tryAgain() {
    setBusy(true)
    // Goes on only after a successful save; otherwise the dialog stays open with the new cause.
    if (!(await cannotSave())) leaving.proceed?.()
    setBusy(false)
  }
  function giveUp() {
    page.discardChanges()
    leaving.proceed?.()
  }
  return (
    <GrowthModal
      title="最后的修改没有保存"
      onClose={leaving.reset}
      footer={
        <>
          <div className="note">
            <Button variant="link" disabled={busy} onClick={giveUp}>
              放弃修改
            </Button>
          </div>
          <Button variant="outline" onClick={leaving.reset}>
            返回编辑
          </Button>
          <Button busy={busy} onClick={tryAgain}>
            保存后离开
          </Button>
        </>
      }
    >
      <Failure title="现在离开，这些修改会丢失" cause={cause} />
    </GrowthModal>
  )
}
