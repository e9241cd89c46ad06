/*
 * Lets the user edit the copy and start what follows from it: a revision, a legal check, a
 * heartfelt video, a quick video or the step to the voice. The copy itself lives in the workflow,
 * and the page holds only which dialog is open and which action is running. Text requests share
 * one `busy` flag, which locks the editor and most buttons. The actions work on the workflow
 * directly, so their results come back to the page through its state.
 */
import { useBlocker } from '@tanstack/react-router'
import { ArrowRight, Ellipsis, Heart, History, RefreshCw, ShieldCheck, X, Zap } from 'lucide-react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { codePointLength } from '#common/checks.ts'
import { QuickVideoDialog } from '#ui/avatar/index.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { editCopy } from '#ui/creation/model/workflow/changes.ts'
import { openingOf } from '#ui/creation/model/workflow/copy-history.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  catchFocus,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  Spinner,
  StepFooter,
  Tool,
} from '#ui/kit/parts/index.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { CopySheet } from '../copy-sheet.tsx'
import {
  askToGiveUpText,
  keepInHistory,
  revisionReading,
  type TextGeneration,
  type TextWork,
  useOpenRequest,
  useTextGeneration,
  useTextWork,
} from '../requests/index.ts'
import { applyReview, beginHeartfeltVideo, checkCopy, type LegalCheck } from './actions.ts'
import { HistoryDialog, LegalCheckDialog, RevisionDialog } from './dialogs.tsx'
import { createCopyHistory, createVariants, fissionPrefix } from './history.ts'
import './confirm.css'

function useCopyHistory(work: TextWork, fromHistory: TextGeneration['fromHistory']) {
  // Built once by the state's initialiser, so the history store and its open variant survive every
  // render. The `work` and `fromHistory` of the first render are therefore the ones that stay in
  // use.
  const [{ history, variants }] = useState(() => {
    const variants = createVariants({
      userId: work.userId,
      storage: pageStorage(fissionPrefix),
      fromHistory,
      textRequest: cloudApi.textRequest,
      // Variants are kept through the same function as other texts, so they end up in the same
      // history.
      keep: written => keepInHistory(work, written),
    })
    return { variants, history: createCopyHistory({ ...work, cloud: cloudApi, variants, ask: askToGiveUpText }) }
  })
  // Runs on mounting, because a variant may still be open from an earlier visit. The returned
  // `close` shuts the history when the page is left.
  useEffect(() => {
    void variants.checkStored()
    return history.close
  }, [history, variants])
  return history
}

