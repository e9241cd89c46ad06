/**
 * Runs in every frame of a page. Blocks clicks, keys and drops that would open the browser's own tabs, pages or tools, and
 * those that would throw away what the user has typed.
 */
export default function everyFrame(isMac: boolean, isView: boolean) {
  // Turns clicks that open a tab into requests for a new window, which the program handles.
  const onClick = (event: MouseEvent) => {
    const apart = event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement && target.href)
    if (!apart || !link) return
    event.preventDefault()
    window.open((link as HTMLAnchorElement).href, '_blank', 'noopener')
  }
  addEventListener('click', onClick)
  addEventListener('auxclick', onClick)

  /**
   * The document of the page's main frame, which for a view lies in the window's page. Null in a frame of another origin,
   * which can't see it.
   */
  const mainDocument = () => {
    let frame: Window = window
    while (frame.parent !== (isView ? window.top : frame)) frame = frame.parent
    try {
      return frame.document
    } catch {
      return null
    }
  }
  const dialogs = '[role="dialog"], [role="alertdialog"], dialog[open], [data-message-box]'
  /** Whether the document or a frame in it shows a dialog; a hidden frame may still hold an open one. */
  const showsDialog = (page: Document): boolean =>
    [...page.querySelectorAll(dialogs)].some(dialog => dialog.checkVisibility()) ||
    [...page.querySelectorAll('iframe')].some(
      frame =>
        frame.checkVisibility({ visibilityProperty: true }) &&
        frame.contentDocument !== null &&
        showsDialog(frame.contentDocument),
    )
  const isDialogOpen = () => {
    const page = mainDocument()
    return page === null || showsDialog(page)
  }

  const isField = ([target]: EventTarget[]) =>
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  /** Shortcuts that reload or close the page, and those of the browser's own pages, tabs, dialogs and tools. */
  const browserKeys =
    /^(ctrl\+[dfghjnoprstuw]|ctrl\+shift\+([abcdgijmnoprtw]|delete)|(ctrl\+)?(shift\+)?f5|ctrl\+(shift\+)?f4|shift\+escape|alt\+(home|shift\+p)|f(1|7|12)|(shift\+)?f3|browserrefresh)$/
  /** Shortcuts that go back or forward in the history. */
  const historyKeys = isMac ? /^ctrl\+(\[|\]|arrow(left|right))$/ : /^(alt\+arrow(left|right)|browser(back|forward))$/
  const onKeyDown = (event: KeyboardEvent) => {
    // On macOS the Control key edits text, and Command has the browser's shortcuts.
    const parts = [(isMac ? event.metaKey : event.ctrlKey) && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift']
    const pressed = [...parts, event.key].filter(Boolean).join('+').toLowerCase()
    // There, Command+W closes every window, and Command with an arrow moves the caret in a field.
    const isSystems = isMac && (pressed === 'ctrl+w' || (pressed.includes('arrow') && isField(event.composedPath())))
    if (isSystems) return
    if (browserKeys.test(pressed) || (historyKeys.test(pressed) && isDialogOpen())) event.preventDefault()
  }
  addEventListener('keydown', onKeyDown, true)
  /** The mouse's side buttons go back and forward when they are released. */
  const onMouseUp = (event: MouseEvent) => {
    if (event.button > 2 && isDialogOpen()) event.preventDefault()
  }
  addEventListener('mouseup', onMouseUp, true)

  // The browser's context menu is allowed in text fields only, for windows without a menu of their own. The page's menu
  // can't open in a frame of another origin.
  addEventListener('contextmenu', event => {
    if (!isField(event.composedPath()) || !mainDocument()) event.preventDefault()
  })

  /** Whether text or a picture is being moved inside rich text, which is the browser's own work. */
  let isMoving = false
  const onSource = ({ type, target }: Event) => {
    const element = target instanceof Text ? target.parentElement : target
    isMoving = type === 'dragstart' && element instanceof HTMLElement && element.isContentEditable
  }
  addEventListener('dragstart', onSource, true)
  addEventListener('dragend', onSource, true)
  /**
   * Refuses stray drops: the browser opens a link, picture or file in a window of its own unless a field or the page takes
   * it. Pages prevent the event's default where they do.
   */
  const onDrag = (event: DragEvent) => {
    const { defaultPrevented, dataTransfer } = event
    const [target] = event.composedPath()
    if (defaultPrevented || isMoving || !dataTransfer || !(target instanceof Element)) return
    const takers = dataTransfer.types.includes('Files')
      ? 'input[type="file"]:enabled'
      : ':read-write:not(:disabled, [type^="date"], [type="time"])'
    if (target.matches(takers)) return
    event.preventDefault()
    dataTransfer.dropEffect = 'none'
  }
  // A quick drop follows the first of them.
  for (const type of ['dragenter', 'dragover', 'drop'] as const) addEventListener(type, onDrag)
}
