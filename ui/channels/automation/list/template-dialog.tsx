/*
 * Shows the automation templates in a dialog, sorted into tabs and, on some tabs, narrowed by
 * trigger event. It holds no state of its own: the parent passes the `place` in and gets each
 * change back through `onPlace`. Tab and event together go through `filterAutomationTemplates`,
 * which yields the cards, and a click on a card or on the blank rule ends in `onPick`.
 */
import './templates.css'
import { Plus } from 'lucide-react'
import {
  type AutomationTemplate,
  filterAutomationTemplates,
  type TemplateTab,
} from '#common/channels/flows/templates.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogTitle,
  oneStop,
  Tab,
  TabList,
  TabPanel,
  Tabs,
} from '#ui/kit/parts/index.ts'

/**
 * The order here is the order of the tabs on screen. Each id is also what
 * `filterAutomationTemplates` gets as its tab.
 */
const tabs: readonly (readonly [TemplateTab, string])[] = [
  ['popular', '🔥大家都选'],
  ['xiaohongshu', '🍠 小红书渠道必备'],
  ['video', '视频号'],
  ['event', '按触发事件查看'],
  ['all', '全部'],
]

/** The selected tab and event. */
type TemplatePlace = { tab: TemplateTab; event: string }
/**
 * An empty event means that none is pressed. Pressing the chosen event again leads back to this
 * value.
 */
export const firstPlace: TemplatePlace = { tab: 'popular', event: '' }

type TemplateDialogProps = {
  open: boolean
  place: TemplatePlace
  /** The labels of all events. */
  triggers: Readonly<Record<string, string>>
  /**
   * Gets the complete place, not just the changed part. A change of tab carries the event along,
   * so it is still chosen when the user returns.
   */
  onPlace(place: TemplatePlace): void
  /** Null creates an empty flow. */
  onPick(template: AutomationTemplate | null, preview?: boolean): void
  /**
   * Called when the dialog itself asks to close. Picking a template doesn't call it, so a parent
   * that wants the dialog gone after `onPick` has to set `open` to false.
   */
  onClose(): void
}

export function TemplateDialog({ open, place, triggers, onPlace, onPick, onClose }: TemplateDialogProps) {
  const { tab, event } = place
  // Only these two tabs show the event buttons beside the cards. The panel is keyed by tab and the
  // body by event, so a change of either mounts new elements, and no scroll position is carried
  // over to other templates.
  const hasEvents = tab === 'popular' || tab === 'event'
  return (
    <Dialog open={open} onOpenChange={next => !next && onClose()}>
      <DialogContent className="flow-templates" aria-describedby={undefined}>
        <DialogTitle>选择模板</DialogTitle>
        <Tabs className="views" value={tab} onValueChange={next => onPlace({ ...place, tab: next as TemplateTab })}>
          <TabList aria-label="模板分类">
            {tabs.map(([id, label]) => (
              <Tab key={id} value={id}>
                {label}
              </Tab>
            ))}
          </TabList>
          <TabPanel key={tab} value={tab} data-with-events={hasEvents || undefined}>
            {hasEvents && (
              // biome-ignore lint/a11y/useSemanticElements: a fieldset doesn't scroll beside the grid
              <div ref={oneStop} className="events" role="group" aria-label="触发事件">
                {Object.entries(triggers).map(([id, label]) => (
                  <button
                    key={id}
                    type="button"
                    className="row"
                    aria-pressed={id === event}
                    onClick={() => onPlace({ ...place, event: id === event ? '' : id })}
                  >
                    {label}
                  </button>
                ))}
              </div>
            )}
            <DialogBody key={event}>
              <ul className="templates">
                <li>
                  <button type="button" className="blank" onClick={() => onPick(null)}>
                    <Plus className="icon" />
                    新建空白规则
                  </button>
                </li>
                {filterAutomationTemplates(tab, event).map(template => (
                  <li key={template.name}>
                    <h3>{template.name}</h3>
                    <p className="small quiet">{template.description}</p>
                    <footer className="beside">
                      <Button variant="ghost" size="sm" onClick={() => onPick(template, true)}>
                        预览
                      </Button>
                      <Button variant="secondary" size="sm" onClick={() => onPick(template)}>
                        选用
                      </Button>
                    </footer>
                  </li>
                ))}
              </ul>
            </DialogBody>
          </TabPanel>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
