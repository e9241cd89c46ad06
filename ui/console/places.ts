/** The console's pages and settings, and the permissions that they need. */

type Menus = readonly string[]
/**
 * Makes a test for one permission, to be used as the shown function of a page.
 */
const has = (menu: string) => (menus: Menus) => menus.includes(menu)
const always = () => true

/**
 * One permission can open several sections: "materials" opens tags, quick_reply, field and
 * smart_card. The order matters, as allowedPlace falls back to the first permitted one.
 */
export const SETTINGS_SECTIONS = [
  { id: 'automation', label: '自动化列表', menu: 'automation' },
  { id: 'auto_reach', label: '自动触达', menu: 'automation' },
  { id: 'mass_send', label: '企微群发任务', menu: 'automation' },
  { id: 'channels', label: '新媒体平台', menu: 'channels' },
  { id: 'conversation_rules', label: '对话规则', menu: 'conversation_settings' },
  { id: 'clue_identify', label: '线索识别', menu: 'conversation_settings' },
  { id: 'webhook', label: 'Webhooks', menu: 'open_platform' },
  { id: 'api', label: 'API', menu: 'open_platform' },
  { id: 'team', label: '团队信息', menu: 'team' },
  { id: 'members', label: '客服列表', menu: 'team' },
  { id: 'assign_agent', label: '客服排序与权重', menu: 'team' },
  { id: 'role', label: '角色权限', menu: 'team' },
  { id: 'tags', label: '顾客标签', menu: 'materials' },
  { id: 'quick_reply', label: '快捷回复', menu: 'materials' },
  { id: 'field', label: '顾客名片', menu: 'materials' },
  { id: 'smart_card', label: '智能卡片', menu: 'materials' },
] as const
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number]['id']

export const sectionsFor = (menus: Menus) => SETTINGS_SECTIONS.filter(({ menu }) => menus.includes(menu))

/**
 * Comments need any permission that starts with "comments_", such as "comments_wx_video". Settings
 * appear as soon as one section is permitted.
 */
export const CONSOLE_PAGES = [
  { id: 'home', label: '首页', shown: always },
  { id: 'chat', label: '对话', shown: always },
  { id: 'customers', label: '顾客', shown: has('customers') },
  { id: 'comments', label: '评论', shown: (menus: Menus) => menus.some(menu => menu.startsWith('comments_')) },
  { id: 'knowledge', label: '知识与素材', shown: has('knowledge') },
  { id: 'staff', label: 'AI员工', shown: has('knowledge') },
  { id: 'reports', label: '数据报表', shown: has('reports') },
  { id: 'settings', label: '设置', shown: (menus: Menus) => sectionsFor(menus).length > 0 },
  { id: 'intro', label: '产品介绍', shown: always },
] as const
/**
 * Help and usage are pages without an entry in the list above, so allowedPlace has to judge them
 * separately.
 */
export type ConsolePage = (typeof CONSOLE_PAGES)[number]['id'] | 'help' | 'usage'

export const pagesFor = (menus: Menus) => CONSOLE_PAGES.filter(({ shown }) => shown(menus))

export type HelpTarget = { page: string; setting?: string }

/**
 * A target in the settings must name its section; without one it is refused even if the settings
 * page is open.
 */
export const canOpenHelpTarget = (
  { page, setting }: HelpTarget,
  pages: readonly string[],
  sections: readonly string[],
): boolean => pages.includes(page) && (page !== 'settings' || (setting !== undefined && sections.includes(setting)))

/** Redirects a user whose permissions no longer include the present page or section. */
export function allowedPlace(
  { page, section }: { page: ConsolePage; section: SettingsSection },
  menus: Menus,
): { page: ConsolePage; section: SettingsSection } {
  const sections = sectionsFor(menus)
  // Usage has no entry of its own in CONSOLE_PAGES and goes by the reports permission.
  const isOpen =
    page === 'help' || (page === 'usage' ? menus.includes('reports') : pagesFor(menus).some(({ id }) => id === page))
  const first = sections[0]
  // The chat is shown to everyone, so the redirect can't lead to another closed page. With no
  // permitted section the old one is kept, which does no harm: the settings page is closed then,
  // too.
  return {
    page: isOpen ? page : 'chat',
    section: first && !sections.some(({ id }) => id === section) ? first.id : section,
  }
}
