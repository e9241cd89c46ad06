import { OWNER, type PermissionMenu, type RoleData } from '#common/channels/team.ts'
import type { Access } from '../store/access.ts'
import type { Desk } from '../store/records.ts'

/** What a member may open: the owner everything, others what their role says. */
export function menusOf({ me, records }: Desk, { menus }: Access): readonly string[] {
  if (me.data.role_id === OWNER) return menus
  const role = records.find('role', me.data.role_id)?.data as RoleData | undefined
  return menus.filter(menu => role?.menus?.some(each => each === menu))
}

type Rule = readonly [request: RegExp, ...menus: PermissionMenu[]]

/** What only belongs to one part of the console, by "METHOD /path". The rest is needed in several, the inbox first. */
const rules: readonly Rule[] = [
  [/^\w+ \/(webhooks|api-key)\b/, 'open_platform'],
  // Whoever has handed the team over still hears that it was done.
  [/^(?!GET \/team\/operations\b)\w+ \/team\/|^(POST|PUT) \/roles\b/, 'team'],
  [/^\w+ \/(automations|outreach)\b/, 'automation'],
  [/^(POST|PUT|DELETE) \/records\/(automation|auto_reach|mass_send)\b/, 'automation'],
  [/^\w+ \/comments\b/, 'comments_xiaohongshu', 'comments_wx_video'],
  [/^\w+ \/customers\/search$/, 'customers'],
  [/^\w+ \/(reports|usage)\b/, 'reports'],
  [/^(POST|PUT) \/(channels|channel-authorizations)\b/, 'channels'],
  [/^PUT \/settings\//, 'conversation_settings'],
  [
    /^(POST|PUT|DELETE) \/(staff|knowledge-spaces|records\/(staff|knowledge_space|reference|smart_task))\b/,
    'knowledge',
  ],
]

export const isAllowed = (menus: readonly string[], method: string, path: string): boolean =>
  rules.every(([request, ...needed]) => !request.test(`${method} ${path}`) || needed.some(menu => menus.includes(menu)))
