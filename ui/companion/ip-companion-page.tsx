/*
 * Shows the companion screens of one account: the centre, the calendar or, in its place, the
 * planner, with dialogs on top. One page object per mount holds the shared state; components read
 * slices of it through useCompanion and change it through the page's methods. The URL drives it:
 * usePlace hands the view and the ids in the search to the page once the store has been read.
 * useOutputSync starts a sync when neither the page nor the creation workspace is occupied, and
 * stops it when that changes.
 */
import { useParams, useRouter, useSearch } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import type { CopyVariant } from '#common/companion/state.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  FailedFace,
  Failure,
  LoadingFace,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { CalendarView } from './calendar/calendar-view.tsx'
import { ManageDialog } from './calendar/manage-dialog.tsx'
import { CentreView } from './centre-view.tsx'
import { companionNeeds } from './needs.ts'
import { createCompanionPage, UNSYNCED } from './page/companion-page.ts'
import { CompanionContext, useCompanion, useCompanionPage } from './page/context.ts'
import { NO_AUDIENCE } from './page/planner.ts'
import type { CompanionPlace } from './page/state.ts'
import { PlannerView } from './topics/planner-view.tsx'
import { TopicBriefEditor } from './topics/topic-brief-editor.tsx'
import { TopicOverviewDialog } from './topics/topic-overview.tsx'

/** "导师陪跑" and "内容日历", remounted for each account. */
export const IpCompanionPage = () => <Companion key={accountKey(useSession())} />

function Companion() {
  const { user, generation } = useSession()
  const { store: workspace } = useWorkspaceStore()
  // The initialiser runs once per mount, so user and generation are captured here for good. That
  // holds because another account key mounts a new component.
  const [page] = useState(() =>
    createCompanionPage(
      companionNeeds(user && { ownerId: user.id, generation }, () => {
        // Read from the store when the page asks, not through a hook, as this closure outlives the
        // first render and would go on reporting its values.
        const { loading, busy, following } = workspace.read()
        return !(loading || busy || following)
      }),
    ),
  )
  // What show returns is the clean-up of this effect.
  useEffect(() => page.show(), [page])
  return (
    <CompanionContext value={page}>
      <View />
      <CompanionDialogs />
    </CompanionContext>
  )
}

function View() {
  const { view = 'calendar' } = useParams({ strict: false })
  const isLoading = useCompanion(state => state.loading)
  const isUnread = useCompanion(state => state.unread)
  const isPlanning = useCompanion(state => state.planning)
  const error = useCompanion(state => state.error)
  // An open dialog shows the error itself.
  const isCovered = useCompanion(({ selected, edited, managing, copyTopic }) =>
    Boolean(selected || edited || managing || copyTopic),
  )
  const { load } = useCompanionPage()
  // Both hooks stand before the early returns, since React needs the same hooks in each render.
  // They therefore also run while the loading or failed face is shown, and have their own guards.
  usePlace(view)
  useOutputSync(view)
  if (isLoading) return <LoadingFace label="正在读取陪跑内容…" />
  // If the store can't be read, an empty calendar would look like lost data.
  if (isUnread && view !== 'center')
    return <FailedFace title="内容日历没有打开" text={error} onRetry={() => void load()} />
  // With an unread store, only the centre gets this far, and the line for the error below then
  // tells what went wrong.
  return (
    <>
      <Trouble view={view} />
      {error && !isCovered && <Failure title="这一步没有完成" cause={error} />}
      {view === 'center' ? <CentreView /> : isPlanning ? <PlannerView /> : <CalendarView />}
    </>
  )
}

/** An error in the background, with a button to fix it. */
function Trouble({ view }: { view: string }) {
  const trouble = useCompanion(state => state.trouble)
  const { sync, planner } = useCompanionPage()
  if (!trouble) return null
  const { title, cause, code } = trouble
  const isUnsynced = title === UNSYNCED
  // Only relevant where topics are shown.
  if (isUnsynced && view === 'center') return null
  // Unsynced topics get a retry, a missing audience gets a way to fill it in. With any other code
  // this is false, and the failure appears without a button.
  const mend = isUnsynced
    ? { label: '重试', run: sync }
    : code === NO_AUDIENCE && {
        label: '去补充',
        run() {
          planner.awaitReturn()
          return navigate({ to: '/my-context', search: { category: 'audience' } })
        },
      }
  const button = mend && (
    <Button variant={isUnsynced ? 'outline' : 'default'} size="sm" onClick={() => void mend.run()}>
      {mend.label}
    </Button>
  )
  return <Failure title={title} cause={cause} action={button} />
}

