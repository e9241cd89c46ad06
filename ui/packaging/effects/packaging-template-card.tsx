/*
 * Puts a packaging template on the video: a card for the remembered template, or a short featured
 * row while there is none, with a chooser dialog over either. The workflow keeps two ids, the
 * applied template and the selected one, so that switching off leaves something to switch on
 * again. Featured tiles, the switch and the chooser all end in the same apply, which rebuilds the
 * state through withTemplate; switching off and removal go through withoutTemplate. The catalogue
 * comes in as props and is handed down with a loading flag that also covers manual reloads.
 */
import { Download, Play, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { PackagingTemplate, TemplatePreview } from '#common/creation/templates.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import {
  collapsePackagingFamilies,
  isSameTemplateChoice,
  isUsablePackagingTemplate,
  templatePreviewSources,
} from '#ui/creation/model/templates/catalog.ts'
import { switchPackagingTemplate } from '#ui/creation/model/templates/inputs.ts'
import { isSilent } from '#ui/creation/model/workflow/effects.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { SOUND_NEEDED, WayToSound } from '#ui/creation/settings/way-to-sound.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import {
  Button,
  ChoiceDialog,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  MediaCard,
  MediaGrid,
  Segments,
} from '#ui/kit/parts/index.ts'
import { VideoPlayer, type VideoPlayerProps } from '#ui/kit/parts/player/index.ts'
import { EffectChoiceCard, EffectSection, PreviewUnavailable } from '../effect-choice.tsx'
import { TemplatePreviewImage, useTemplatePreview } from '../template-preview.tsx'
import { SampleDialog, samplePlaying } from './sample-dialog.tsx'
import './templates.css'

/** The catalogue of templates, and whether choosing is disabled. */
type TemplateCatalog = {
  items: readonly PackagingTemplate[]
  loading: boolean
  /**
   * Serves only as a flag here: the card and the chooser show fixed texts of their own and never
   * this one.
   */
  error: string
  refresh(): unknown
  disabled: boolean
}

const LOADING = '正在加载网感包装模板…'

/** Applies a template, always with empty inputs. */
const withTemplate = (state: WorkflowState, template: PackagingTemplate): WorkflowState => ({
  ...state,
  ...switchPackagingTemplate(state, template.id, template),
  packagingSelectedTemplate: template.id,
  packagingInputs: {},
  packagingContentSha256: template.standard?.content_sha256,
})

/** Removes the template; the card goes on showing the `remembered` one. */
const withoutTemplate = (state: WorkflowState, remembered: string): WorkflowState => ({
  ...state,
  ...switchPackagingTemplate(state, ''),
  packagingSelectedTemplate: remembered,
  packagingInputs: {},
})

/** Shows the loading state for reloads by the user, too; background refetches stay invisible. */
function useSeenReload(catalog: TemplateCatalog): TemplateCatalog {
  const [reloading, setReloading] = useState(false)
  // The result of the catalogue's refresh is unknown to the types; await takes a plain value as
  // well as a promise, and the flag stays up until it is there.
  async function refresh() {
    setReloading(true)
    await catalog.refresh()
    setReloading(false)
  }
  // The spread comes first, so that loading and refresh given here replace those of the prop.
  return { ...catalog, loading: catalog.loading || reloading, refresh }
}

