/**
 * Whether the business helper's view covers the page's own menus, dialogs, notices and tooltips. The shell marks a page
 * whose views lie below them.
 */
export const viewCoversPage = (): boolean => !('viewsBelow' in document.documentElement.dataset)
