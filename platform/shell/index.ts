/**
 * The contract between the main process and its desktop shell: windows, pages, schemes, dialogs.
 * `chromium/` implements it on every machine; a packaged shell can be added beside it.
 * URLs always have the program's form here (`morvia-app://ui/…`, `file:///…`), whatever the shell uses internally.
 */

export type Off = () => void
export type Rect = { x: number; y: number; width: number; height: number }
export type Limits = { minWidth: number; minHeight: number; maxWidth: number; maxHeight: number }
export type Display = { id: string; bounds: Rect; workArea: Rect }

/** The caller of a bridge channel, as verified by the shell: nothing the page says about itself is used. */
export type Call = { page: Page; mainFrame: boolean; url: string }

/** A page's request for a permission. */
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

/** What a second launch finds: this program, with its window shown, or one whose process is ending. */
export type OnSecondLaunch = () => 'shown' | 'ends' | Promise<'shown' | 'ends'>

export interface DesktopShell {
  /** `entry`: the script argument of a program that isn't packaged. */
  readonly program: { packaged: boolean; executable: string; entry: string | null; resources: string }
  readonly folders: { appData: string; downloads: string; home: string; temp: string; userData: string }
  /** Call before `ready()`: the browser's profile lies there, too. */
  setUserData(folder: string): void
  describe(options: {
    name?: string
    userModelId?: string
    icon?: string
    about?: { version: string; notice: string }
  }): void
  /**
   * Allows one instance for each user-data folder; waits for one that is ending. False: another one is running and has
   * been notified.
   */
  single(onSecondLaunch: OnSecondLaunch): Promise<boolean>
  /** Registers a standard, secure scheme that supports fetch and streaming. Call before `ready()`. */
  declareScheme(scheme: string): void
  /** Starts the browser at the first call; may be called early and awaited later. */
  ready(): Promise<void>
  /** Settles when `ready()` has spawned the browser or failed. Until the browser answers, other work costs no time. */
  launched: Promise<void>

  /** Called at every quit; "hold" keeps the program running until `exit`. */
  onQuit(rule: () => 'go' | 'hold'): void
  quit(): void
  /** Closes the browser, then ends the process. */
  exit(code: number): Promise<never>
  stayWithoutWindows(): void

  /**
   * The default partition, or a named one: "persist:…" is stored on the disk and shares the default one's cookies, any
   * other is in memory. A view's must be stored.
   */
  partition(name?: string): Partition
  createWindow(options: WindowOptions): Promise<Window>
  createView(options: PageOptions): Promise<View>
  /** Registers the handler of a channel. An exception rejects the page's call, with the transport's prefix. */
  // biome-ignore lint/suspicious/noExplicitAny: what a page sends is checked by each handler
  answer(channel: string, handler: (call: Call, ...args: any[]) => unknown): void
  /** Registers the handler of a synchronous call (`ask`): the page is blocked until it returns. */
  answerNow(channel: string, handler: (call: Call) => unknown): void

  displays(): Display[]
  cursor(): { x: number; y: number }
  onDisplays(listener: () => void): Off

  /** Resolves to an empty list when cancelled. */
  openDialog(
    owner: Window | null,
    options: { title?: string; path?: string; folder?: boolean; multiple?: boolean; filters?: Filter[] },
  ): Promise<string[]>
  saveDialog(
    owner: Window | null,
    options: { title?: string; path?: string; filters?: Filter[] },
  ): Promise<string | null>
  /** Resolves to the index of the pressed button. With `careful` Enter presses the last one instead of the first. */
  message(
    owner: Window | null,
    options: { title?: string; message: string; detail?: string; buttons?: string[]; careful?: boolean },
  ): Promise<number>
  copy(content: { text?: string; html?: string }): Promise<void>
  openAddress(url: string): Promise<void>
  /** False when the system couldn't open it. */
  openFolder(path: string): Promise<boolean>
  reveal(path: string): Promise<void>
  /** macOS asks the user; other systems always answer "granted". */
  microphone(ask: boolean): Promise<'granted' | 'denied' | 'unknown'>
  setMenu(menus: Menu[]): void
  /** Decodes, resizes and encodes a picture; `fit` limits its longest side. Null: not a picture. */
  recode(
    bytes: Uint8Array,
    options: { fit?: number; width?: number; height?: number; type: 'png' | 'jpeg'; quality?: number },
  ): Promise<{ bytes: Uint8Array; width: number; height: number } | null>
  /** A fetch through the shell's network stack. */
  fetch: typeof fetch
}

