/*
 * Puts together the screen that finds copies to start from and turns them into new ones. A screen
 * object, created once per mount, owns the state and the actions; the components here subscribe to
 * its store and pass it down. It reaches values that change with each render through getters, and
 * effects tie it to the loaded workflow, to navigation and to unmounting. One of three views is
 * shown at a time, with the dialogs rendered beside it.
 */
import { useBlocker } from '@tanstack/react-router'
import { ArrowLeft, Settings2 } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { Button, PageHead } from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { LibraryBrowser } from '../library/library-browser.tsx'
import { ContextNotice } from '../library/pieces.tsx'
import { type IndustryPreference, useIndustryPreference } from '../library/queries.ts'
import { IndustryPreferenceDialog, ReplicateDialog } from '../library/recommendations.tsx'
import { createLibrarySearch } from '../library/topics.ts'
import { keepInHistory, moveHistory, useTextGeneration, useTextWork } from '../requests/index.ts'
import { ResultDialog, StructureDialog } from './generation-dialogs.tsx'
import { ResultsView } from './results-view.tsx'
import { createReferenceScreen, type View } from './screen/index.ts'
import { previewTopicSearch, topicSearch } from './search/topic-search.ts'
import { transcriptions } from './search/transcriptions.ts'
import { StartView } from './start-view.tsx'
import { Trouble, Waits } from './waits.tsx'
import './reference.css'

/** The reference screen: finds successful copies to start from. `back` stands at the top of its first view. */
export const CopyReferenceWorkspace = ({ back }: { back?: ReactNode }) => (
  <Workspace key={accountKey(useSession())} back={back} />
)

/**
 * The account key on this component remounts it when the account changes, so the screen object and
 * its state are not carried over to another user.
 */
function Workspace({ back }: { back: ReactNode }) {
  const userId = useSession().user?.id ?? null
  const workflow = useWorkflow()
  const texts = useTextGeneration()
  const work = useTextWork()
  const preference = useIndustryPreference(userId)
  // The screen outlives the render that created it. Values that it needs later are read from here
  // at the time of the call; captured directly, they would stay those of the first render.
  const latest = useLatest({ texts, work, preference })
  // The initialiser runs once per mount, so userId and workflow are fixed for the life of the
  // screen. Outside the desktop shell it gets the preview search in place of the real one.
  const [screen] = useState(() =>
    createReferenceScreen({
      userId,
      workflow,
      isPreview: !isDesktopShell(),
      storage: localStorage,
      ...transcriptions,
      libraryDetail: cloudApi.libraryDetail,
      copyStructures: cloudApi.copyStructures,
      library: createLibrarySearch(cloudApi),
      topics: isDesktopShell() ? topicSearch : previewTopicSearch,
      // Functions, not values: each call looks up what the latest render provided, such as
      // industries that were loaded after the screen was made.
      texts: () => latest.current.texts,
      keep: written => keepInHistory(latest.current.work, written),
      moveHistory: () => moveHistory(latest.current.work),
      industries: () => latest.current.preference.industries,
      openCopy: () => navigate({ to: '/copy' }),
    }),
  )
  const { hydrated } = workflow
  const { industry, industryStatus: status } = workflow.state
  // The effect returns screen.leave without calling it, so React runs it as the cleanup on
  // unmount.
  useEffect(() => screen.leave, [screen])
  // Only navigation inside the app can be held back. Closing or reloading the window raises no
  // prompt from here.
  useBlocker({ shouldBlockFn: screen.holdsBack, enableBeforeUnload: false })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a missing history starts with the last keyword
  useEffect(() => {
    // Until the workflow has been restored, its industry and status are not yet the saved ones, so
    // nothing is read or ended on their account.
    if (!hydrated) return
    // Runs before the history is read, and again whenever the industry changes.
    screen.endForeignSearch()
    screen.readHistory()
  }, [screen, hydrated, industry])

  const state = useStore(screen.store)
  // The bundle that the views and dialogs share. Here busy means that a text is being generated;
  // handing a copy over is tracked separately in state.handingOver.
  const view: View = { screen, state, status, industry, busy: texts.busy }
  const { categories, industries, preferredIndustryId, savePreference } = preference
  // The order decides the view: an open library wins over results, and results need both cards and
  // a status other than idle. With 24 cards and an idle status the start view appears.
  return (
    <div className="copy-reference">
      {state.libraryOpen ? (
        <LibraryView {...view} preference={preference} />
      ) : state.results.items.length > 0 && status !== 'idle' ? (
        <ResultsView {...view} />
      ) : (
        <StartView {...view} preference={preference} back={back} />
      )}
      <Waits {...view} />
      <IndustryPreferenceDialog
        open={state.preferenceOpen}
        onOpenChange={preferenceOpen => screen.set({ preferenceOpen })}
        industries={industries}
        industryId={preferredIndustryId}
        loading={categories.isLoading}
        error={categories.isError}
        onRetry={() => categories.refetch()}
        onSave={id => {
          // The outcome goes back to the dialog. If saving fails, the library keeps the industry
          // it had.
          const isSaved = savePreference(id)
          // Clearing the preference passes no id, which becomes an empty string here, since the
          // library filter holds a string.
          if (isSaved) screen.set({ libraryIndustryId: id ?? '' })
          return isSaved
        }}
      />
      <ReplicateDialog
        item={state.replicating}
        busy={texts.busy || state.handingOver}
        onClose={() => screen.set({ replicating: null })}
        onUseOriginal={screen.useLibraryOriginal}
        onGenerate={item => {
          // The dialog is closed before generation starts, so the waiting and result displays do
          // not come up behind it.
          screen.set({ replicating: null })
          void screen.generateFromReference(item, 'rewrite')
        }}
      />
      <StructureDialog {...view} />
      <ResultDialog {...view} />
    </div>
  )
}

/**
 * Takes the preference out of the props, so that the rest can be passed on as a plain View.
 */
function LibraryView({ preference: { preferredIndustry }, ...view }: View & { preference: IndustryPreference }) {
  const { screen, state, busy } = view
  // The header controls are locked only during generation, while the browser below is also locked
  // while a copy is being handed over. That keeps a second copy from being chosen in the meantime.
  return (
    <>
      <PageHead
        title="行业文案库"
        lead={
          <Button variant="ghost" className="way-back" disabled={busy} onClick={screen.closeLibrary}>
            <ArrowLeft className="icon" />
            返回行业搜索
          </Button>
        }
        actions={
          <Button variant="outline" disabled={busy} onClick={() => screen.set({ preferenceOpen: true })}>
            <Settings2 className="icon" />
            {preferredIndustry ? `我的行业：${preferredIndustry.name}` : '设置我的行业'}
          </Button>
        }
      />
      <ContextNotice disabled={busy} />
      <Trouble {...view} />
      <LibraryBrowser
        initialIndustryId={state.libraryIndustryId}
        busy={busy || state.handingOver}
        onGenerate={screen.generateFromReference}
        onUseOriginal={screen.useLibraryOriginal}
      />
    </>
  )
}
