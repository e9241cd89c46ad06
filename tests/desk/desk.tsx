/*
 * Puts the creation hooks behind plain buttons and shows their state to page scripts through
 * `window.desk`. `Desk` writes that object while it renders, and `VideoDesk`, its child for
 * projects of other modes, adds the video run to it. What a script reads there is thus as recent
 * as the last render.
 */
import type { GenerationKind } from '#common/creation/jobs.ts'
import { useCloudGeneration, useTitleGeneration, useVoicePreview } from '#ui/creation/orders/use-generation.ts'
import { type CreationGeneration, useCreationGeneration } from '#ui/creation/runs/use-creation-generation.ts'
import { useQuickVideo } from '#ui/creation/runs/use-quick-video.ts'
import { type CreationWorkspace, useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow, type Workflow } from '#ui/creation/workspace/workflow.tsx'
import { Button } from '#ui/kit/parts/index.ts'

/** What the providers hold at this moment. */
export type DeskView = {
  workspace: CreationWorkspace
  workflow: Workflow
  isMakingVideo: boolean
  /**
   * Present only when the last render of `Desk` showed `VideoDesk`: an active project whose mode
   * isn't `digital`.
   */
  video?: CreationGeneration
}

declare global {
  interface Window {
    desk: DeskView
  }
}

/**
 * Calls the handler without the click event and drops its promise, so handlers with optional
 * arguments can be passed as they are.
 */
const Press = ({ name, onPress }: { name: string; onPress(): unknown }) => (
  <Button onClick={() => void onPress()}>{name}</Button>
)

/**
 * A component of its own for each kind, because the hook is bound to one kind.
 */
function Step({ name, kind }: { name: string; kind: GenerationKind }) {
  const { generate } = useCloudGeneration(kind)
  return <Press name={name} onPress={generate} />
}

/** The form of all projects but those of digital humans. */
function VideoDesk() {
  const video = useCreationGeneration()
  // `Desk` renders before its child, so the object exists by now. When only this component renders
  // again, it updates the same object.
  window.desk.video = video
  return (
    <>
      <Press name="视频" onPress={() => video.generate()} />
      <Press name="提示词" onPress={video.optimize} />
      <Press name="采用" onPress={video.acceptCandidate} />
    </>
  )
}

/** In the place of the creation screens that aren't built yet: one button for everything that can be ordered. */
export function Desk() {
  const workspace = useCreationWorkspace()
  const workflow = useWorkflow()
  const { start, busy } = useQuickVideo()
  const title = useTitleGeneration()
  const preview = useVoicePreview()
  // A new object at each render, so a `video` from a project that was open before doesn't linger.
  window.desk = { workspace, workflow, isMakingVideo: busy }
  return (
    <section id="desk" className="beside">
      <h1>工作台</h1>
      {workspace.mode === 'digital' ? (
        <>
          <Step name="配音" kind="voice" />
          <Step name="数字人" kind="avatar" />
          <Step name="包装" kind="effects" />
          <Step name="封面" kind="cover" />
          <Step name="换装" kind="outfit" />
          <Press name="标题" onPress={title.generate} />
          <Press name="试听" onPress={() => preview.generate()} />
          <Press name="一键成片" onPress={() => start('custom')} />
        </>
      ) : (
        workspace.active && <VideoDesk />
      )}
    </section>
  )
}
