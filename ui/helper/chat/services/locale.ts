import type { PageContext, PageServices } from '../contract.ts'

type Texts = Parameters<PageServices['locale']['register']>[1]

/** The page is Chinese; modules register both languages all the same. */
export function createLocale() {
  const texts = new Map<string, Texts>()
  const listeners = new Set<() => void>()
  const state = { language: 'zh' } as const
  const tell = () => {
    for (const listener of listeners) listener()
  }
  return (caller: PageContext): PageServices['locale'] => ({
    getSnapshot: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    register: (ns, both) =>
      caller.effect(() => {
        texts.set(ns, both)
        tell()
        return () => {
          if (texts.get(ns) === both) texts.delete(ns)
        }
      }),
    bind: ns => key => texts.get(ns)?.[state.language][key] ?? key,
  })
}

/** Colours that modules name for the page; it uses those that its own sheet asks for. */
export const createTheme =
  (root: HTMLElement) =>
  (caller: PageContext): PageServices['theme'] => ({
    overrideTokens: (_ns, tokens) =>
      caller.effect(() => {
        for (const [name, { light }] of Object.entries(tokens)) root.style.setProperty(name, light)
        return () => {
          for (const name of Object.keys(tokens)) root.style.removeProperty(name)
        }
      }),
  })
