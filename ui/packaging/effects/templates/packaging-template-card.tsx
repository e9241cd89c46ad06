/*
 * Shows the packaging template of the current workflow, or a few to start with when none is
 * remembered. The workflow state decides what is applied, while the catalogue from the props
 * supplies names, previews and usability for the remembered id. Choices from the featured tiles,
 * the toggle and the chooser all end in `withTemplate`, and switching off or removing ends in
 * `withoutTemplate`. A template that has a standard package can also be downloaded from here.
 */
import { Download } from 'lucide-react'
import { useState } from 'react'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import {
  collapsePackagingFamilies,
  isUsablePackagingTemplate,
  templatePreviewSources,
} from '#ui/creation/model/templates/catalog.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, EmptyFace, FailedFace, Failure, LoadingFace, MediaCard } from '#ui/kit/parts/index.ts'
import { EffectChoiceCard, EffectSection, PreviewUnavailable } from '../../card/index.ts'
import { TemplatePreviewImage } from '../../previews/index.ts'
import { SampleDialog, samplePlaying } from '../sample-dialog.tsx'
import { LOADING, type TemplateCatalog, withoutTemplate, withTemplate } from './choice.ts'
import { PackagingTemplateChooser } from './packaging-template-chooser.tsx'
import { TemplatePoster, TemplatePreviewVideo } from './previews.tsx'

/** The catalogue also counts as loading while the user has it read again; what it does by itself stays unseen. */
function useSeenReload(catalog: TemplateCatalog): TemplateCatalog {
  const [reloading, setReloading] = useState(false)
  async function refresh() {
    setReloading(true)
    // `refresh` is typed as returning `unknown`, so the flag lasts as long as the returned
    // promise; a plain value would end it almost at once.
    await catalog.refresh()
    setReloading(false)
  }
  return { ...catalog, loading: catalog.loading || reloading, refresh }
}

/** The tab "网感包装模板". */
export function PackagingTemplateCard(props: TemplateCatalog) {
  // The featured tiles and the chooser get this wrapped catalogue instead of the props, so a
  // reload started in one place shows as loading in all of them.
  const catalog = useSeenReload(props)
  const { items, loading, error, refresh, disabled } = catalog
  const { state, update } = useWorkflow()
  const [choosing, setChoosing] = useState(false)
  const { packagingTemplate: applied, sourceMuted } = state
  // Switching off clears the applied id but keeps the selected one, so the card stays with its
  // toggle off. Only when both are empty do the featured tiles take its place.
  const remembered = applied || state.packagingSelectedTemplate
  // Undefined while the list is still loading or when the id is no longer in it; the card is then
  // drawn with substitute texts.
  const template = items.find(({ id }) => id === remembered)
  const preview = template && templatePreviewSources(template)
  // Searching a list of one gives undefined both for a missing template and for an unusable one,
  // so `toggle` and the warning need a single test.
  const usable = [template].find(isUsablePackagingTemplate)
  const apply = (chosen: PackagingTemplate) => update(now => withTemplate(now, chosen))
  const choose = () => setChoosing(true)

  function toggle(on: boolean) {
    // Passing `remembered` on keeps the id, which lets the next switch-on apply the same template
    // without a new choice. If that template cannot be used by then, the chooser opens and the
    // state stays as it is until a choice is confirmed.
    if (!on) update(now => withoutTemplate(now, remembered))
    else if (usable) apply(usable)
    else choose()
  }
  return (
    <>
      {remembered ? (
        <EffectChoiceCard
          title="网感包装模板"
          name={template?.name ?? (loading ? LOADING : '所选模板暂不可用')}
          description="模板包含配套标题、字幕与强调效果，按模板原有配置生成。"
          cover={
            preview ? (
              <TemplatePreviewImage src={preview.poster_url} alt={`${template.name}效果封面`} />
            ) : loading ? (
              <span className="preview-instead small">{LOADING}</span>
            ) : (
              <PreviewUnavailable />
            )
          }
          enabled={applied !== ''}
          disabled={disabled}
          onToggle={toggle}
          onChoose={choose}
          onRemove={() => update(now => withoutTemplate(now, ''))}
        >
          {(preview?.video_url || template?.standard) && (
            <div className="beside template-extras">
              {preview?.video_url && (
                <SampleDialog name={template?.name ?? ''} text="所选模板效果预览">
                  <TemplatePreviewVideo {...samplePlaying} preview={preview} label="所选模板效果预览" />
                </SampleDialog>
              )}
              {template?.standard && (
                <TemplateDownload id={template.id} sha256={template.standard.content_sha256} disabled={disabled} />
              )}
            </div>
          )}
        </EffectChoiceCard>
      ) : (
        <Featured {...catalog} onApply={apply} onMore={choose} />
      )}
      {error && (
        <Button
          className="template-reload"
          variant="secondary"
          size="sm"
          disabled={loading || disabled}
          onClick={refresh}
        >
          重新加载模板
        </Button>
      )}
      {applied && (sourceMuted || (!loading && !usable)) && (
        <Failure title={sourceMuted ? '请开启原声后生成。' : '所选模板暂不可用，请重新选择。'} />
      )}
      {choosing && (
        <PackagingTemplateChooser
          {...catalog}
          selected={remembered}
          onSelect={apply}
          onClose={() => setChoosing(false)}
        />
      )}
    </>
  )
}

