import type { ModuleEntry, PageGlobals } from './contract.ts'

/** Stands within the page itself and runs before all else: modules may register before the page's own script is there. */
const entries = new Map<string, ModuleEntry>()

/** Not to an old web view, nor to the program's own window: that loads from this computer, and keeps plain scripts compiled. */
const travelsPacked = 'DecompressionStream' in globalThis && !('morviaContext' in globalThis)

/** Runs a script inline from its packed copy, if that can be had. */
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

/** The relay to a phone neither compresses nor caches. */
async function loadScript(name: string, hasRun: () => boolean): Promise<void> {
  if (travelsPacked) await runPacked(name)
  // The page's policy refuses, without a word, to run a copy from another build: the program may have been updated since.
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
