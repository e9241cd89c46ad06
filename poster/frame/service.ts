import { readLibrary } from '../pictures/library.ts'
import { state } from '../state/state.ts'
import { render } from '../view/index.ts'
import { api } from './request.ts'

const unavailable = '海报生成服务暂不可用，填写的资料会保留。'

/** Asks what the poster service offers at the moment. */
export async function refreshCapabilities(redraw = true): Promise<void> {
  try {
    state.capabilities = await api({ action: 'capabilities' })
    state.serviceError = state.capabilities.enabled ? '' : unavailable
  } catch {
    state.serviceError = unavailable
  }
  if (redraw) render()
}

/** Reads the account's image library. The pickers read it again when they open, so a failure here costs nothing. */
export async function refreshBrandAssets(): Promise<void> {
  state.brandAssets = await readLibrary().catch(() => [])
}
