/*
 * Starts the page. The loader is connected to the global module registry first, and `begin` runs
 * once the document has loaded: it creates the page, starts the modules with the page's context
 * and then renders the frame. Downloads are reported through a window event, independently of that
 * sequence.
 */
import { createRoot } from 'react-dom/client'
import '../../kit/look/tokens.css'
import '../../kit/look/base.css'
import '../../kit/look/shapes.css'
import './frame/frame.css'
import './items/items.css'
import './composer/composer.css'
import { toast } from '../../kit/notices/toasts.ts'
import { dropSecondPresses } from '../../kit/presses/second-presses.ts'
import type { PageGlobals } from './contract.ts'
import { PageFrame } from './frame/page-frame.tsx'
import { createModuleLoader } from './services/loader.ts'
import { createPage } from './services/page.ts'
import { SlotProvider } from './services/slots.tsx'
import { PageProvider } from './services/use-page.ts'

const { __ModuleLoader__: registered } = globalThis as unknown as PageGlobals
const loader = createModuleLoader(registered.entries)
// `laterPart` takes `require` from this same global object when it is called, so it gets its parts
// through this loader.
registered.require = loader.require

async function begin() {
  const page = createPage()
  // Begun before the modules start, so that both proceed together, and awaited after rendering, so
  // that the frame needn't wait for the conversations.
  const loading = page.conversations.load()
  await loader.start(page.ctx)
  const root = document.getElementById('root')
  if (root) {
    createRoot(root).render(
      <SlotProvider value={page.slots}>
        <PageProvider value={page}>
          <PageFrame />
        </PageProvider>
      </SlotProvider>,
    )
  }
  await loading
}

dropSecondPresses()

// The desktop program saves downloads into its folder and reports the outcome with this event.
addEventListener('morvia:download', event => {
  // A `name` of null, or an empty one, means that the download failed.
  const { name } = (event as CustomEvent<{ name: string | null }>).detail
  if (name) toast.success('已保存到下载文件夹', { description: name })
  else toast.error('文件没有保存成功，请重试')
})

// At the `load` event the modules' script has run or failed to load.
if (document.readyState === 'complete') void begin()
else addEventListener('load', () => void begin())
