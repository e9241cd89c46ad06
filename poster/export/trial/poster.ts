import type { Item } from '../../state/records.ts'

declare global {
  interface Window {
    posterTrial: {
      /** Shows the poster as the last step does, that many pixels wide. */
      show(item: Item, width: number): Promise<void>
      /** The poster's file as a data address. */
      save(item: Item): Promise<string>
    }
  }
}
