/*
 * Passes each message of the host window to its handler: a new route, the answer to a request, or
 * the closing of the library.
 */
import { type HostMessage, readFrameMessage } from '#common/posters/frame.ts'
import { openAssetPicker } from '../pickers/brand-assets.ts'
import { state } from '../state/state.ts'
import { settle } from './request.ts'
import { applyRoute } from './routes.ts'

/** Does what the host page says. Anything that isn't from it is ignored. */
export function listenToHost(): void {
  window.addEventListener('message', event => {
    const message = readFrameMessage<HostMessage>(event, window.parent, window.location)
    switch (message?.type) {
      case 'route':
        return void applyRoute(message)
      case 'response':
        return settle(message)
      case 'library-closed': {
        const picker = state.returnPicker
        // Cleared before the picker opens, so a second such message doesn't open it again.
        state.returnPicker = null
        if (picker) void openAssetPicker(picker.role, picker.category)
      }
    }
  })
}
