import type { Rect } from '../index.ts'

/** Names that a page's main world and its isolated world share. */
export type WorldNames = {
  /** The event names on which each world listens. */
  page: string
  beside: string
}

export type IsolatedOptions = {
  names: WorldNames
  /** The name of the function that sends to the main process. Only the isolated world has it. */
  binding: string
  /** The secret label in the host names that the program serves. */
  label: string
  /** The largest message that the socket accepts. */
  mostBytes: number
  args: Record<string, string>
  isView: boolean
  system: { platform: string; arch: string }
}

/** A menu for a page to draw. Its actions stay in the main process. */
export type MenuView = {
  label: string
  /** Whether it is the context menu of text fields. */
  isForFields: boolean
  items: ('separator' | { label: string; key?: string; disabled?: boolean })[]
}

/** A message box for a page to draw. */
export type BoxView = { id: string; message: string; detail?: string; buttons: string[]; careful?: boolean }

/** A view for the window's page to draw as a frame, which begins at `address`. */
export type FrameView = { id: string; address: string; area: Rect; isShown: boolean }
