/** Where each preset's picture is loaded from, by its path: only addresses, no picture is read before it is shown. */
export const photoEditPresetImages: Readonly<Record<string, string>> = import.meta.glob('../assets/photo-edit/*.webp', {
  eager: true,
  query: '?url',
  import: 'default',
})
