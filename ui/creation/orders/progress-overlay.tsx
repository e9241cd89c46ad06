/*
 * Shows a modal dialog with the progress of whatever is being made. The kind in `shown` picks one
 * of two bodies: one for the effects, with a list of steps, and one for everything else. Both turn
 * the progress into a percentage and a status text and hand these to `ProgressBar`, which shows a
 * failure notice instead of the figure while the progress can't be read. The effects body also
 * asks the desktop bridge each second for the time left while the portrait step runs.
 */
import { Dialog } from 'radix-ui'
import { useEffect, useState } from 'react'
import { isRecord } from '#common/checks.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, DialogFooter, Failure } from '#ui/kit/parts/index.ts'
import { returnFocus } from '#ui/kit/parts/over/return-focus.ts'
import {
  effectStatusText,
  effectSteps,
  effectsHeading,
  generationHeading,
  generationStatusText,
  remainingText,
  shownPercent,
} from '../model/requests/progress.ts'
import type { ShownProgress } from './state.ts'
import './orders.css'

type ProgressBarProps = {
  label: string
  /**
   * Undefined when no percentage is known. The figure then gives way to "处理中…", and the bar gets
   * no `value`, which makes it indeterminate. With 40 and the text "正在生成", a screen reader gets
   * "40%，正在生成".
   */
  percent: number | undefined
  text: string
  /** The progress can't be read: `text` says why. */
  unreachable?: boolean
}

/** The progress of an order as a large percentage and a bar. */
export const ProgressBar = ({ label, percent, text, unreachable }: ProgressBarProps) => (
  <>
    {unreachable ? (
      <Failure
        title="暂时无法获取进度"
        cause={
          <>
            {text}
            <br />
            恢复后会自动继续，无需重新生成。
          </>
        }
      />
    ) : percent === undefined ? (
      <p className="order-figure">
        处理中<span className="dots">…</span>
      </p>
    ) : (
      <p className="order-figure counted">{percent}%</p>
    )}
    <progress
      className="progress"
      max={100}
      value={percent}
      aria-label={label}
      aria-valuetext={percent === undefined ? text : `${percent}%，${text}`}
    />
  </>
)

/**
 * Extract keeps a union member only if its whole `kind` fits, so this works for 'effects', which
 * has a member to itself. A kind that shares a member with others would give `never`.
 */
type Shown<Kind> = Extract<ShownProgress, { kind: Kind }>
type EffectsProps = Shown<'effects'>
type StepProps = Exclude<ShownProgress, EffectsProps>

type OverlayProps = {
  shown: ShownProgress
  /** Stops waiting; only once that takes too long. */
  onLeave?(): void
}

/**
 * A dialog over the whole window that shows the progress. It stays mounted between the steps of a one-click video, so
 * that it doesn't flicker.
 */
export function ProgressOverlay({ shown, onLeave }: OverlayProps) {
  const focus = returnFocus(undefined, undefined)
  // `open` is fixed and has no change handler, so neither Escape nor a click outside closes the
  // dialog. It goes away when the parent stops rendering it. The explicit undefined
  // `aria-describedby` tells Radix that a description is left out on purpose.
  return (
    <Dialog.Root open>
      <Dialog.Portal>
        <Dialog.Overlay className="shade">
          <Dialog.Content {...focus} className="dialog making" aria-describedby={undefined}>
            {shown.kind === 'effects' ? (
              <EffectsProgressOverlay {...shown} />
            ) : (
              <GenerationProgressOverlay {...shown} />
            )}
            {onLeave && (
              <DialogFooter>
                <p className="small note" role="status">
                  云端会继续生成，稍后可查询本次结果，不会重复计费。
                </p>
                <Button variant="outline" onClick={onLeave}>
                  不再等待
                </Button>
              </DialogFooter>
            )}
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function GenerationProgressOverlay({ kind, progress, message, unreachable, photoEditTarget }: StepProps) {
  // While unreachable, the raw message is the reason for the failure and is shown by
  // `ProgressBar`. The status line below is then left empty, so that the reason doesn't appear
  // twice.
  const text = unreachable ? message : generationStatusText(kind, message, progress, photoEditTarget)
  return (
    <>
      <Dialog.Title>{generationHeading(kind, photoEditTarget)}</Dialog.Title>
      <ProgressBar label="生成阶段进度" percent={shownPercent(progress)} text={text} unreachable={unreachable} />
      <p className="beside small quiet">
        阶段进度
        <span className="push" role="status">
          {!unreachable && text}
        </span>
      </p>
    </>
  )
}

/** Polls the remaining seconds of a portrait beautification on this machine. */
function usePortraitRemaining(isRunning: boolean): number | undefined {
  const [remaining, setRemaining] = useState<number>()
  useEffect(() => {
    if (!isRunning) return
    // Clearing the timer can't recall a request already under way. Without this flag its late
    // answer would bring back a value that the cleanup has just reset.
    let mounted = true
    async function ask() {
      const activity = await getDesktopBridge().portraitActivity()
      if (!mounted || !isRecord(activity)) return
      // Gives `false` unless the machine is rendering and reports its progress, so the type check
      // below maps both that and a malformed value to undefined. With mode 'render' and
      // `remaining` 12 the result is 12; with any other mode it is undefined.
      const left = activity.mode === 'render' && isRecord(activity.progress) && activity.progress.remaining
      setRemaining(typeof left === 'number' ? left : undefined)
    }
    // After a failed poll the last value stays.
    const asking = () => void ask().catch(() => {})
    // The interval fires for the first time after a second, so the first request is made here.
    asking()
    const timer = setInterval(asking, 1000)
    return () => {
      mounted = false
      clearInterval(timer)
      setRemaining(undefined)
    }
  }, [isRunning])
  return remaining
}

const words = { done: '已完成', active: '处理中', waiting: '等待处理' }

function EffectsProgressOverlay({ parts, progress, message, unreachable }: EffectsProps) {
  const steps = effectSteps(parts, progress?.stage)
  // If several steps are active the last one is named, and if none is, the final step of the list.
  // With an empty list the name stays blank.
  const current = steps.findLast(({ state }) => state === 'active') ?? steps.at(-1)
  const text = unreachable ? message : effectStatusText(message, progress, parts)
  // Relies on `effectSteps` putting the portrait step first when `parts.portrait` is set. The hook
  // below must run on every render, so this flag, not a condition around the call, starts and
  // stops the polling.
  const isBeautifying = parts.portrait && steps[0]?.state === 'active'
  const remaining = usePortraitRemaining(isBeautifying)
  return (
    <>
      <Dialog.Title>{effectsHeading(parts)}</Dialog.Title>
      <p className="quiet">
        正在执行 <b>{current?.name}</b>
      </p>
      <ProgressBar label="剪辑阶段进度" percent={shownPercent(progress)} text={text} unreachable={unreachable} />
      <p className="small quiet" role="status">
        {!unreachable && text}
      </p>
      {isBeautifying && <p className="small quiet remaining">{remaining !== undefined && remainingText(remaining)}</p>}
      <ol className="steps" aria-label="智能剪辑处理步骤">
        {steps.map(({ name, state }) => (
          <li key={name}>
            <span className="row" data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
              {name}
              <span className="push small">{words[state]}</span>
            </span>
          </li>
        ))}
      </ol>
    </>
  )
}
