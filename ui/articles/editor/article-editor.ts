import { editorTypography } from '#common/articles/render/index.ts'
import { themeId } from '#common/articles/themes/palettes.ts'
import type { KeyPress } from '#ui/kit/presses/held-keys.ts'
import { createStore } from '#ui/kit/store.ts'
import { type EditorBody, handleBodyEvents } from './body-events.ts'
import {
  type CommandValue,
  createEditorHistory,
  type EditorHistory,
  endArticlePreview,
  keepOneLine,
  runEditorCommand,
  sameBlocks,
  selectedBlockIds,
  sizeToCome,
  streamArticlePreview,
} from './document/index.ts'
import { around, rangeIn } from './document/nodes.ts'
import { tellFailure } from './failure.ts'
import type { ArticleSaving } from './saving.ts'
import type { LivePreview } from './use-article-editor.ts'

/** Controls the rich-text editor in its iframe: commands, undo, preview, and saving of the open article. */
export function createArticleEditor(saving: ArticleSaving) {
  const toolbar = createStore<ToolbarState>({ fontSize: '15', pressed: [] })
  let open: EditorBody | null = null
  /** The version of the text (`textVersion` of the saving store) that the iframe's body shows. */
  let loadedVersion = -1
  let loadedId = ''
  let preview: LivePreview | null = null
  let selected: Range | null = null
  let stopListening = () => {}
  let refreshing: ReturnType<typeof setTimeout> | undefined

  const article = () => saving.store.read().article
  const isLocked = () => open?.body.contentEditable === 'false'

  function refreshToolbarState(): void {
    clearTimeout(refreshing)
    // Debounced: reading the toolbar's state makes the browser compute styles.
    refreshing = setTimeout(() => {
      const now = open && readToolbar(open.body)
      const before = toolbar.read()
      if (now && (now.fontSize !== before.fontSize || String(now.pressed) !== String(before.pressed))) toolbar.set(now)
    }, 60)
  }

  /**
   * Hands the body's present content to autosave. Content that an article may not hold stays on the screen unsaved;
   * then the result is false.
   */
  function storeBlocks(blocks: () => ReturnType<EditorHistory['commit']>): boolean {
    try {
      const now = blocks()
      // A cancelled composition is no edit, which would keep the result of a running generation out of the article.
      if (!saving.isValid() || !sameBlocks(now, article()?.blocks ?? [])) saving.editArticle({ blocks: now })
      return true
    } catch (error) {
      saving.markInvalid(error as Error)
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
    // Setting an equal selection again would reset a "bold" that was switched on for the next letter.
    if (same) return
    selection?.removeAllRanges()
    selection?.addRange(range)
  }

  function runEditorAction(command: string, value?: CommandValue, press?: KeyPress): void {
    if (!open || isLocked()) return
    const { body, history } = open
    // `selectionchange` arrives late, possibly after the key press that follows the selection.
    selected = rangeIn(body)?.cloneRange() ?? selected
    // Blurring commits the word that an input method (IME) is composing.
    if (saving.store.read().composing) body.blur()
    body.focus({ preventScroll: true })
    if (selected && body.contains(selected.commonAncestorContainer)) select(selected)
    const isOffered = open.offered !== null
    open.offered = null
    if (command === 'undo' || command === 'redo') storeBlocks(history[command])
    else {
      let wasValid = true
      try {
        // No history entry for an offered empty line: undoing this command removes the line, too.
        if (!isOffered) history.before()
      } catch {
        // The body was invalid before, and the user has been told; this command may repair it.
        wasValid = false
      }
      open.applying = true
      try {
        runEditorCommand(body, command, value)
      } finally {
        open.applying = false
      }
      // Undoes an insertion that made the article invalid, such as one picture too many: it would block later saves.
      if (!storeBlocks(() => history.commit(press)) && wasValid && command === 'insertHTML') storeBlocks(history.undo)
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
    loadedVersion = saving.store.read().textVersion
    if (!open) return
    const { articleId = '', blocks = [] } = article() ?? {}
    const isSame = articleId === loadedId
    loadedId = articleId
    // The browser reports no end of a composition whose text is replaced.
    saving.compose(false)
    // Keeps the nodes that the live preview has drawn, so that the end of a generation doesn't flicker.
    const isShown = endArticlePreview(open.body, blocks)
    // A new version of the same article becomes an undo step, so that the user can return to the former text.
    open.history[isSame ? 'replace' : 'reset'](blocks, isShown)
  }

  return {
    saving,
    toolbar,
    isLocked,
    runEditorAction,
    showTypography,

    /** Called at each `load` of the iframe: the first one and any reload. */
    onEditorFrameLoad(page: Document | null) {
      if (!page) return
      stopListening()
      const { body } = page
      page.execCommand('defaultParagraphSeparator', false, 'p')
      const history = createEditorHistory(body)
      open = { body, history, applying: false, offered: null }
      showTypography()
      reload()
      showPreview()
      stopListening = handleBodyEvents(open, {
        changed: press => storeBlocks(() => history.commit(press)),
        run: runEditorAction,
        selected(range) {
          selected = range?.cloneRange() ?? selected
          refreshToolbarState()
        },
        compose: saving.compose,
      })
    },

    /** Reloads the body when the store holds a text that did not come from this editor. */
    follow() {
      if (open && loadedVersion !== saving.store.read().textVersion) reload()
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

/** The format at the selection: the font size in pixels, and the commands that show as pressed. */
type ToolbarState = { fontSize: string; pressed: readonly string[] }

const states = [
  ...['bold', 'italic', 'underline', 'strikeThrough'],
  ...['justifyLeft', 'justifyCenter', 'justifyRight', 'justifyFull', 'insertOrderedList', 'insertUnorderedList'],
]

/** Null while neither caret nor selection is in the body. */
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
