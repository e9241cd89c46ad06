/*
 * Carries a product or store video through two stages that work on one form. Stage 1 shows the
 * setup; stage 2 keeps it mounted but hidden and adds the script editor. Opening a stage records
 * it in the draft and completes the brief. In stage 2 a plan starts as soon as the form has no
 * issues, and confirming writes the script into the form before the order is made.
 */
import { useEffect } from 'react'
import { isCommerceMode } from '#common/creation/modes.ts'
import { directorScriptIssues } from '#ui/creation/model/form/director.ts'
import { validateCreation } from '#ui/creation/model/form/validation/index.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { DirectorScriptEditor } from '../director/director-script-editor.tsx'
import { useCommerceDirector } from '../director/use-commerce-director.ts'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { CommerceSetup } from './commerce-setup.tsx'
import { completeBrief } from './rules.ts'
import { ProductTypes } from './setup/product-types.tsx'
import '../pieces/composer.css'
import './product.css'

/** A product or store video: first what it is made from, then the script that the AI director has planned. */
export function CommerceComposer({ stage }: { stage: 1 | 2 }) {
  const { active, mode, busy, patchDraft } = useCreationWorkspace()
  const editor = useCreationGeneration()
  const director = useCommerceDirector(editor)
  const { form, model, running, pending, update, readForm } = editor
  const issues = validateCreation(mode, form, model, true, true)
  // Holds the setup's controls and the button for a new project; the tabs for the product type go
  // by `busy` alone.
  const locked = busy || running || pending || director.planning

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the stage is opened, whichever way led there
  useEffect(() => {
    patchDraft({ commerceStep: stage }, active?.id)
    // The form is written only if `completeBrief` returns a brief.
    const commerce = completeBrief(readForm().commerce)
    if (commerce) update({ commerce })
  }, [])

  // With stage 2, no draft, `directorEnabled` true and no issues, one plan starts. The effect
  // follows changes of this value, so a plan that ends without a draft isn't repeated while the
  // value stays true.
  const isDue = stage === 2 && !director.draft && form.commerce.directorEnabled === true && issues.length === 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: the plan begins when everything is there for it
  useEffect(() => {
    if (isDue) void director.plan()
  }, [isDue])

  async function confirm() {
    const { draft, stale, source } = director
    const { commerce } = readForm()
    // A missing or stale script, or one with issues, ends here before the form is changed.
    if (!draft?.script || stale || directorScriptIssues(draft.script, mode, form).length > 0) return
    const confirmed = { requestKey: draft.key, source, confirmed: true, script: draft.script } as const
    // `update` runs first and its result goes to `generate`, because the `form` of this render
    // doesn't hold the confirmed script yet.
    await editor.generate(false, update({ commerce: { ...commerce, director: confirmed } }))
  }

  // Stands after the hooks, since React needs them in the same order on each render.
  if (!isCommerceMode(mode)) return null
  return (
    <WorkflowPage spacious>
      <CreationHeading
        title={mode === 'store_visit' ? '探店引流' : '商品视频'}
        description={stage === 2 ? 'AI导演脚本' : '素材与创作设置'}
        actions={stage === 1 && <NewProjectButton disabled={locked} />}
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
