/**
 * What the main process expects of the desktop shell that hosts it: windows, pages, schemes, dialogs.
 * `chromium/` is the shell that stands in on every machine; a packaged one can stand beside it.
 * Addresses here always have the program's form (`morvia-app://ui/…`, `file:///…`), whatever the shell does beneath.
 */

export type Off = () => void
export type Rect = { x: number; y: number; width: number; height: number }
export type Limits = { minWidth: number; minHeight: number; maxWidth: number; maxHeight: number }
export type Display = { id: string; bounds: Rect; workArea: Rect }

/** Who called: proven by the shell, never by the page. */
export type Call = { page: Page; mainFrame: boolean; url: string }

/** A page's wish for a permission. */
export type Ask = {
  page: Page | null
  mainFrame: boolean
  url: string
  name: 'fullscreen' | 'media' | 'clipboard-write' | 'clipboard-read' | 'notifications' | 'geolocation' | 'other'
  media?: ('audio' | 'video')[]
}

export type Filter = { name: string; extensions: string[] }
export type MenuItem =
  'separator' | { label: string; key?: string; disabled?: boolean; role?: string; click?: () => void }
export type Menu = { label: string; role?: string; items: MenuItem[] }

export interface DesktopShell {
  /** `entry`: the extra argument that an unpackaged program is started with. */
  readonly program: { packaged: boolean; executable: string; entry: string | null; resources: string }
  readonly folders: { appData: string; downloads: string; home: string; temp: string; userData: string }
  /** Before `ready()`; the browser's own data lies there, too. */
  setUserData(folder: string): void
  describe(options: {
    name?: string
    userModelId?: string
    icon?: string
    about?: { version: string; notice: string }
  }): void
  /** One running program per user-data folder. False: another instance runs and has been told. */
  single(onSecondLaunch: () => void): Promise<boolean>
  /** Standard, secure, reachable by fetch, streaming. Before `ready()`. */
  declareScheme(scheme: string): void
  /** Starts the browser at the first call; may be called early and awaited later. */
  ready(): Promise<void>
  /** Settles when `ready()` has started the browser, or has failed: until the first answer there is time for other things. */
  launched: Promise<void>

  /** Asked at every quit; "hold" keeps the program running until `exit`. */
  onQuit(rule: () => 'go' | 'hold'): void
  quit(): void
  /** Ends the browser properly, then the process. */
  exit(code: number): Promise<never>
  stayWithoutWindows(): void

  /** No name: the default partition. "persist:…" is kept, others live in memory. */
  partition(name?: string): Partition
  createWindow(options: WindowOptions): Promise<Window>
  createView(options: PageOptions): Promise<View>
  /** One answer a channel; its failure reaches the page with the transport's prefix. */
  // biome-ignore lint/suspicious/noExplicitAny: what a page sends is checked by each handler
  answer(channel: string, handler: (call: Call, ...args: any[]) => unknown): void
  /** For the bridge's `ask`: the page waits. */
  answerNow(channel: string, handler: (call: Call) => unknown): void

  displays(): Display[]
  cursor(): { x: number; y: number }
  onDisplays(listener: () => void): Off

  /** An empty list: cancelled. */
  openDialog(
    owner: Window | null,
    options: { title?: string; path?: string; folder?: boolean; multiple?: boolean; filters?: Filter[] },
  ): Promise<string[]>
  saveDialog(
    owner: Window | null,
    options: { title?: string; path?: string; filters?: Filter[] },
  ): Promise<string | null>
  /** The pressed button's place in `buttons`. Where something can be lost, Enter means the last one instead of the first. */
  message(
    owner: Window | null,
    options: { title?: string; message: string; detail?: string; buttons?: string[]; careful?: boolean },
  ): Promise<number>
  copy(content: { text?: string; html?: string }): Promise<void>
  openAddress(url: string): Promise<void>
  /** False when the system could not open it. */
  openFolder(path: string): Promise<boolean>
  reveal(path: string): Promise<void>
  /** macOS asks the user; elsewhere always "granted". */
  microphone(ask: boolean): Promise<'granted' | 'denied' | 'unknown'>
  setMenu(menus: Menu[]): void
  /** Decodes, resizes and encodes a picture; `fit` scales down to a longest side. Null: not a picture. */
  recode(
    bytes: Uint8Array,
    options: { fit?: number; width?: number; height?: number; type: 'png' | 'jpeg'; quality?: number },
  ): Promise<{ bytes: Uint8Array; width: number; height: number } | null>
  /** The shell's own network stack. */
  fetch: typeof fetch
}

