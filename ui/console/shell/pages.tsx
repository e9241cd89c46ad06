/*
 * Picks the page for a settings section. The console's own pages are loaded through dynamic
 * imports wrapped in consolePart, while the others arrive as components in `others`. The switch
 * handles the sections whose page gets props of its own, and the default case looks up the rest by
 * the name of the section.
 */
import type { ComponentType } from 'react'
import type { SmartTask } from '#common/staff/tasks.ts'
import type { SettingsSection } from '../places.ts'
import { consolePart } from './console-part.tsx'

/** Pages of other folders. The frame passes them in, so that the console doesn't import those folders. */
export type OtherPages = {
  comments: ComponentType<{ menus: readonly string[] }>
  knowledge: ComponentType<{ initialTask: SmartTask | null }>
  staff: ComponentType<{ onEditPublic(task: SmartTask): void }>
  channels: ComponentType<{ initialPlatform: string }>
  automation: ComponentType<{ onEditorChange(open: boolean): void }>
  outreach: ComponentType<{ kind: 'auto_reach' | 'mass_send'; onEditorChange(open: boolean): void }>
  team: ComponentType<{ section: 'team' | 'assign_agent' }>
  api: ComponentType
  webhook: ComponentType
  role: ComponentType
  members: ComponentType
}

const ConversationSettingsPage = consolePart(
  async () => (await import('../conversation-settings/conversation-settings-page.tsx')).ConversationSettingsPage,
)
const MaterialsPage = consolePart(async () => (await import('../materials/materials-page.tsx')).MaterialsPage)
const SmartCardsPage = consolePart(async () => (await import('../smart-cards/smart-cards-page.tsx')).SmartCardsPage)

/**
 * Translates a section into the `kind` of MaterialsPage. Just one name differs: 'tags' becomes
 * 'tag'.
 */
const kinds = { tags: 'tag', quick_reply: 'quick_reply', field: 'field' } as const

type ConsoleSettingsRouterProps = {
  section: SettingsSection
  initialPlatform: string
  /** One of the pages shows an editor that needs the full width. */
  onEditorChange(open: boolean): void
  others: OtherPages
}

/** The page of a settings section. Another section remounts it. */
export function ConsoleSettingsRouter({
  section,
  initialPlatform,
  onEditorChange,
  others,
}: ConsoleSettingsRouterProps) {
  const { channels: Channels, automation: Automation, outreach: Outreach, team: Team } = others
  switch (section) {
    case 'tags':
    case 'quick_reply':
    case 'field':
      // Three sections share this component. Without the key, React would keep its state when the
      // user goes from one to another.
      return <MaterialsPage key={section} kind={kinds[section]} />
    case 'smart_card':
      return <SmartCardsPage />
    case 'conversation_rules':
    case 'clue_identify':
      return <ConversationSettingsPage key={section} section={section} />
    case 'channels':
      // A change of platform remounts the page, so state that starts from `initialPlatform` can't
      // outlive it. An empty platform gives the key 'all'.
      return <Channels key={initialPlatform || 'all'} initialPlatform={initialPlatform} />
    case 'automation':
      return <Automation onEditorChange={onEditorChange} />
    case 'auto_reach':
    case 'mass_send':
      return <Outreach key={section} kind={section} onEditorChange={onEditorChange} />
    case 'team':
    case 'assign_agent':
      return <Team key={section} section={section} />
    default: {
      // Rendered without props, so a section that ends up here needs an entry in OtherPages whose
      // component requires none, as with api, webhook, role and members.
      const Page = others[section]
      return <Page />
    }
  }
}
