/*
 * Turns finished posters into a single picture, a zip archive or one long picture, and hands the
 * file to the host for saving. exportFiles controls the run: it blocks a second start, shows
 * progress on the button, and reports the outcome. The choices are checked against the current
 * state before save picks the route. A failure or a canceled dialog travels as an exception up to
 * exportFiles, so posters are marked as saved only after the host has answered without canceling.
 */
import { messageOf } from '#common/failure.ts'
import { api } from '../host.ts'
import { dataUrlOf } from '../pictures/local-images.ts'
import { displayLabel } from '../protocol/index.ts'
import type { Item } from '../state/records.ts'
import { clone, current, currentItem, dimensions, planState, readyItems, selectedIndex, state } from '../state/state.ts'
import { savingPosters } from '../state/unsaved.ts'
import { draw, html, type Markup, toast } from '../view/index.ts'
import { type ArchiveEntry, type Format, fileNames, zip } from './files.ts'
import { encoded, imageBlob } from './raster.ts'

export type Choices = { scope: 'current' | 'all' | 'long'; format: Format }

/** Whether the screens can be saved as one long picture: those of a complete detail page can. */
export function canBeLong(): boolean {
  const result = current()
  // The two routes record a detail page differently: one in the state's mode, the other in the
  // brief of the plan.
  const isDetail =
    state.route === 'product'
      ? state.mode === 'detail'
      : state.route === 'remake' && result?.plan.brief?.mode === 'detail_remake'
  // Without a result this is false.
  return isDetail && Boolean(result?.items.every(({ status }) => status === 'ready'))
}

/** The chosen scope and file format. */
export function choices(): Choices {
  const { 'download-scope': scope, 'download-format': format } = planState()
  // A stored choice may no longer apply. "long" falls back to "current" when a screen isn't ready,
  // and any format other than "jpg" becomes "png".
  return {
    scope: scope === 'all' || (scope === 'long' && canBeLong()) ? scope : 'current',
    format: format === 'jpg' ? 'jpg' : 'png',
  }
}

async function downloadBlob(blob: Blob, name: string): Promise<void> {
  const answer = await api({ action: 'export', dataUrl: await dataUrlOf(blob), name })
  // Throwing keeps the caller from marking the posters as saved.
  if (answer.canceled) throw new Error('已取消保存文件')
}

const archiveOf = async (items: readonly Item[], format: Format, original: boolean): Promise<Blob> => {
  const entries: ArchiveEntry[] = []
  // Pictures are made one after another, so only one is being rendered at a time, and the entries
  // keep the order of the items.
  for (const [index, item] of items.entries()) {
    const picture = await imageBlob(item, format, original)
    const name = fileNames.entry(displayLabel(item, index), format, index)
    entries.push({ name, bytes: new Uint8Array(await picture.arrayBuffer()) })
  }
  return zip(entries)
}

/** Joins all screens vertically, as the detail page of a shop shows them. */
async function longPicture(items: readonly Item[], format: Format, original: boolean): Promise<Blob> {
  // The screens are rendered as PNG even for a JPG export, so that lossy compression happens once,
  // in the final file.
  const screens = await Promise.all(items.map(async item => createImageBitmap(await imageBlob(item, 'png', original))))
  // The first screen's size stands for all of them, so the screens must share one size. The
  // fallback covers an empty list.
  const { width, height } = dimensions(items[0] ?? { fields: { ratio: '' } })
  const paint = (context: CanvasRenderingContext2D) => {
    // Each screen starts where the one before it ends: at a height of 1000, the third begins at
    // 2000.
    for (const [index, screen] of screens.entries()) context.drawImage(screen, 0, index * height)
  }
  const size = { width, height: height * screens.length }
  // Bitmaps hold their pixels until closed, so they are released whether encoding succeeds or
  // fails.
  return encoded(size, format, paint, '长图暂时无法导出，请下载分屏图。').finally(() => {
    for (const screen of screens) screen.close()
  })
}

async function save({ scope, format }: Choices): Promise<void> {
  // Works on copies, so that later changes by the user don't get into the file.
  const original = state.downloadOriginal
  // The copies must be taken before the first await, since the user can go on editing from then
  // on.
  const [item, index, items] = [clone(currentItem()), selectedIndex(), clone(readyItems())]
  if (scope === 'all') return downloadBlob(await archiveOf(items, format, original), fileNames.archive)
  if (scope === 'long') return downloadBlob(await longPicture(items, format, original), fileNames.long(format))
  // Only the single picture depends on the current item, which may be missing or unfinished. The
  // other scopes have returned by now.
  if (item?.status !== 'ready') throw new Error('还没有已完成的图片。')
  // The last argument says whether the file contains attachments, which is false for the original
  // poster and for one that has none.
  const name = fileNames.current(displayLabel(item, index), format, !original && item.attachments.length > 0)
  return downloadBlob(await imageBlob(item, format, original), name)
}

let isRunning = false

/** The button that saves the files. The label of the last export is reset at the next render. */
export const exportButton = (label = '下载文件'): Markup =>
  isRunning
    ? html`<button type="button" class="button" data-action="export" aria-disabled="true" aria-busy="true"><span class="spinner"></span>正在合成文件…</button>`
    : html`<button type="button" class="button" data-action="export">${label}</button>`

function drawButton(label?: string): void {
  const place = document.getElementById('export')
  if (place) draw(place, exportButton(label))
}

/** Creates and saves the chosen files; one export at a time. */
export async function exportFiles(): Promise<void> {
  // The button is only marked aria-disabled while running, so it can still be clicked and this
  // check has to stop a second export.
  if (isRunning) return
  isRunning = true
  // The flag has to be set before drawing, because exportButton reads it to choose the busy form.
  // The same order applies at the end.
  drawButton()
  // Assumes failure; the label changes only once everything has succeeded.
  let label = '重试下载海报文件'
  const chosen = choices()
  // The comparison is by identity, so it has to use the items themselves, not the copies that save
  // makes. If the current item isn't ready, the list is empty and save throws.
  const posters = chosen.scope === 'current' ? readyItems().filter(item => item === currentItem()) : readyItems()
  // Prepared before the export starts, with the posters and the setting of that moment, and called
  // only after success.
  const markSaved = savingPosters(posters, state.downloadOriginal)
  try {
    await save(chosen)
    markSaved()
    label = '再次下载海报文件'
    toast('海报导出已完成。')
  } catch (error) {
    toast(messageOf(error))
  } finally {
    isRunning = false
    drawButton(label)
  }
}
