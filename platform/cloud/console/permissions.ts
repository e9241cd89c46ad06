import { OWNER, type PermissionMenu, type RoleData } from '#common/channels/team.ts'
import type { Session } from './records.ts'

const allMenus: readonly string[] = [
  ...['automation', 'channels', 'conversation_settings', 'open_platform', 'team', 'materials', 'customers'],
  ...['comments_xiaohongshu', 'comments_wx_video', 'knowledge', 'reports', 'seat_statistics'],
]

/** The console's access level and menus. An order changes them for all users. */
export const createAccess = () => ({ level: 'internal_test', menus: allMenus })

export type Access = ReturnType<typeof createAccess>

/** The menus that a member may open: the owner all of them, others those of their role. */
export function menusOf({ me, records }: Session, { menus }: Access): readonly string[] {
  if (me.data.role_id === OWNER) return menus
  const role = records.find('role', me.data.role_id)?.data as RoleData | undefined
  return menus.filter(menu => role?.menus?.some(each => each === menu))
}

type Rule = readonly [request: RegExp, ...menus: PermissionMenu[]]

/** Requests that need a menu, matched as "METHOD /path". Any one of the menus suffices; all other requests are open. */
const rules: readonly Rule[] = [
  [/^\w+ \/(webhooks|api-key)\b/, 'open_platform'],
  // A former owner may still read the receipt of the hand-over.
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
