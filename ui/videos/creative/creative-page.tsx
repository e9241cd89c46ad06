import { ratioLabel } from '#ui/creation/model/form/models.ts'
import { validateCreation } from '#ui/creation/model/form/validation/index.ts'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { OrderFooter } from '../pieces/order-footer.tsx'
import { CreativePreview } from './creative-preview.tsx'
import { GuidancePart } from './guidance-part.tsx'
import { IdeaPart } from './idea-part.tsx'
import { SettingsPart } from './settings-part.tsx'
import '../pieces/composer.css'
import './creative.css'

/** "灵感创意": a short video from an idea in words. */
export function CreativePage() {
  const generation = useCreationGeneration()
  const { form, update, model, running, optimizing, pending } = generation
  const { active } = useCreationWorkspace()
  const held = running || optimizing
  const latest = active?.outputs.find(({ role }) => role === 'source')?.asset
  const issues = validateCreation('creative', form, model)
  const ratio = model ? ratioLabel('creative', form, model.capabilities) : form.ratio
  const order = running ? '正在生成…' : pending ? '核对原生成请求' : '生成短视频'

  return (
    <WorkflowPage spacious>
      <PortraitAuthorizationBanner form={form} onChange={update} />
      <CreationHeading
        title="灵感创意"
        description="描述你想看到的视频，AI 帮你完善提示词，选好参数即可生成。"
        actions={<NewProjectButton />}
      />
      <div className="composer">
        <div className="sheet composer-form">
          <fieldset className="creative-form" disabled={held}>
            <legend className="only-spoken">视频要求</legend>
            <div className="wishes">
              <IdeaPart {...generation} isAsked={Boolean(active?.draft.promptIntent)} hasProject={active !== null} />
            </div>
            <div className="choosing">
              <GuidancePart {...generation} disabled={held} />
              <SettingsPart {...generation} />
            </div>
          </fieldset>
        </div>
        <section className="sheet composer-result" aria-label="创意视频预览">
          <CreativePreview asset={latest} />
          <OrderFooter generation={generation} issues={issues} label={order} disabled={optimizing}>
            <p className="small quiet">
              {ratio} · {form.duration} 秒 · {form.resolution}
            </p>
          </OrderFooter>
        </section>
      </div>
    </WorkflowPage>
  )
}
