import type { PageGlobals } from './contract.ts'

/** Lazy loading: fetches one of the separately built parts of the page's script. */
export async function laterPart<Exports>(name: 'markdown' | 'workbooks'): Promise<Exports> {
  const { entries, loadScript, require } = (globalThis as unknown as PageGlobals).__ModuleLoader__
  const hasRun = () => entries.has(name)
  if (!hasRun()) await loadScript(`page-${name}.js`, hasRun)
  return require?.(name) as Exports
}
