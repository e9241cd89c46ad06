/** Tells open lists that the user's library, or that of the brand images, has changed. */
export const assetsChanged = (
  event: 'dovrel-assets-changed' | 'dovrel-brand-assets-changed' = 'dovrel-assets-changed',
) => void window.dispatchEvent(new Event(event))
