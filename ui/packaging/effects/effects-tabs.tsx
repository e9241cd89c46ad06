/*
 * Renders the tabs that the mode allows: all but 'portrait' in custom mode, otherwise only
 * 'style'. The tab ids have the form `effects-tab-style`, which the panel's `aria-labelledby`
 * repeats, so both must change together.
 */
import type { EffectsTab, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { Tab, TabList, Tabs } from '#ui/kit/parts/index.ts'
import { EFFECTS_TABS, isOpenUnderTemplate } from './rules.ts'

type Props = {
  mode: WorkflowState['effectsMode']
  active: EffectsTab
  /** A packaging template is applied. */
  packaging: boolean
  onChange(tab: EffectsTab): void
}

/** Chooses the effect that the panel "effects-tab-panel" shows. */
export const EffectsTabs = ({ mode, active, packaging, onChange }: Props) => (
  <Tabs value={active} onValueChange={tab => onChange(tab as EffectsTab)}>
    <TabList aria-label="切换包装能力">
      {EFFECTS_TABS.filter(({ id }) => (mode === 'custom' ? id !== 'portrait' : id === 'style')).map(
        ({ id, label }) => (
          <Tab
            key={id}
            value={id}
            id={`effects-tab-${id}`}
            aria-controls="effects-tab-panel"
            disabled={packaging && !isOpenUnderTemplate(id)}
          >
            {label}
          </Tab>
        ),
      )}
    </TabList>
  </Tabs>
)
