import { useEffect } from 'react'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import { directorScriptIssues } from '#ui/creation/model/form/director.ts'
import { validateCreation } from '#ui/creation/model/form/validation.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { CreationModePage } from '#ui/creation/pieces/layout/creation-mode-page.tsx'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import {
  useCreationWorkspace,
  useWorkspaceStore,
  useWorkspaceValue,
} from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { EmptyFace, Tab, TabList, Tabs } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { DirectorScriptEditor } from '../director/director-script-editor.tsx'
import { useCommerceDirector } from '../director/use-commerce-director.ts'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { CommerceSetup } from './commerce-setup.tsx'
import { completeBrief } from './rules.ts'
import '../pieces/composer.css'
import './product.css'

const modes = { store: ['store_visit'], product: ['product_oral', 'product_showcase'] } as const

/** "商品视频" and "探店引流": a video that is planned shot by shot from a few pictures. */
export const CommercePage = ({ scene }: { scene: 'product' | 'store' }) => (
  <CreationModePage modes={modes[scene]}>
    <CommerceComposer stage={1} />
  </CreationModePage>
)

/** "AI导演脚本" of the product or store video that is open. */
export function CommerceDirectorPage() {
  const loading = useWorkspaceValue('loading')
  const mode = useWorkspaceValue('mode')
  const projectId = usePicked(useWorkspaceStore().store, ({ active }) => active?.id)
  if (loading) return <p className="quiet">正在读取导演脚本…</p>
  if (isCommerceMode(mode)) return <CommerceComposer key={projectId} stage={2} />
  return <EmptyFace title="请先选择商品视频或探店引流项目并添加素材。" />
}

/** A product or store video: first its inputs, then the script that the AI director has planned. */
function CommerceComposer({ stage }: { stage: 1 | 2 }) {
  const { active, mode, busy, patchDraft } = useCreationWorkspace()
  const editor = useCreationGeneration()
  const director = useCommerceDirector(editor)
  const { form, model, running, pending, update, readForm } = editor
  const issues = validateCreation(mode, form, model, true, true)
  const locked = busy || running || director.planning || pending

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the stage is opened, whichever way led there
  useEffect(() => {
    patchDraft({ commerceStep: stage }, active?.id)
    const commerce = completeBrief(readForm().commerce)
    if (commerce) update({ commerce })
  }, [])

  const isDue = stage === 2 && !director.draft && form.commerce.directorEnabled === true && issues.length === 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: the plan begins when everything is there for it
  useEffect(() => {
    if (isDue) void director.plan()
  }, [isDue])

  async function confirm() {
    const { draft, stale, source } = director
    const { commerce } = readForm()
    if (!draft?.script || stale || directorScriptIssues(draft.script, mode, form).length > 0) return
    const confirmed = { requestKey: draft.key, source, confirmed: true, script: draft.script } as const
    await editor.generate(false, update({ commerce: { ...commerce, director: confirmed } }))
  }

  if (!isCommerceMode(mode)) return null
  return (
    <WorkflowPage spacious>
      <CreationHeading
        title={mode === 'store_visit' ? '探店引流' : '商品视频'}
        description={stage === 2 ? 'AI导演脚本' : '素材与创作设置'}
        // Not `locked`: while a script is planned or the outcome of an order is unknown, other videos need a new project.
        actions={stage === 1 && <NewProjectButton disabled={running} />}
      >
        {stage === 1 && mode !== 'store_visit' && <ProductTypes value={mode} disabled={busy} />}
      </CreationHeading>
      <PortraitAuthorizationBanner form={form} onChange={update} />
      <CommerceSetup
        editor={editor}
        director={director}
        issues={issues}
        locked={locked}
        hidden={stage === 2}
        onNext={() => void navigate({ to: '/commerce-director' })}
      />
      {stage === 2 && (
        <DirectorScriptEditor
          director={director}
          editor={editor}
          onBack={() => void navigate({ to: creationModeRoutes[mode] })}
          onConfirm={() => void confirm()}
        />
      )}
    </WorkflowPage>
  )
}

const types = [
  ['product_oral', '商品口播'],
  ['product_showcase', '商品展示'],
] as const

/** Opens a project of the other type. This remounts the page, so the focus is moved to the tab of the new one. */
async function open(mode: CreationMode) {
  await workspaceActions.selectMode(mode).catch(toastFailure)
  requestAnimationFrame(() => document.querySelector<HTMLElement>('.product-types [aria-selected="true"]')?.focus())
}

/** The type of a product video: with a speaker or without. Each type has projects of its own. */
const ProductTypes = ({ value, disabled }: { value: CreationMode; disabled: boolean }) => (
  <Tabs
    value={value}
    onValueChange={next => {
      const type = types.find(([mode]) => mode === next)
      if (type) void open(type[0])
    }}
  >
    <TabList className="product-types" aria-label="商品视频类型">
      {types.map(([mode, name]) => (
        // Each tab opens another project, so there is no panel for `aria-controls`.
        <Tab key={mode} value={mode} disabled={disabled} aria-controls={undefined}>
          {name}
        </Tab>
      ))}
    </TabList>
  </Tabs>
)
