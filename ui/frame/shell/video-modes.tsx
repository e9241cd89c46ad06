/*
 * Lists the video modes in the sidebar and puts the steps of the open mode below its button. The
 * workspace's mode, loading state and pending opening, together with the path, decide which entry
 * is open and which one is waiting. Clicking a button hands its entry to `useSelectModeEntry`,
 * while the steps are ordinary links.
 */
import { useRouter } from '@tanstack/react-router'
import { Copy, Heart, Lightbulb, type LucideIcon, Scissors, ShoppingBag, SquareUserRound, Store } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { catchFocus, Spinner } from '#ui/kit/parts/index.ts'
import { NavLink, NavTooltip } from './nav-link.tsx'
import {
  type EntryMode,
  entryHasMode,
  isCurrentStep,
  type ModeEntry,
  openStepMode,
  stepsOf,
  videoModeEntries,
} from './navigation.ts'
import { useSelectModeEntry } from './select-mode-entry.ts'

/**
 * Typed as a full record, so a new `EntryMode` doesn't compile until it has an icon here.
 */
const icons: Record<EntryMode, LucideIcon> = {
  digital: SquareUserRound,
  motion: Copy,
  store_visit: Store,
  heartfelt: Heart,
  product_oral: ShoppingBag,
  creative: Lightbulb,
  live: Scissors,
}

type Place = { path: string; collapsed: boolean; shellBusy: boolean }

/** The video modes, with the steps of the current one. */
export function VideoModes({ path, collapsed, shellBusy }: Place) {
  const mode = useWorkspaceValue('mode')
  const loading = useWorkspaceValue('loading')
  const opening = useWorkspaceValue('opening')
  // Takes the path as well as the workspace's mode, and `opening.from` while another mode is being
  // opened. The result is null when no mode's steps are to be shown.
  const stepMode = openStepMode(path, {
    pendingNavMode: opening?.from ?? null,
    workspaceMode: mode,
  })
  return (
    <div data-onboarding="video-entries">
      {videoModeEntries.map(entry => {
        // `open` and `pending` are worked out separately, so one entry can still show its steps
        // while another one spins.
        const open = stepMode !== null && entryHasMode(entry.mode, stepMode)
        const pending = opening !== null && entryHasMode(entry.mode, opening.mode)
        return (
          <div key={entry.mode}>
            <ModeButton
              entry={entry}
              open={open}
              pending={pending}
              collapsed={collapsed}
              disabled={shellBusy || loading}
            />
            {open && (
              <Steps
                entry={entry}
                path={path}
                collapsed={collapsed}
                disabled={loading || (entry.mode !== 'digital' && shellBusy)}
              />
            )}
          </div>
        )
      })}
    </div>
  )
}

type ModeButtonProps = { entry: ModeEntry; open: boolean; pending: boolean; collapsed: boolean; disabled: boolean }

function ModeButton({ entry, open, pending, collapsed, disabled }: ModeButtonProps) {
  const router = useRouter()
  const select = useSelectModeEntry()
  const button = useRef<HTMLButtonElement>(null)
  const Icon = icons[entry.mode]

  // While a mode is being opened the sidebar is inert and loses the focus.
  useEffect(() => {
    // Returns a cleanup only while pending. React runs it once `pending` turns false or the button
    // goes away, which is when the opening has ended; an effect that ran without `pending` leaves
    // nothing to do.
    if (pending) return () => catchFocus(button.current)
  }, [pending])

  // Pointing at or focusing the button already loads the route, so less is left to wait for at the
  // click.
  const preload = () => void router.preloadRoute({ to: entry.route })
  return (
    <NavTooltip label={entry.label} enabled={collapsed}>
      <button
        ref={button}
        type="button"
        className="row"
        aria-label={entry.label}
        aria-current={open ? 'location' : undefined}
        aria-busy={pending || undefined}
        disabled={disabled}
        onPointerEnter={preload}
        onFocus={preload}
        onClick={() => void select(entry)}
      >
        {pending && collapsed ? <Spinner /> : <Icon className="icon" />}
        {!collapsed && entry.label}
        {pending && !collapsed && <Spinner className="push" />}
      </button>
    </NavTooltip>
  )
}

/**
 * `disabled` differs from that of the mode's button: a busy shell locks the steps of every mode
 * but `digital`, whereas loading locks them all.
 */
type StepsProps = { entry: ModeEntry; path: string; collapsed: boolean; disabled: boolean }

/**
 * The step that matches the path gets `'step'` as its `current`, the others get `false`.
 */
const Steps = ({ entry, path, collapsed, disabled }: StepsProps) => (
  <ol className="steps" aria-label={`${entry.label}步骤`}>
    {stepsOf(entry).map(step => (
      <li key={step.route}>
        <NavLink
          to={step.route}
          label={step.label}
          collapsed={collapsed}
          disabled={disabled}
          current={isCurrentStep(entry.mode, step, path) && 'step'}
        />
      </li>
    ))}
  </ol>
)
