/*
 * Installs the brand on the page: companion modules, texts, title, styles, colours, and the
 * components for the page's slots. One appearance control is created here and handed to both the
 * hero and the header, so a choice made in one shows in the other. Parts that depend on sessions
 * or the conversation wait for those services in `ctx.inject` callbacks, while the rest is set up
 * at once.
 */
import { useState } from 'react'
import { MENTOR_PRESET } from '#common/agent/names.ts'
import { createStore } from '../../../kit/store.ts'
import type { DesktopGlobals, PageContext, PageModule, SlotProps } from '../../chat/contract.ts'
import { Button } from '../../chat/primitives.ts'
import { addStyles } from '../add-styles.ts'
import { createAppearance } from './appearance.ts'
import styles from './brand.css?inline'
import { HeaderAvatar, HeroBrand, Mark, Name } from './faces.tsx'
import { appearances, companions } from './filled-in.ts'
import { installInventoryDisplay, installModelsDisplay, installSkillDisplay } from './page-modules.tsx'
import { registerTexts, useTexts } from './texts.ts'

/** The settings' section that opens "我的资料" in the program's window. */
export function ContextSettings({ close }: SlotProps['settings.section']) {
  const text = useTexts()
  const [busy, setBusy] = useState(false)
  const [failed, setFailed] = useState(false)
  const open = async () => {
    setFailed(false)
    setBusy(true)
    try {
      const { morviaContext } = globalThis as DesktopGlobals
      // Thrown inside the `try`, so a missing global shows the same alert as a failed call.
      if (!morviaContext) throw new Error('Only the desktop program has that page')
      await morviaContext.open()
      close()
    } catch {
      // Not reset after a success, where `close` is called instead.
      setBusy(false)
      setFailed(true)
    }
  }
  return (
    <div className="stack">
      <header>
        <h2>{text('myContext')}</h2>
        <p className="quiet">{text('contextDescription')}</p>
      </header>
      <div>
        <Button busy={busy} onClick={open}>
          {text('openContext')}
        </Button>
      </div>
      {failed && (
        <p className="trouble" role="alert">
          {text('contextFailed')}
        </p>
      )}
    </div>
  )
}

/**
 * `sessions` and `conversation` are not listed, because `apply` waits for them separately and does
 * the rest without them.
 */
export const inject: PageModule['inject'] = ['slots', 'theme', 'locale', 'remote']

/**
 * For a token with one colour in both themes: '#ff6a00' becomes { light: '#ff6a00', dark:
 * '#ff6a00' }.
 */
const same = (colour: string) => ({ light: colour, dark: colour })

/** Tracks whether the open conversation is one with the mentor. */
function trackMentor(ctx: PageContext) {
  const shown = createStore({ mentor: false })
  ctx.inject(['sessions'], scope => {
    const { list } = scope.use('sessions')
    const look = () => {
      // Without a session in the main view, `open` is undefined and the flag becomes false.
      const open = Object.values(list.getSnapshot().byId).find(({ retainedBy }) => retainedBy.mainView)
      shown.set({ mentor: open?.projectionValues.agentPreset === MENTOR_PRESET })
    }
    // Takes the list as it stands now; the subscription below covers later changes.
    look()
    scope.effect(() => list.subscribe(look))
    // Without this reset, the mentor's portrait could stay after the sessions service has gone.
    scope.effect(() => () => shown.set({ mentor: false }))
  })
  return shown
}

/** Applies the product's branding and Chinese labels to the helper's page. Changes only the display, no data. */
export function apply(ctx: PageContext): void {
  // A companion without an `install` is skipped.
  for (const { install } of companions) install?.(ctx)
  registerTexts(ctx)
  installSkillDisplay(ctx)
  installModelsDisplay(ctx)
  installInventoryDisplay(ctx)
  const appearance = createAppearance(ctx, appearances)
  // Not awaited, so the page starts with the default portrait. `load` catches its own failures and
  // puts them in the store, so no rejection is lost here.
  void appearance.load()

  ctx.effect(() => {
    // Read before the change, so that the end of the module brings back the title it found.
    const before = document.title
    document.title = '生意帮手 — Morvia AI'
    return () => {
      document.title = before
    }
  })
  addStyles(ctx, styles)
  ctx.use('theme').overrideTokens('morvia-brand', {
    '--dsw-alias-brand-primary': same('#ff6a00'),
    '--dsw-alias-link': { light: '#e05c00', dark: '#ff8b42' },
    '--dsw-specific-sidebar-fill': { light: '#f7f7f7', dark: '#232323' },
  })

  const slots = ctx.use('slots')
  // Nested so that mark and name are registered together, once both slots are there.
  slots.inject('sidebar.brand.mark', () =>
    slots.inject('sidebar.brand.name', () => {
      slots.register({ name: 'sidebar.brand.mark' }, Mark)
      slots.register({ name: 'sidebar.brand.name' }, Name)
    }),
  )
  // "我的资料" is a page of the desktop's window, which a phone can't open.
  if ('morviaContext' in globalThis)
    slots.inject('settings.section', () => {
      const place = { name: 'settings.section', id: 'morvia-my-context', order: 15, label: '我的资料' } as const
      slots.register(place, ContextSettings)
    })
  // Created outside the slot's callback, so that the tracking doesn't depend on when the hero slot
  // appears.
  const shown = trackMentor(ctx)
  slots.inject('conversation.hero.brand.mark', () => {
    slots.register({ name: 'conversation.hero.brand.mark' }, () => <HeroBrand appearance={appearance} shown={shown} />)
  })
  ctx.inject(['conversation', 'sessions'], scope => {
    const place = { name: 'conversation.session.header.actions', id: 'morvia-corvane-avatar', order: -11 } as const
    // The slot's props supply the session, and the closure adds the shared control.
    scope.use('slots').register(place, props => <HeaderAvatar {...props} appearance={appearance} />)
  })
}
