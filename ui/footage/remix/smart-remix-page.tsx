import { Plus } from 'lucide-react'
import { useState } from 'react'
import { CreationHeading, EditModeTabs, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { UnfinishedProjects } from '#ui/creation/switching/unfinished-projects.tsx'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { takeTurn } from '#ui/kit/parts/player/index.ts'
import { WorkName } from '../work-name.tsx'
import { RemixSettings } from './settings/remix-settings.tsx'
import { useRemix } from './use-remix.ts'
import './remix.css'
import { OutputPanel } from './output-panel.tsx'
import { type DialogKind, RemixDialogs } from './remix-dialogs.tsx'

/** A player without sound: giving it the turn pauses all others. */
const silence = { pause() {} }

/** "智能混剪": the user's films cut to what is said, in several ways to choose from. */
export function SmartRemixPage({ onSingle }: { onSingle(): void }) {
  const view = useRemix()
  // Not `locked`: while a remix is made or the outcome of an order is unknown, other videos need a new project.
  const isWorking = view.state.working !== null
  const { store } = useWorkspaceStore()
  const [dialog, setDialog] = useState<DialogKind>()
  function open(next: DialogKind) {
    takeTurn(silence)
    setDialog(next)
  }
  async function begin() {
    const before = store.read().active?.id
    try {
      await leavingProject(() => workspaceActions.selectMode('live', true))
      // Opening the new project has unmounted this page. The next one would otherwise choose its editor itself.
      const now = store.read().active
      if (now?.mode === 'live' && now.id !== before) workspaceActions.patchDraft({ liveEditor: 'remix' }, now.id)
    } catch (error) {
      toastFailure(error)
    }
  }

  return (
    <WorkflowPage spacious>
      <CreationHeading
        title="实拍剪辑"
        description="添加素材、确定声音，生成多种镜头安排。"
        actions={
          <>
            <UnfinishedProjects />
            <Button variant="outline" disabled={isWorking} onClick={() => void begin()}>
              <Plus className="icon" />
              新建项目
            </Button>
          </>
        }
      />
      <div className="footage-bar">
        <EditModeTabs value="remix" disabled={isWorking} onChange={mode => mode === 'single' && onSingle()} />
        <WorkName />
      </div>
      <div className="fills-window settings-and-video remix">
        <RemixSettings {...view} open={open} />
        <OutputPanel {...view} open={open} />
      </div>
      <RemixDialogs {...view} dialog={dialog} onClose={() => setDialog(undefined)} />
    </WorkflowPage>
  )
}
