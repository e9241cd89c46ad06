import { isRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import type { LocalPicture } from '#common/posters/frame.ts'
import type { PosterMaterialRole } from '#common/posters/orders.ts'
import { api } from '../host.ts'
import { markInputsChanged, state } from '../state/state.ts'
import { closeDrawer, render, toast } from '../view/index.ts'
import { chooseLocalImages, type LocalImage } from './local-images.ts'

/** The key, `scene:role`, of a slot whose picture is being read. */
export const uploadMark = (scene: string, role: string) => `${scene}:${role}`

/** Passes a picture to the host, which keeps it locally until a request needs it. Null if cancelled. */
export async function keepLocalImage(role: string, { name, dataUrl }: LocalImage): Promise<LocalPicture | null> {
  // Truncates the name to the host's limit without splitting a surrogate pair.
  const items = [{ name: name.slice(0, 160).replace(/[\uD800-\uDBFF]$/, ''), dataUrl }]
  const answer: unknown = await api({ action: 'select_local', role, items, max_files: 1 })
  if (!isRecord(answer) || answer.cancelled || answer.canceled) return null
  return answer as LocalPicture
}

/** Lets the user pick a local picture as the scene's material for the role. */
export async function upload(role: PosterMaterialRole): Promise<void> {
  const { route: scene, assets } = state
  const mark = uploadMark(scene, role)
  if (state.uploads.has(mark)) return
  state.uploads.add(mark)
  render()
  try {
    const [image] = await chooseLocalImages()
    const material = image && (await keepLocalImage(role, image))
    if (!material) return
    assets[role] = material
    markInputsChanged(scene, true)
    if (state.route === scene) closeDrawer()
  } catch (error) {
    toast(messageOf(error))
  } finally {
    state.uploads.delete(mark)
    render()
  }
}