export interface Partition {
  /** Answers a scheme's requests; `url` has the program's form, and the body may stream. Null stops serving. */
  serve(scheme: string, handler: ((request: Request, url: string) => Promise<Response>) | null): void
  /** Decides about permissions. Without a rule all are denied. */
  allow(rule: (ask: Ask) => boolean | Promise<boolean>): void
  /** Decides about every request, and again about each redirect. */
  filter(rule: ((url: string) => boolean | Promise<boolean>) | null): void
  /** Adds headers to every response; they override the response's `own`. */
  headers(rule: (url: string, own: Record<string, string>) => Record<string, string>): void
  /** A request with this partition's cookies. */
  fetch(url: string, init?: RequestInit): Promise<Response>
  cookies(url: string): Promise<{ name: string; value: string }[]>
  clearCookies(): Promise<void>
  clear(): Promise<void>
  /** Ends a browser that only its pages have used; the next use starts it again. */
  rest(): Promise<void>
}

export type PageOptions = {
  partition?: string
  /** The path of a bundled bridge script: see `BridgeHost`. */
  bridge?: string
  args?: Record<string, string>
  scripts?: boolean
  throttle?: boolean
}

/** A web page. It is always sandboxed and isolated, with web security and without embedded web views. */
export interface Page {
  readonly url: string
  readonly closed: boolean
  /** A partition shows `file:` URLs only once one of its pages was loaded from a file. */
  load(url: string): Promise<void>
  send(event: string, ...args: unknown[]): void
  run<T>(script: string): Promise<T>
  addStyle(css: string): Promise<void>
  /** Takes a screenshot as PNG. */
  capture(area?: Rect): Promise<Uint8Array | null>
  /** Decides about navigations and redirects, except the program's own `load`. */
  mayNavigate(rule: (url: string) => boolean): void
  /** New windows are always blocked; the listener may open the URL elsewhere. */
  onNewWindow(listener: (url: string) => void): void
  /**
   * `rule` gets the suggested file name and returns the path to save at, or null to cancel. A taken name gets a number.
   * `saved` is called with the final path, or with null when saving failed.
   */
  onDownload(rule: (name: string) => string | null | Promise<string | null>, saved: (path: string | null) => void): void
  on(event: 'loaded' | 'crashed' | 'closed', listener: () => void): Off
  setThrottle(on: boolean): void
  focus(): void
  close(): void
}

export type WindowChrome = {
  titleBar: 'hidden'
  /** macOS: the position of the window buttons. */
  buttons?: { x: number; y: number }
  /** Other systems: the strip with the window buttons. */
  overlay?: { height: number; color: string; symbolColor: string }
}

export type WindowOptions = PageOptions & {
  bounds: Rect
  limits?: Limits
  title?: string
  icon?: string
  background?: string
  /** False: the window stays hidden until `show()`. */
  show?: boolean
  /** Never shown: rendered offscreen. */
  hidden?: boolean
  chrome?: WindowChrome
}

export interface Window {
  readonly page: Page
  readonly state: 'normal' | 'minimised' | 'maximised' | 'fullscreen'
  readonly closed: boolean
  bounds(): Rect
  /** In CSS pixels of the window's page, as the user has zoomed it. */
  contentSize(): { width: number; height: number }
  place(bounds: Rect): void
  limit(limits: Limits): void
  show(): void
  minimise(): void
  maximise(): void
  restore(): void
  /** Also restores a minimised window. If the window had closed, `closed` is emitted before this settles. */
  focus(): Promise<void>
  close(): void
  destroy(): void
  /**
   * Decides about closing or leaving a page with a `beforeunload` guard (then `isGuarded`) or with views, by the user or
   * `close()`; `destroy()` doesn't ask.
   */
  mayClose(rule: (isGuarded: boolean) => boolean | Promise<boolean>): void
  on(event: 'moved' | 'resized' | 'state' | 'closed', listener: () => void): Off
  add(view: View): void
  remove(view: View): void
}

export interface View {
  readonly page: Page
  /**
   * The area of the window's page that the view covers, in that page's CSS pixels: the view stays on it when the user
   * zooms the page.
   */
  place(bounds: Rect): void
  show(on: boolean): void
  /**
   * Passes the keyboard on from the view's window. Nothing happens while a dialog, the page's own content (`main`) or
   * another program has it. A view gets the keyboard by this call, by a press in it or by the user's return to it, never
   * by its page's own `focus()`.
   */
  takeKeyboard(): void
  destroy(): void
}

/**
 * The argument of a bridge script. The script is one bundled file that defines a function `(host: BridgeHost) => void`
 * in the variable `bridge`. It runs in an isolated world, before the page's own scripts.
 */
export interface BridgeHost {
  args: Record<string, string>
  system: { platform: string; arch: string }
  /**
   * Puts a frozen object on the main frame's `window`. Functions, promises and byte buffers are passed through. If a
   * method takes functions and returns one, that one unsubscribes them: once it was called, they do nothing.
   */
  expose(name: string, object: object): void
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  ask(channel: string): unknown
  on(event: string, listener: (...args: never[]) => void): Off
  /** The local path of a `File` that the user has picked in the page. */
  pathForFile(file: unknown): Promise<string>
}
