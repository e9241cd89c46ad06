import type { BridgeHost } from '../../index.ts'

/** For a view in a separate window. When the user closes it, `beforeunload` lets the program minimise it instead. */
export default function apartView(host: BridgeHost) {
  addEventListener('beforeunload', event => {
    event.preventDefault()
    // A minimised film would go on sounding, without a player in sight.
    for (const media of document.querySelectorAll<HTMLMediaElement>('video, audio')) media.pause()
  })
  // The program shows its next dialog above the window that was focused last.
  const tell = () => void host.invoke('~front')
  addEventListener('focus', tell)
  addEventListener('pointerdown', tell, true)
}
