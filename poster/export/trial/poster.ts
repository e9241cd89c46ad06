import type { Item } from '../../state/records.ts'

declare global {
  interface Window {
    posterTrial: {
      /** Shows the poster as the last step does, with this width in pixels. */
      show(item: Item, width: number): Promise<void>
      /** The exported poster as a data URL. */
      save(item: Item): Promise<string>
    }
  }
}
