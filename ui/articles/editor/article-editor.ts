import { editorTypography } from '#common/articles/render/index.ts'
import { themeId } from '#common/articles/themes/palettes.ts'
import { createStore } from '#ui/kit/store.ts'
import {
  type CommandValue,
  createEditorHistory,
  type EditorHistory,
  endArticlePreview,
  keepOneLine,
  runEditorCommand,
  selectedBlockIds,
  sizeToCome,
  streamArticlePreview,
} from './document/index.ts'
import { around, rangeIn } from './document/nodes.ts'
import { tellFailure } from './failure.ts'
import { type EditorBody, listenToBody } from './listening.ts'
import type { ArticleSaving } from './saving.ts'
import type { LivePreview } from './use-article-editor.ts'

/** The editor behind its frame: what the toolbar, the keys and the dialogs do with the open article. */
export function createArticleEditor(saving: ArticleSaving) {
  const toolbar = createStore<ToolbarState>({ fontSize: '15', pressed: [] })
  let open: EditorBody | null = null
  /** Which text of the open article the body holds. */
  let loaded = -1
  let loadedId = ''
  let preview: LivePreview | null = null
  let selected: Range | null = null
  let stopListening = () => {}
  let refreshing: ReturnType<typeof setTimeout> | undefined

  const article = () => saving.store.read().article
  const isLocked = () => open?.body.contentEditable === 'false'

  function refreshToolbarState(): void {
    clearTimeout(refreshing)
    // The browser computes styles for it: not at every key of a fast writer.
    refreshing = setTimeout(() => {
      const now = open && readToolbar(open.body)
      const before = toolbar.read()
      if (now && (now.fontSize !== before.fontSize || String(now.pressed) !== String(before.pressed))) toolbar.set(now)
    }, 60)
  }

  /**
   * Keeps what the body holds now. What breaks the rules of an article stays on the screen and isn't kept; then the
   * answer is false.
   */
  function keep(blocks: () => ReturnType<EditorHistory['commit']>): boolean {
    try {
      saving.editArticle({ blocks: blocks() })
      return true
    } catch (error) {
      saving.refuseBlocks(error as Error)
      tellFailure(error)
      return false
    }
  }

  function select(range: Range): void {
    const selection = range.startContainer.ownerDocument?.getSelection()
    const now = selection?.rangeCount ? selection.getRangeAt(0) : null
    const same =
      now?.compareBoundaryPoints(Range.START_TO_START, range) === 0 &&
      now.compareBoundaryPoints(Range.END_TO_END, range) === 0
    // Selecting the same again would end a bold that was switched on for the next letter.
    if (same) return
    selection?.removeAllRanges()
    selection?.addRange(range)
  }

  function runEditorAction(command: string, value?: CommandValue): void {
    if (!open || isLocked()) return
    const { body, history } = open
    // The browser tells of a new selection later than of a key that follows it.
    selected = rangeIn(body)?.cloneRange() ?? selected
    // Leaving the text ends an input method's word as it stands.
    if (open.composing) body.blur()
    body.focus({ preventScroll: true })
    if (selected && body.contains(selected.commonAncestorContainer)) select(selected)
    const isOffered = open.offered !== null
    open.offered = null
    if (command === 'undo' || command === 'redo') keep(history[command])
    else {
      let sound = true
      try {
        // Undoing what is done with an offered line takes the line back, too.
        if (!isOffered) history.before()
      } catch {
        // The body breaks a rule already, and the user knows; this command may mend it.
        sound = false
      }
      open.applying = true
      try {
        runEditorCommand(body, command, value)
      } finally {
        open.applying = false
      }
      // One picture too many goes again: left there, it would keep all that is written after it from being saved.
      if (!keep(history.commit) && sound && command === 'insertHTML') keep(history.undo)
    }
    refreshToolbarState()
  }

  function showPreview(): void {
    if (!open) return
    streamArticlePreview(open.body, preview?.blocks ?? null, article()?.blocks ?? [])
    if (!preview) keepOneLine(open.body)
  }

  function showTypography(): void {
    const theme = open?.body.ownerDocument.querySelector('#wg-theme')
    const typography = editorTypography(themeId(article()?.theme), preview?.design ?? article()?.design)
    if (theme && theme.textContent !== typography) theme.textContent = typography
  }

  function reload(): void {
    loaded = saving.store.read().texts
    if (!open) return
    const { articleId = '', blocks = [] } = article() ?? {}
    const isSame = articleId === loadedId
    loadedId = articleId
    // What a generation has shown already stays as it stands, so that its end is no blink.
    const isShown = endArticlePreview(open.body, blocks)
    // Whoever liked their own text better than a new version takes it back like any other change.
    open.history[isSame ? 'replace' : 'reset'](isShown ? undefined : blocks)
  }

  return {
    saving,
    toolbar,
    isLocked,
    runEditorAction,
    showTypography,

    /** The frame's document is there, for the first time or again. */
    onEditorFrameLoad(page: Document | null) {
      if (!page) return
      stopListening()
      const { body } = page
      page.execCommand('defaultParagraphSeparator', false, 'p')
      const history = createEditorHistory(body)
      open = { body, history, applying: false, composing: false, offered: null }
      showTypography()
      reload()
      showPreview()
      stopListening = listenToBody(open, {
        changed: () => keep(history.commit),
        run: runEditorAction,
        selected(range) {
          selected = range?.cloneRange() ?? selected
          refreshToolbarState()
        },
      })
    },

    /** The open article changed, here or elsewhere; another text is loaded. */
    follow() {
      if (open && loaded !== saving.store.read().texts) reload()
    },

    showPreview(now: LivePreview | null) {
      preview = now
      showPreview()
    },

    selectAgain: select,
    body: () => open?.body ?? null,
    selectedBlockIds: () => (open ? selectedBlockIds(open.body, selected) : []),

    close() {
      stopListening()
      clearTimeout(refreshing)
      open = null
    },
  }
}

export type EditorControls = ReturnType<typeof createArticleEditor>

/** What the selection is like: its size in pixels, and the commands that are in force there. */
type ToolbarState = { fontSize: string; pressed: readonly string[] }

const states = [
  ...['bold', 'italic', 'underline', 'strikeThrough'],
  ...['justifyLeft', 'justifyCenter', 'justifyRight', 'justifyFull', 'insertOrderedList', 'insertUnorderedList'],
]

/** Null while nothing in the body is selected. */
function readToolbar(body: HTMLElement): ToolbarState | null {
  const start = rangeIn(body)?.startContainer
  const page = body.ownerDocument
  const element = start?.nodeType === 1 ? (start as Element) : start?.parentElement
  if (!element) return null
  const size = sizeToCome(body) ?? Number.parseFloat(page.defaultView?.getComputedStyle(element).fontSize ?? '')
  const pressed = states.filter(command => page.queryCommandState(command))
  return {
    fontSize: String(size || 15),
    pressed: around(body, element, 'blockquote') ? [...pressed, 'formatBlock'] : pressed,
  }
}