/** The second step of a digital-human video: the copy is read, changed and checked before it is spoken. */
export function CopyConfirmPage() {
  const { state, update } = useWorkflow()
  const work = useTextWork()
  const { busy, run, fromHistory } = useTextGeneration()
  const history = useCopyHistory(work, fromHistory)
  // Only an open request that reads as a revision counts here. It turns the button into a look-up
  // and locks the notes in the dialog.
  const isPending = revisionReading(useOpenRequest()) !== undefined
  const [dialog, setDialog] = useState<'revision' | 'video' | null>(null)
  // Set at the first use of the menu, so that the quick video dialog is not rendered before it can
  // be asked for. Once set it stays set.
  const [hasSeenMenu, setHasSeenMenu] = useState(false)
  const menuButton = useRef<HTMLButtonElement>(null)
  const [checking, setChecking] = useState(false)
  const [check, setCheck] = useState<LegalCheck>()
  const [beginning, setBeginning] = useState(false)
  const { copy, copyTitle } = state
  const isBlank = !copy.trim()
  // The check comes first because it also runs through `run`; otherwise it would be shown as a
  // plain generation.
  const doing = checking ? '正在AI法务检查中' : busy ? '正在生成' : undefined

  /** The report is paid for and can't be fetched again: leaving the page is blocked until it has come. */
  function holdsBack() {
    // The fixed id lets repeated attempts to leave share one notice instead of piling up.
    if (checking) toast.info('请等待AI违禁检查完成', { id: 'copy-check' })
    return checking
  }
  // Holds back navigation within the app only; `enableBeforeUnload: false` leaves out the
  // browser's own question at unloading.
  useBlocker({ shouldBlockFn: holdsBack, enableBeforeUnload: false })

  async function runCheck() {
    setChecking(true)
    // Without a usable report this sets `undefined`, and the dialog stays shut.
    setCheck(await checkCopy(work.workflow, run))
    setChecking(false)
  }
  async function applyCheck() {
    // 'applied' closes the report and goes on to the voice. 'stale' closes it, as it no longer
    // fits the copy. 'kept' means that the replacement was declined, so the report stays open and
    // can be applied later.
    const outcome = check && (await applyReview(work.workflow, check))
    if (outcome !== 'kept') setCheck(undefined)
    if (outcome === 'applied') await navigate({ to: '/voice' })
  }
  async function beginHeartfelt() {
    // Keeps the button busy over all steps, so that a second press can't create a second project.
    setBeginning(true)
    try {
      const session = getDesktopBridge().getSession
      // Handed over as a callback because the page must be left only after the draft of the new
      // project has been filled.
      const open = () => navigate({ to: '/heartfelt-make' })
      await beginHeartfeltVideo(copy, { ...workspaceActions, session, open })
    } catch (error) {
      toastFailure(error, '项目创建失败')
    }
    setBeginning(false)
  }
  function closeVideoDialog() {
    setDialog(null)
    // The menu item that opened the dialog is gone by now, so the focus goes to the button of its
    // menu.
    catchFocus(menuButton.current)
  }

  // Both tools are locked during a text request, but the menu stays usable with a blank copy: only
  // the check needs a text, while the history can supply one.
  const tools = (
    <>
      <Menu onOpenChange={() => setHasSeenMenu(true)}>
        <MenuTrigger asChild disabled={busy}>
          <Tool ref={menuButton} label="更多文案操作">
            <Ellipsis className="icon" />
          </Tool>
        </MenuTrigger>
        <MenuContent align="end">
          <MenuItem onSelect={history.open}>
            <History className="icon" />
            历史文案
          </MenuItem>
          <MenuItem disabled={isBlank} onSelect={runCheck}>
            <ShieldCheck className="icon" />
            AI违禁检查
          </MenuItem>
          <MenuItem onSelect={() => setDialog('video')}>
            <Zap className="icon" />
            文案一键产出视频
          </MenuItem>
        </MenuContent>
      </Menu>
      <Tool label="关闭并返回文案生成" disabled={busy} onClick={() => void navigate({ to: '/industry' })}>
        <X className="icon" />
      </Tool>
    </>
  )

  // The heading falls back from the title to the opening of the copy, and to a fixed name when the
  // copy is blank. Edits go through `editCopy` on the latest state, not on the state of this
  // render.
  return (
    <WorkflowPage>
      <WorkflowPageHeader title={copyTitle || openingOf(copy).trim() || '文案确认'} action={tools} />
      <CopySheet
        aria-label="文案内容"
        placeholder="在这里写下或粘贴要念的文案"
        value={copy}
        disabled={busy}
        working={doing}
        onChange={text => update(before => editCopy(before, text))}
      >
        {doing && <Spinner />}
        <p className="quiet">
          <span role="status">{doing ?? '文案内容'}</span> · 默认口吻 · {codePointLength(copy)} 字
        </p>
      </CopySheet>
      <StepFooter reason={isBlank && '请先输入文案'}>
        <Button variant={isPending ? 'secondary' : 'outline'} disabled={busy} onClick={() => setDialog('revision')}>
          <RefreshCw className="icon" />
          {isPending ? '查询上次生成结果' : '不满意，重新生成'}
        </Button>
        <Button variant="outline" busy={beginning} disabled={busy || isBlank} onClick={() => void beginHeartfelt()}>
          <Heart className="icon" />
          制作走心视频
        </Button>
        <Button disabled={busy || isBlank} onClick={() => void navigate({ to: '/voice' })}>
          满意，前往配音
          <ArrowRight className="icon" />
        </Button>
      </StepFooter>

      <RevisionDialog
        open={dialog === 'revision'}
        work={work}
        busy={busy}
        pending={isPending}
        onClose={() => setDialog(null)}
      />
      <LegalCheckDialog report={check?.report} onClose={() => setCheck(undefined)} onApply={applyCheck} />
      <HistoryDialog history={history} busy={busy} />
      <Suspense>
        {hasSeenMenu && <QuickVideoDialog open={dialog === 'video'} onOpenChange={closeVideoDialog} />}
      </Suspense>
    </WorkflowPage>
  )
}
