/*
 * Shows a short selection of cover templates, with buttons for a person of one's own, for keeping
 * the current cover as the default and for browsing all templates. The choices come from
 * `catalog`, and what is chosen goes into the workflow state through `update`, with patches
 * computed by the cover rules. The current choice is derived from that state, so the marked card
 * follows changes made elsewhere. Keeping a default goes through `defaults` and leaves the
 * workflow state alone.
 */
import { LayoutGrid, Pin, UserRound } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { useDefaultSettings } from '#ui/creation/settings/use-default-settings.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Failure, MediaGrid } from '#ui/kit/parts/index.ts'
import { currentChoiceKey } from './choices.ts'
import { CoverChoiceCard, CoverTemplateGallery, type useCoverChoices } from './cover-template-gallery.tsx'
import { chooseCover, defaultCoverValue, isPersonTemplate } from './rules.ts'
import { customisePerson } from './settings/rules.ts'

/**
 * Limits the cards and also sets the number of skeletons, so the grid does not grow when the
 * covers arrive.
 */
const FEATURED = 14
const places = Array.from({ length: FEATURED }, (_, place) => place)

type Props = {
  catalog: ReturnType<typeof useCoverChoices>
  defaults: ReturnType<typeof useDefaultSettings>
  /** The name of the current cover. */
  name: string
  /**
   * Blocks keeping the cover as the default; choosing another one is governed by `disabled`.
   */
  making: boolean
  disabled: boolean
  /** Called when the person's settings have appeared, further down. */
  onCustomised(): void
}

/** The featured covers, and the button to all of them. */
export function FeaturedCovers({ catalog, defaults, name, making, disabled, onCustomised }: Props) {
  const { state, update } = useWorkflow()
  const { choices, items, loading, error, refresh } = catalog
  const [browsing, setBrowsing] = useState(false)
  const [keeping, setKeeping] = useState(false)
  // Filtered before it is cut, so a featured cover far down the catalogue still gets a place as
  // long as fewer than 14 come before it.
  const featured = choices.filter(choice => choice.featured).slice(0, FEATURED)

  // Loads the catalogue again in any case, and the defaults only if they never arrived.
  function retry() {
    void refresh()
    // A failure to load the defaults has no message of its own on this page, and "设为默认" needs them.
    if (!defaults.data) void defaults.refetch()
  }

  // Stores the present cover as the default. It handles its own failures, so callers need not wait
  // for it or catch anything.
  async function keepAsDefault() {
    setKeeping(true)
    try {
      // Loads the defaults again before changing them. A refetch may end without data instead of
      // throwing, and the throw here turns that into the same message path as a failed change.
      if (!(await defaults.refetch()).data) throw new Error('默认设置加载失败')
      await defaults.change('cover', defaultCoverValue(state))
      toast.success('已设为默认封面')
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '修改失败'))
    }
    // Reached after success and failure alike, because the catch above swallows the error; without
    // it the button would stay busy.
    setKeeping(false)
  }

  // The person button needs at least one person template in the catalogue. Skeletons and cards are
  // separate conditions, so covers that are already there stay visible during a reload, and the
  // note about having none waits until loading has ended.
  return (
    <section className="cover-part">
      <header>
        <h2>精品模板</h2>
        <Button
          variant="ghost"
          size="sm"
          disabled={disabled || !items.some(isPersonTemplate)}
          onClick={() => {
            // Comes before `onCustomised`, which is about the settings that this change makes
            // appear.
            update(customisePerson(state, items))
            onCustomised()
          }}
        >
          <UserRound className="icon" />
          人物定制
        </Button>
        <Button
          variant="ghost"
          size="sm"
          aria-label="将当前封面设为默认"
          busy={keeping || defaults.saving}
          disabled={making || !defaults.data}
          onClick={() => void keepAsDefault()}
        >
          <Pin className="icon" />
          设为默认
        </Button>
        <Button variant="outline" size="sm" onClick={() => setBrowsing(true)}>
          <LayoutGrid className="icon" />
          查看全部模板
        </Button>
      </header>
      {error && (
        <Failure
          title="封面暂不可用。"
          action={
            <Button variant="outline" size="sm" onClick={retry}>
              重试
            </Button>
          }
        />
      )}
      {(loading || featured.length > 0) && (
        <MediaGrid label="精品模板" className="featured-covers" aria-busy={loading}>
          {loading && places.map(place => <span key={place} className="skeleton" />)}
          {featured.map(choice => (
            <CoverChoiceCard
              key={choice.key}
              choice={choice}
              disabled={disabled}
              chosen={choice.key === currentChoiceKey(state)}
              onRenew={refresh}
              onClick={() => update(chooseCover(state, choice))}
            />
          ))}
        </MediaGrid>
      )}
      {!loading && featured.length === 0 && <p className="quiet">暂无精品模板，可从全部模板中选择。</p>}
      <p className="small quiet cut">当前选择：{name}</p>
      <CoverTemplateGallery open={browsing} onOpenChange={setBrowsing} />
    </section>
  )
}
