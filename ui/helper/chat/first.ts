import type { ModuleEntry, PageGlobals } from './contract.ts'

/** Stands within the page itself and runs before all else: modules may register before the page's own script is there. */
const entries = new Map<string, ModuleEntry>()

/** The program's own window loads from this computer, and its browser keeps plain scripts compiled. */
const isDesktop = 'morviaContext' in globalThis

/** A script from its packed copy; nothing where that can't be had, or an old web view can't unpack it. */
async function unpacked(name: string): Promise<string> {
  try {
    const { body } = await fetch(`${name}.gz`)
    return await new Response(body?.pipeThrough(new DecompressionStream('gzip'))).text()
  } catch {
    return ''
  }
}

/** The relay to a phone neither compresses nor caches: there a script travels packed, and runs inline. */
async function loadScript(name: string): Promise<void> {
  const script = document.createElement('script')
  script.text = isDesktop ? '' : await unpacked(name)
  if (script.text) return document.head.append(script)
  await new Promise((onload, onerror) => document.head.append(Object.assign(script, { src: name, onload, onerror })))
}

const globals: PageGlobals = {
  __ModuleLoader__: { entries, load: entry => void entries.set(entry.id, entry), loadScript },
}
Object.assign(globalThis, globals)
void loadScript('page.js')