export interface Partition {
  /** `url` keeps the scheme's form; the answer's body may stream. Null stops serving. */
  serve(scheme: string, handler: ((request: Request, url: string) => Promise<Response>) | null): void
  /** One rule for permission checks and requests; without one everything is refused. */
  allow(rule: (ask: Ask) => boolean | Promise<boolean>): void
  /** Asked for every request, and for each redirect again. */
  filter(rule: ((url: string) => boolean | Promise<boolean>) | null): void
  /** Written over the headers of every answer, whatever the case of their names; the answer's own are given, too. */
  headers(rule: (url: string, own: Record<string, string>) => Record<string, string>): void
  /** A request through this partition's cookies. */
  fetch(url: string, init?: RequestInit): Promise<Response>
  cookies(url: string): Promise<{ name: string; value: string }[]>
  clearCookies(): Promise<void>
  clear(): Promise<void>
  /** Closes its pages and ends what runs for this partition alone; the next use starts it again. */
  rest(): Promise<void>
}

export type PageOptions = {
  partition?: string
  /** A bundled bridge script: see `BridgeHost`. */
  bridge?: string
  args?: Record<string, string>
  scripts?: boolean
  throttle?: boolean
}

/** Always sandboxed and isolated, with web security on and without embedded web views. */
export interface Page {
  readonly url: string
  readonly closed: boolean
  /** A partition shows `file:` addresses only once one of its pages was loaded from a file. */
  load(url: string): Promise<void>
  send(event: string, ...args: unknown[]): void
  run<T>(script: string): Promise<T>
  addStyle(css: string): Promise<void>
  /** A PNG. */
  capture(area?: Rect): Promise<Uint8Array | null>
  /** Redirects too; the program's own `load` is not asked. */
  mayNavigate(rule: (url: string) => boolean): void
  /** New windows are always refused; the listener may open the address elsewhere. */
  onNewWindow(listener: (url: string) => void): void
  /**
   * Asked with the suggested name: the path to save at, or null to cancel. A taken name gets a number. `saved` hears the
   * file's path, or null when it could not be saved.
   */
  onDownload(rule: (name: string) => string | null | Promise<string | null>, saved: (path: string | null) => void): void
  on(event: 'loaded' | 'crashed' | 'closed', listener: () => void): Off
  setThrottle(on: boolean): void
  focus(): void
  close(): void
}

export type WindowChrome = {
  titleBar: 'hidden'
  /** macOS: where the system's buttons stand. */
  buttons?: { x: number; y: number }
  /** Elsewhere: the strip that holds them. */
  overlay?: { height: number; color: string; symbolColor: string }
}

export type WindowOptions = PageOptions & {
  bounds: Rect
  limits?: Limits
  title?: string
  icon?: string
  background?: string
  /** False: created hidden, shown by `show()`. */
  show?: boolean
  /** Never shown, drawn offscreen. */
  hidden?: boolean
  chrome?: WindowChrome
}

export interface Window {
  readonly page: Page
  readonly state: 'normal' | 'minimised' | 'maximised' | 'fullscreen'
  readonly closed: boolean
  bounds(): Rect
  contentSize(): { width: number; height: number }
  place(bounds: Rect): void
  limit(limits: Limits): void
  show(): void
  minimise(): void
  maximise(): void
  restore(): void
  focus(): void
  close(): void
  destroy(): void
  /** Asked on a user's close and on `close()`, not on `destroy()`, when the page guards itself against leaving. */
  mayClose(rule: () => boolean | Promise<boolean>): void
  on(event: 'moved' | 'resized' | 'state' | 'closed', listener: () => void): Off
  add(view: View): void
  remove(view: View): void
}

export interface View {
  readonly page: Page
  place(bounds: Rect): void
  show(on: boolean): void
  destroy(): void
}

/**
 * What a bridge script gets. The script is one bundled file that leaves a function `(host: BridgeHost) => void`
 * in the variable `bridge`; it runs beside the page, before the page's own scripts.
 */
export interface BridgeHost {
  args: Record<string, string>
  system: { platform: string; arch: string }
  /** Main frame only, frozen; functions, promises and byte buffers cross. */
  expose(name: string, object: object): void
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  ask(channel: string): unknown
  on(event: string, listener: (...args: never[]) => void): Off
  /** The local path of a file that the user picked in the page. */
  pathForFile(file: unknown): Promise<string>
}
