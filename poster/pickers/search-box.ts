/*
 * Renders a labelled search field that shows the current search text and carries `input` as
 * `data-input`.
 */
import { html, icon, type Markup } from '../view/index.ts'

export const searchBox = (input: string, search: string): Markup =>
  html`<span class="search">${icon('search')}<input type="search" class="input" data-input="${input}" value="${search}"
    placeholder="搜索名称" aria-label="搜索名称" /></span>`
