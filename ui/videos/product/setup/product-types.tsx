import type { CreationMode } from '#common/creation/modes.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Tab, TabList, Tabs } from '#ui/kit/parts/index.ts'

const types = [
  ['product_oral', '商品口播'],
  ['product_showcase', '商品展示'],
] as const

/** Opens a project of the other type. That mounts the page anew, so the focus goes to the tab of the new one. */
async function open(mode: CreationMode) {
  await workspaceActions.selectMode(mode).catch(toastFailure)
  requestAnimationFrame(() => document.querySelector<HTMLElement>('.product-types [aria-selected="true"]')?.focus())
}

/** Whether somebody speaks in the video. Each type has projects of its own. */
export const ProductTypes = ({ value, disabled }: { value: CreationMode; disabled: boolean }) => (
  <Tabs
    value={value}
    onValueChange={next => {
      const type = types.find(([mode]) => mode === next)
      if (type) void open(type[0])
    }}
  >
    <TabList className="product-types" aria-label="商品视频类型">
      {types.map(([mode, name]) => (
        // Each is a project of its own: there is no panel to point at.
        <Tab key={mode} value={mode} disabled={disabled} aria-controls={undefined}>
          {name}
        </Tab>
      ))}
    </TabList>
  </Tabs>
)
