import type { Rect } from '../index.ts'

/** What both worlds of a page are started with. */
export type WorldNames = {
  /** The events by which either world hears from the other. */
  page: string
  beside: string
}

export type IsolatedOptions = {
  names: WorldNames
  /** The function by which only the isolated world reaches the program. */
  binding: string
  /** Stands in the host name of every address that the program itself serves. */
  label: string
  /** A larger message would close the socket. */
  mostBytes: number
  args: Record<string, string>
  system: { platform: string; arch: string }
}

/** A menu as a page shows it; what a click does stays in the main process. */
export type MenuView = {
  label: string
  /** The one that a right click in a text field opens. */
  isForFields: boolean
  items: ('separator' | { label: string; key?: string; disabled?: boolean })[]
}

/** A message box as a page draws it. */
export type BoxView = { id: string; message: string; detail?: string; buttons: string[]; careful?: boolean }

/** Where a view would lie that has a window of its own. */
export type PlaceView = { id: string; area: Rect }
