/*
 * Puts the console together from its own page and the pages of other folders. Evaluating this
 * module calls `fetchFirstPage` at once, so that request starts before the console renders and
 * isn't repeated when the console is opened again. Each outside page is a dynamic import behind
 * `consolePart`, so its code isn't bundled into this module.
 */
import { consolePart } from '#ui/console/shell/console-part.tsx'
import { CustomerConsolePage, fetchFirstPage } from '#ui/console/shell/customer-console.tsx'
import type { OtherPages } from '#ui/console/shell/pages.tsx'

// This module is loaded when the console is about to open.
fetchFirstPage()

/** Pages of other folders that the console shows. */
const others: OtherPages = {
  channels: consolePart(async () => (await import('#ui/channels/accounts/index.tsx')).ChannelAccountsPage),
  comments: consolePart(async () => (await import('#ui/channels/comments/comments-page.tsx')).CommentsPage),
  staff: consolePart(async () => (await import('#ui/staff/ai-staff-page.tsx')).AiStaffPage),
  knowledge: consolePart(async () => (await import('#ui/staff/knowledge/knowledge-page.tsx')).KnowledgePage),
  api: consolePart(async () => (await import('#ui/channels/open-platform/api-key-page.tsx')).ApiKeyPage),
  outreach: consolePart(async () => (await import('#ui/channels/outreach/outreach-page.tsx')).OutreachPage),
  automation: consolePart(async () => (await import('#ui/channels/automation/automation-page.tsx')).AutomationPage),
  role: consolePart(async () => (await import('#ui/channels/team/roles-page.tsx')).RolesPage),
  members: consolePart(async () => (await import('#ui/channels/team/members-page.tsx')).MembersPage),
  team: consolePart(async () => (await import('#ui/channels/team/team-settings-page.tsx')).TeamSettingsPage),
  webhook: consolePart(async () => (await import('#ui/channels/open-platform/webhooks-page.tsx')).WebhooksPage),
}

/**
 * `others` is built once, outside the component, so a new render passes the same object and the
 * same page components.
 */
export const ConsoleScreen = () => <CustomerConsolePage others={others} />
