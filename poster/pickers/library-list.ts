import { searchedText } from '#common/checks.ts'
import type { PosterBrandAsset } from '#common/posters/frame.ts'
import { limiter } from '#common/queues.ts'
import { brandImage, knownImage } from '../pictures/library.ts'
import { draw, html, icon, type Markup, pictureAddress } from '../view/index.ts'

/** The cards of library pictures, shared by both pickers. */

/** The number of cards shown at first and added by "显示更多". */
export const PAGE = 48

type Listing = {
  /** The actions of a card and of "显示更多". */
  choose: string
  more: string
  limit: number
  isChosen(asset: PosterBrandAsset): boolean
  isPending?(asset: PosterBrandAsset): boolean
  /** Shown below the name. */
  note?(asset: PosterBrandAsset): string
}

/** The pictures with such a name, and the chosen one, which is the one that gets used. */
export function named(assets: readonly PosterBrandAsset[], search: string, chosenId?: string): PosterBrandAsset[] {
  const wanted = searchedText(search).toLocaleLowerCase()
  return assets.filter(({ id, name }) => id === chosenId || name.toLocaleLowerCase().includes(wanted))
}

export const libraryCards = (assets: readonly PosterBrandAsset[], list: Listing): Markup =>
  html`<div class="media-grid" role="group" aria-label="图片资料" style="--least: 120px">${assets
    .filter((asset, place) => place < list.limit || list.isChosen(asset))
    .map(
      asset => html`<div class="media-card" data-key="${asset.id}">
      <button type="button" data-action="${list.choose}" data-id="${asset.id}" aria-pressed="${String(list.isChosen(asset))}"
        aria-busy="${String(Boolean(list.isPending?.(asset)))}">
        <span class="media" style="aspect-ratio: 1">
          <span class="picture" data-thumbnail="${asset.asset_id}" data-category="${asset.category}">${thumbnail(asset.asset_id)}</span>
          ${list.isChosen(asset) && html`<svg class="icon tick" viewBox="0 0 24 24" aria-hidden="true"><path d="M20 6 9 17l-5-5"/></svg>`}
        </span>
        <span class="name cut" title="${asset.name}">${asset.name}</span>
        ${list.note && html`<small class="quiet">${list.note(asset)}</small>`}
      </button>
    </div>`,
    )}</div>
  ${assets.length > list.limit && html`<button type="button" class="button outline sm more-cards" data-action="${list.more}">显示更多</button>`}`

/** Shown while the library is loading. */
export const libraryLoading = html`<div class="face loading" role="status"><span class="spinner"></span><p>正在载入…</p></div>`

/** The error of a failed load with a retry button; `retry` contains the button's attributes. */
export const libraryFailure = (message: string, retry: Markup): Markup =>
  html`<div class="failure" role="alert">${icon('trouble', 20)}<div><b>${message}</b></div>
    <button type="button" class="button outline sm" ${retry}>重新载入</button></div>`

function thumbnail(assetId: string): Markup {
  const dataUrl = knownImage(assetId)
  if (dataUrl === null) return html`<small>预览暂不可用</small>`
  return dataUrl ? html`<img src="${pictureAddress(dataUrl)}" alt="" />` : icon('picture', 20)
}

/** Loads the thumbnails in order, three at a time, until `isCurrent` says that other cards are shown. */
export function loadThumbnails(place: ParentNode, isCurrent: () => boolean): void {
  const slots = limiter(3)
  for (const card of place.querySelectorAll<HTMLElement>('[data-thumbnail]')) {
    const id = card.dataset.thumbnail ?? ''
    if (knownImage(id)) continue
    void slots(async () => {
      if (!isCurrent()) return
      await brandImage(id).catch(() => {})
      if (isCurrent() && card.isConnected) draw(card, thumbnail(id))
    })
  }
}

export const searchBox = (input: string, search: string): Markup =>
  html`<span class="search">${icon('search')}<input type="search" class="input" data-input="${input}" value="${search}"
    placeholder="搜索名称" aria-label="搜索名称" /></span>`
