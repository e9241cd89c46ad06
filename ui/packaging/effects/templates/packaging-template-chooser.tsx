/*
 * Lets the user filter, preview and pick a template in a dialog, and hands the pick to the caller
 * only on confirmation. Clicking a tile changes a local draft, from which the chosen entry is
 * found again at each render. The catalogue is passed in, so a reload can change the entries while
 * the dialog is open, and tiles and confirmation are held meanwhile.
 */
import { Play, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import {
  collapsePackagingFamilies,
  isSameTemplateChoice,
  isUsablePackagingTemplate,
  templatePreviewSources,
} from '#ui/creation/model/templates/catalog.ts'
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
import { SampleDialog, samplePlaying } from '../sample-dialog.tsx'
import { LOADING, type TemplateCatalog } from './choice.ts'
import { TemplatePoster, TemplatePreviewVideo } from './previews.tsx'
import './templates.css'

const filters = [
  { value: 'all', label: '全部模板' },
  { value: 'new', label: '新模板' },
  { value: 'old', label: '旧模板' },
] as const

const UNAVAILABLE = '模板暂不可用，请刷新。'

type Props = TemplateCatalog & { selected: string; onSelect(template: PackagingTemplate): void; onClose(): void }

/** All packaging templates, one for each design. */
export function PackagingTemplateChooser(props: Props) {
  const { items, loading, error, refresh, disabled, selected, onSelect, onClose } = props
  // Starts from the caller's selection and is read just once, at mount; closing without confirming
  // drops it.
  const [draft, setDraft] = useState(selected)
  const [filter, setFilter] = useState<(typeof filters)[number]['value']>('all')
  const entries = collapsePackagingFamilies(items)
  // For 'old' the middle comparison is false, so it matches entries without `standard`; for 'new'
  // it is true and matches those with one.
  const shown = entries.filter(({ standard }) => filter === 'all' || (filter === 'new') === Boolean(standard))
  // Searched in `entries` and not in `shown`, so a choice survives a filter that hides its tile
  // and can still be confirmed.
  const chosen = entries.find(entry => isSameTemplateChoice(entry, draft))
  // Only a first load replaces the grid with the loading face. A reload with items keeps them
  // visible, though `held` blocks them.
  const awaited = loading && items.length === 0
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
            // Unusable entries stay in the grid with a badge, and their sample can still be
            // opened. Marking the chosen tile by identity works because `shown` and `chosen` both
            // take their objects from `entries`.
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
  // A preview may have a poster without a clip; the tile then gets no preview button.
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