/** Opens the topic, batch or diagnosis that the URL names. */
function usePlace(view: string) {
  const page = useCompanionPage()
  const { topic, batch, diagnosis, insight } = useSearch({ strict: false }) as Omit<CompanionPlace, 'view'>
  const isUnread = useCompanion(state => state.unread)
  const router = useRouter()
  // Starts with the current view, so the first run of the effect doesn't count as a change.
  const before = useRef(view)
  // Effects run in the order in which they are declared: on a change of view, changeView comes
  // before arrive. The other way round, it would act on the place that has just been opened.
  useEffect(() => {
    if (before.current !== view) page.changeView()
    before.current = view
  }, [page, view])
  useEffect(() => {
    // The ids can't be looked up in a store that wasn't read. After a successful retry isUnread
    // changes, which runs this effect again and opens the place then.
    if (isUnread) return
    const place = { view, topic, batch, diagnosis, insight }
    void page.arrive(place)
    // The planner has the calendar's URL, so a click on the same navigation link must lead back to the calendar.
    return router.subscribe('onBeforeNavigate', ({ hrefChanged }) => {
      // A new address changes the dependencies, which runs the effect anyway. This listener
      // handles a click that leaves the address as it is, where React sees no change.
      if (hrefChanged) return
      page.changeView()
      void page.arrive(place)
    })
  }, [page, router, isUnread, view, topic, batch, diagnosis, insight])
}

/** Syncs the topics' results after loading, and only while no project is being saved. */
function useOutputSync(view: string) {
  const { sync, stopSync } = useCompanionPage()
  const isLoading = useCompanion(state => state.loading)
  const isUnread = useCompanion(state => state.unread)
  const isOpening = useWorkspaceValue('loading')
  const isBusy = useWorkspaceValue('busy')
  // biome-ignore lint/correctness/useExhaustiveDependencies: syncs again when the view changes
  useEffect(() => {
    // When the workspace becomes busy, the clean-up of the previous run stops the sync, and this
    // guard holds back the next one until all four flags are false.
    if (isLoading || isUnread || isOpening || isBusy) return
    void sync()
    return stopSync
  }, [sync, stopSync, view, isLoading, isUnread, isOpening, isBusy])
}

/** The dialogs of the calendar. */
function CompanionDialogs() {
  // They would cover the sign of the project that is being opened, with its "取消".
  const isOpening = useWorkspaceValue('opening') !== null
  const page = useCompanionPage()
  const edited = useCompanion(state => state.edited)
  const isManaging = useCompanion(state => state.managing)
  const busy = useCompanion(state => state.busy)
  const error = useCompanion(state => state.error)
  return (
    <>
      {!isOpening && <Overview />}
      {edited && (
        <TopicBriefEditor
          initial={edited}
          busy={busy}
          errorText={error}
          onClose={() => page.set({ edited: null, error: '' })}
          onSave={(draft, opened) => void page.saveTopic(draft, opened)}
        />
      )}
      {isManaging && <ManageDialog />}
      {!isOpening && <CopyVariantDialog />}
    </>
  )
}

function Overview() {
  const page = useCompanionPage()
  const selected = useCompanion(state => state.selected)
  // Prefers the stored topic, so that the open dialog follows changes made to it, for example by a
  // sync. The selected one is the fallback for a topic that isn't in the list.
  const stored = useCompanion(({ companion }) => companion.topics.find(({ id }) => id === selected?.id))
  const busy = useCompanion(state => state.opening)
  const error = useCompanion(state => state.error)
  const topic = stored ?? selected
  if (!topic) return null
  return (
    <TopicOverviewDialog
      topic={topic}
      busy={busy}
      errorText={error}
      onClose={() => page.set({ selected: null, error: '' })}
      onOpen={target => void page.create(target, topic)}
      onViewOutput={(target, projectId) => void page.openOutput(target, projectId)}
    />
  )
}

const variants: readonly [CopyVariant, string][] = [
  ['original', '原创'],
  ['rewrite', '仿写'],
  ['secondary', '结构二创'],
]

function CopyVariantDialog() {
  const page = useCompanionPage()
  const topic = useCompanion(state => state.copyTopic)
  // Tells which button shows the progress. It outlives the closing of the dialog, as the component
  // stays mounted, but has an effect only while busy.
  const [pressed, setPressed] = useState<CopyVariant>()
  const busy = useCompanion(state => state.opening)
  const error = useCompanion(state => state.error)
  if (!topic) return null
  // The dialog is open for as long as it is rendered, so a change can only mean closing. Clearing
  // copyTopic removes it.
  return (
    <Dialog open onOpenChange={() => page.set({ copyTopic: null, error: '' })}>
      <DialogContent className="copy-variants">
        <DialogHeader>
          <DialogTitle>选择文案创作方式</DialogTitle>
          <DialogDescription className="cut" title={topic.title}>
            {topic.title}
          </DialogDescription>
        </DialogHeader>
        <div className="beside">
          {variants.map(([variant, name]) => (
            <Button
              key={variant}
              variant={variant === 'original' ? 'default' : 'secondary'}
              busy={busy && pressed === variant}
              disabled={busy && pressed !== variant}
              onClick={() => {
                // Set together with the start of the creation, so that the busy state finds its
                // button: after "仿写", that one shows progress and the other two are disabled.
                setPressed(variant)
                void page.create('copy', topic, variant)
              }}
            >
              {name}
            </Button>
          ))}
        </div>
        {error && <Failure title="没有打开" cause={error} />}
      </DialogContent>
    </Dialog>
  )
}
