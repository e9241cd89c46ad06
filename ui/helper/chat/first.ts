import type { ModuleEntry, PageGlobals } from './contract.ts'

// Missing before Chromium 93 and Safari 15.4. Not enumerable, since libraries may run through arrays with `for…in`.
if (!('at' in Array.prototype)) {
  Object.defineProperty(Array.prototype, 'at', {
    value(this: unknown[], index: number) {
      return this[index < 0 ? this.length + index : index]
    },
  })
}
Object.hasOwn ??= (record, key) => Object.getOwnPropertyDescriptor(record, key) !== undefined

/** Inlined into the page and runs first, since modules may register before the page's main script has loaded. */
const entries = new Map<string, ModuleEntry>()

/** Whether to load compressed scripts: not in the desktop's window, which caches the compiled code of plain ones. */
const travelsPacked = 'DecompressionStream' in globalThis && !('morviaContext' in globalThis)

/** Loads the compressed copy of a script and runs it inline; does nothing if that fails. */
async function runPacked(name: string): Promise<void> {
  const script = document.createElement('script')
  try {
    const { body } = await fetch(`${name}.gz`)
    script.text = await new Response(body?.pipeThrough(new DecompressionStream('gzip'))).text()
  } catch {
    return
  }
  document.head.append(script)
}

/** Prefers the compressed copy, as the relay to a phone neither compresses nor caches. */
async function loadScript(name: string, hasRun: () => boolean): Promise<void> {
  if (travelsPacked) await runPacked(name)
  // The content security policy silently blocks a copy from another build, for example after an update.
  if (hasRun()) return
  const script = document.createElement('script')
  await new Promise((onload, onerror) => document.head.append(Object.assign(script, { src: name, onload, onerror })))
}

const loader: PageGlobals['__ModuleLoader__'] = {
  entries,
  load: entry => void entries.set(entry.id, entry),
  loadScript,
}
Object.assign(globalThis, { __ModuleLoader__: loader })
void loadScript('page.js', () => 'require' in loader)