/** The tab "网感包装模板". */
export function PackagingTemplateCard(props: TemplateCatalog) {
  const catalog = useSeenReload(props)
  const { items, loading, error, refresh, disabled } = catalog
  const { state, update } = useWorkflow()
  const [choosing, setChoosing] = useState(false)
  const { packagingTemplate: applied } = state
  // The applied id wins, and the selected one counts when nothing is applied. With "a" applied,
  // switching off keeps "a" as the selected id, so the card still shows it with its switch off.
  const remembered = applied || state.packagingSelectedTemplate
  // Undefined while the catalogue is loading or when it doesn't list the id. The card is shown all
  // the same, since it depends on the id alone.
  const template = items.find(({ id }) => id === remembered)
  const preview = template && templatePreviewSources(template)
  // Gives the template itself if it passes the check and undefined otherwise, so one value tells
  // both whether it can be applied and which one it is.
  const usable = [template].find(isUsablePackagingTemplate)
  // The updater form lays the template over the state at the time of the write, not over the one
  // this render saw.
  const apply = (chosen: PackagingTemplate) => update(now => withTemplate(now, chosen))
  const choose = () => setChoosing(true)

  // Switching off keeps the remembered id. Switching on needs a usable template from the
  // catalogue; if it is missing or unusable, the chooser opens instead and nothing is applied
  // until a choice is confirmed there.
  function toggle(on: boolean) {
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
      {applied && isSilent(state) ? (
        <Failure title={SOUND_NEEDED} action={<WayToSound />} />
      ) : (
        applied && !loading && !usable && <Failure title="所选模板暂不可用，请重新选择。" />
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

/**
 * Its tiles apply a template at once, without the dialog. The loading, failed and empty faces are
 * tried in that order and only when there is no tile, so templates already at hand stay visible
 * during a reload or after a failure.
 */
function Featured({ items, loading, error, disabled, onApply, onMore }: FeaturedProps) {
  // The cut comes last, so that unusable entries don't use up places. If two of the first six
  // designs were unusable, cutting first would leave four tiles even with more designs to follow.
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

/** Downloads a standard template's package. */
function TemplateDownload({ id, sha256, disabled }: { id: string; sha256: string; disabled: boolean }) {
  // One value for the whole course of a download: empty at rest and after success, running
  // meanwhile, failure after an error. Each step replaces the object, so the two never stand
  // together and a new attempt clears the old message.
  const [{ running, failure }, setDownload] = useState<{ running?: boolean; failure?: string }>({})
  async function download() {
    setDownload({ running: true })
    try {
      // The cloud service turns id and hash into a url and a file name, then the desktop bridge
      // downloads it with that name as a suggestion. A failure of either step ends in the same
      // message below the button.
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

/**
 * The const assertion keeps the values literal, and the chooser derives the type of its filter
 * from them. Another value added here would act like "old" in the chooser's test until that test
 * knows it.
 */
const filters = [
  { value: 'all', label: '全部模板' },
  { value: 'new', label: '新模板' },
  { value: 'old', label: '旧模板' },
] as const

const UNAVAILABLE = '模板暂不可用，请刷新。'

type ChooserProps = TemplateCatalog & { selected: string; onSelect(template: PackagingTemplate): void; onClose(): void }

/** All packaging templates, one for each design. */
function PackagingTemplateChooser(props: ChooserProps) {
  const { items, loading, error, refresh, disabled, selected, onSelect, onClose } = props
  // Starts with the remembered template, so the chooser opens with it marked. Clicks change only
  // this draft; the workflow is written on confirming.
  const [draft, setDraft] = useState(selected)
  const [filter, setFilter] = useState<(typeof filters)[number]['value']>('all')
  const entries = collapsePackagingFamilies(items)
  // For "new" the entries with a standard part pass, for "old" those without: there false ===
  // false keeps the entry. Boolean is needed because standard itself is an object or missing.
  const shown = entries.filter(({ standard }) => filter === 'all' || (filter === 'new') === Boolean(standard))
  // Searched among all entries and not just the shown ones, so a filter that hides the chosen tile
  // doesn't undo the choice. The draft may be a stored id that collapsing has folded into another
  // entry, so the match is left to isSameTemplateChoice instead of plain equality.
  const chosen = entries.find(entry => isSameTemplateChoice(entry, draft))
  // The loading face is for a list that is still empty. During a reload the tiles at hand stay on
  // screen, held but visible.
  const awaited = loading && items.length === 0
  // Holds back tiles, refreshing and confirming alike, since a reload may replace the entries on
  // which the choice rests.
  const held = disabled || loading

  return (
    <ChoiceDialog
      className="template-chooser"
      view={filter}
      title="选择网感包装模板"
      text={<span className="only-spoken">选择效果封面，确认后应用模板</span>}
      toolbar={
        <div className="beside">
          <Segments label="模板类型筛选" value={filter} options={filters} onChange={next => setFilter(next)} />
          <span className="push cut" role="status">
            {chosen ? `已选择：${chosen.name}` : awaited ? LOADING : `共 ${shown.length} 款模板`}
          </span>
          <Button
            variant="outline"
            size="sm"
            aria-label="刷新网感包装模板"
            busy={loading}
            disabled={held}
            onClick={refresh}
          >
            <RefreshCw className="icon" />
            刷新
          </Button>
        </div>
      }
      confirmLabel="确认选择"
      confirmDisabled={held || !isUsablePackagingTemplate(chosen)}
      onConfirm={() => {
        if (chosen) onSelect(chosen)
        onClose()
      }}
      onClose={onClose}
    >
      {awaited && <LoadingFace label={LOADING} />}
      {!loading && error && (shown.length > 0 ? <Failure title={UNAVAILABLE} /> : <FailedFace title={UNAVAILABLE} />)}
      {!loading && !error && shown.length === 0 && (
        <EmptyFace title={items.length > 0 ? '暂无符合条件的模板' : '暂无可用模板'} />
      )}
      {shown.length > 0 && (
        <MediaGrid label="网感包装模板列表" least={156}>
          {shown.map(entry => {
            // Unlike the featured row, the chooser lists unusable templates too, with a badge and
            // a disabled tile, so that users see that they exist.
            const usable = isUsablePackagingTemplate(entry) as boolean
            return (
              <MediaCard
                key={entry.id}
                ratio="9 / 16"
                picture={<TemplatePoster template={entry} />}
                title={entry.name}
                badge={[entry.standard && '新模板', !usable && '暂不可用'].filter(Boolean).join(' · ')}
                tools={<Sample template={entry} disabled={disabled} />}
                aria-label={`选择${entry.name}网感包装模板`}
                chosen={entry === chosen}
                disabled={held || !usable}
                onClick={() => setDraft(entry.id)}
              />
            )
          })}
        </MediaGrid>
      )}
    </ChoiceDialog>
  )
}

function Sample({ template, disabled }: { template: PackagingTemplate; disabled: boolean }) {
  const { name } = template
  const preview = templatePreviewSources(template)
  // A preview can have a poster and no clip; the tile then gets no preview button.
  if (!preview?.video_url) return null
  const opener = (
    <Button variant="outline" size="sm" aria-label={`预览${name}效果`} disabled={disabled}>
      <Play className="icon" />
      预览
    </Button>
  )
  return (
    <SampleDialog name={name} text="效果预览" spoken opener={opener}>
      <TemplatePreviewVideo {...samplePlaying} preview={preview} preload="auto" label={`${name}效果预览`} />
    </SampleDialog>
  )
}

/** A template's clip, with its poster from the local cache. */
function TemplatePreviewVideo({ preview, ...rest }: Omit<VideoPlayerProps, 'src'> & { preview: TemplatePreview }) {
  // Only the poster goes through the hook; the player gets the clip's url as it is. Everything
  // else, such as preload and the sample's playing props, travels on in rest.
  const { url } = useTemplatePreview(preview.poster_url)
  return <VideoPlayer {...rest} src={preview.video_url} poster={url} />
}

/** The picture of a template's tile. */
function TemplatePoster({ template }: { template: PackagingTemplate }) {
  // A missing preview and a preview without a poster end alike in the placeholder.
  const poster = templatePreviewSources(template)?.poster_url
  if (!poster) return <PreviewUnavailable text="封面暂不可用" />
  return <TemplatePreviewImage className="object-cover" src={poster} alt={`${template.name}效果封面`} />
}