type FeaturedProps = TemplateCatalog & { onApply(template: PackagingTemplate): void; onMore(): void }

function Featured({ items, loading, error, disabled, onApply, onMore }: FeaturedProps) {
  // Unusable templates are filtered out before the cut, so they take no place among the six: of
  // eight entries whose first two are unusable, the third to the eighth are shown.
  const featured = collapsePackagingFamilies(items).filter(isUsablePackagingTemplate).slice(0, 6)
  return (
    <EffectSection
      title="精选网感包装模板"
      description="点击封面快速选择，更多模板可在弹窗中查看。"
      disabled={disabled}
      onMore={onMore}
    >
      {featured.map(template => (
        <MediaCard
          key={template.id}
          className="upright"
          ratio="9 / 16"
          picture={<TemplatePoster template={template} />}
          title={template.name}
          aria-label={`选择${template.name}网感包装模板`}
          disabled={disabled || loading}
          onClick={() => onApply(template)}
        />
      ))}
      {featured.length === 0 &&
        (loading ? (
          <LoadingFace label={LOADING} />
        ) : error ? (
          <FailedFace title="模板加载失败，请重试。" />
        ) : (
          <EmptyFace title="暂无可用模板" />
        ))}
    </EffectSection>
  )
}

/** Saves a standard template's package. */
function TemplateDownload({ id, sha256, disabled }: { id: string; sha256: string; disabled: boolean }) {
  // Each call replaces the whole object, so a new download clears the former failure, and the
  // button is never busy beside an error.
  const [{ running, failure }, setDownload] = useState<{ running?: boolean; failure?: string }>({})
  async function download() {
    setDownload({ running: true })
    try {
      // The link is requested at each click for exactly the content hash in the catalogue. Both
      // this request and the saving lie inside the `try`, so either failure ends the busy state
      // and shows a message.
      const { url = '', filename } = await cloudApi.templateDownload(id, sha256)
      await getDesktopBridge().downloadArtifact({ url, suggestedName: filename })
      setDownload({})
    } catch (error) {
      setDownload({ failure: cleanBridgeError(error, '下载失败，请稍后重试') })
    }
  }
  return (
    <>
      <Button variant="outline" size="sm" busy={running} disabled={disabled} onClick={() => void download()}>
        <Download className="icon" />
        {running ? '下载中…' : '下载模板'}
      </Button>
      {failure && <Failure title={failure} />}
    </>
  )
}
