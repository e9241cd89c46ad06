/*
 * Follows the desktop updater and shows its state in a dialog. States arrive through a
 * subscription and one initial query, and `updateView` turns the latest one, together with what
 * the user has dismissed, into the content or into nothing. Before an installation the main
 * process asks this page to save its work; a failed save is thrown back and its reason is kept for
 * the error state that follows. `UpdateFace` draws the dialog, and `Updates` supplies the buttons.
 */
import { type ReactNode, useEffect, useId, useState } from 'react'
import type { DovrelDesktop, UpdateState } from '#common/bridge/index.ts'
import { Failure } from '#common/failure.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogTitle,
  Button,
  focusWhole,
  leaveField,
  ProductLogo,
  Progress,
} from '#ui/kit/parts/index.ts'
import { runBeforeUpdateSaves } from '#ui/kit/session/before-update-saves.ts'
import { type DismissedUpdate, type UpdateView, updateView } from './update-view.ts'
import './update-dialog.css'

/** Shows the updater's state, and saves the page's work before an update is installed. */
export function UpdateDialog() {
  // The bridge is checked here, so `Updates` and its hooks run only where states can be subscribed
  // to.
  const desktop = window.dovrelDesktop
  return desktop?.onUpdateState ? <Updates desktop={desktop} /> : null
}

/** The updater reports failures as states, so a rejected call says nothing more. */
const ignore = () => {}

function Updates({ desktop }: { desktop: DovrelDesktop }) {
  const [state, setState] = useState<UpdateState | null>(null)
  // The empty string means that nothing has been dismissed.
  const [dismissed, setDismissed] = useState<DismissedUpdate>('')

  useEffect(() => {
    /** Why this page has stopped the installation; the main process only learns that it has. */
    let refusal = ''
    const stopStates = desktop.onUpdateState(next => {
      // Puts the page's own reason in place of the updater's error text. The next state of any
      // kind then clears it, so it can't turn up in a later, unrelated failure.
      setState(next.status === 'error' && refusal ? { ...next, error: refusal } : next)
      refusal = ''
      // Someone who checks by hand wants an answer, even if the same report was closed before.
      if (next.manual) setDismissed('')
    })
    const stopSaves = desktop.onPrepareUpdate(async () => {
      leaveField()
      try {
        await runBeforeUpdateSaves()
      } catch (error) {
        // Only a `Failure` carries a message for the user; for other errors the updater's own text
        // stays. Both are thrown again, because the rejection is what stops the installation.
        if (error instanceof Failure) refusal = error.message
        throw error
      }
    })
    // Asked for after subscribing, so a change in between isn't missed.
    desktop.getUpdateState().then(setState, ignore)

    // Keeps repeated `online` events from starting overlapping checks. `ignore` swallows a
    // rejection, so the flag is reset after a failure, too.
    let checking = false
    async function checkAgain() {
      if (checking) return
      checking = true
      await desktop.checkForUpdate({ automatic: true }).catch(ignore)
      checking = false
    }
    window.addEventListener('online', checkAgain)
    return () => {
      stopStates()
      stopSaves()
      window.removeEventListener('online', checkAgain)
    }
  }, [desktop])

  const view = updateView(state, dismissed)
  if (!state || !view) return null
  // A new version is remembered by its number: putting off 2.4.0 doesn't hide 2.5.0. Other reports
  // are remembered by status, such as `error`.
  const dismiss = () => setDismissed((view.kind === 'available' && state.version) || state.status)
  const install = () => void desktop.installUpdate().catch(ignore)
  const checkByHand = () => {
    setDismissed('')
    desktop.checkForUpdate().catch(ignore)
  }
  return (
    <UpdateFace view={view} onDismiss={dismiss}>
      {view.kind === 'available' && (
        <>
          <AlertDialogCancel>稍后</AlertDialogCancel>
          <Button onClick={install}>立即更新</Button>
        </>
      )}
      {view.kind === 'failed' && (
        <>
          <AlertDialogCancel>关闭</AlertDialogCancel>
          <Button onClick={checkByHand}>重新检查</Button>
        </>
      )}
      {(view.kind === 'current' || view.kind === 'unavailable') && (
        <AlertDialogCancel variant="default">我知道了</AlertDialogCancel>
      )}
    </UpdateFace>
  )
}

type FaceProps = { view: UpdateView; onDismiss(): void; children: ReactNode }

function UpdateFace({ view, onDismiss, children }: FaceProps) {
  const id = useId()
  // The dialog is labelled by itself and by this heading, so its name is 版本更新 followed by the
  // current heading.
  const heading = `${id}-heading`
  // While work is running the dialog ignores requests to close and shows progress in place of the
  // buttons.
  const running = view.kind === 'working'
  return (
    <AlertDialog open onOpenChange={open => !open && !running && onDismiss()}>
      <AlertDialogContent
        role="dialog"
        id={id}
        className="update"
        data-kind={view.kind}
        aria-label="版本更新"
        aria-labelledby={`${id} ${heading}`}
        aria-describedby={undefined}
        onOpenAutoFocus={focusWhole}
      >
        <ProductLogo size={80} />
        <AlertDialogTitle id={heading} aria-live="polite">
          {view.heading}
        </AlertDialogTitle>
        {view.body && <AlertDialogDescription>{view.body}</AlertDialogDescription>}
        {running ? (
          <div className="update-progress">
            {view.percent !== undefined && (
              <p className="beside">
                下载进度<span className="push">{Math.round(view.percent)}%</span>
              </p>
            )}
            <Progress value={view.percent} label={view.heading} />
          </div>
        ) : (
          <AlertDialogFooter>{children}</AlertDialogFooter>
        )}
      </AlertDialogContent>
    </AlertDialog>
  )
}
