import { Bold, List, ListOrdered, Maximize2, Minimize2 } from 'lucide-react'
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { EditableSurface, type SurfaceHandle, writeOnAt } from '#ui/console/shared/editors/editable-surface.tsx'
import { keepCaret } from '#ui/kit/keep-caret.ts'
import {
  Dialog,
  DialogContent,
  DialogTitle,
  NativeSelect,
  Tab,
  TabList,
  TabPanel,
  Tabs,
  Tool,
} from '#ui/kit/parts/index.ts'
import { markdownToHtml } from './markdown-lite.ts'
import { htmlToMarkdown, sanitizeClipboardHtml } from './to-markdown.ts'
import './markdown.css'

/** A text to insert. Increase `sequence` to insert the same text again. */
export type Insertion = { sequence: number; text: string }

type MarkdownLiteEditorProps = {
  value: string
  onChange(value: string): void
  /** Whether this is the full-screen editor. */
  expanded: boolean
  toggle(): void
  insertion?: Insertion
  /** False while the full-screen editor has the same text open. */
  active?: boolean
}

const levels = [2, 3, 4, 5, 6]

/** Edits a long text, either formatted or as Markdown source. */
export function MarkdownLiteEditor(props: MarkdownLiteEditorProps) {
  const { value, onChange, expanded, toggle, insertion, active = true } = props
  const [mode, setMode] = useState<'rich' | 'source'>('rich')
  const { surface, report, run, step, paste, respell } = useMarkdownSurface(value, active, onChange)
  const source = useRef<HTMLTextAreaElement>(null)
  const isRewritten = useRef(false)

  const seen = useRef(insertion?.sequence)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each request
  useEffect(() => {
    if (!insertion || insertion.sequence === seen.current) return
    seen.current = insertion.sequence
    if (!active) return
    if (mode === 'rich') return run('insertText', insertion.text)
    source.current?.focus()
    document.execCommand('insertText', false, insertion.text)
  }, [insertion?.sequence])

  const takeSource = useCallback((element: HTMLTextAreaElement | null) => {
    source.current = element
    // The first insertion goes to the end, because there is no caret yet.
    element?.setSelectionRange(element.value.length, element.value.length)
  }, [])

  function show(next: string) {
    if (next === 'rich' && isRewritten.current) respell()
    isRewritten.current = false
    setMode(next as 'rich' | 'source')
  }
  return (
    <Tabs className="markdown-editor" value={mode} onValueChange={show}>
      <div className="markdown-tools">
        <TabList aria-label="编辑方式">
          <Tab value="rich">富文本</Tab>
          <Tab value="source">Markdown</Tab>
        </TabList>
        {mode === 'rich' ? (
          <div className="beside" role="toolbar" aria-label="格式">
            <NativeSelect aria-label="文本样式" value="" onChange={event => run('formatBlock', event.target.value)}>
              <option value="" disabled>
                文本样式
              </option>
              <option value="p">正文</option>
              {levels.map(level => (
                <option key={level} value={`h${level}`}>
                  标题 {level}
                </option>
              ))}
            </NativeSelect>
            <Tool label="加粗" onMouseDown={event => event.preventDefault()} onClick={() => run('bold')}>
              <Bold className="icon" />
            </Tool>
            {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a toolbar */}
            <div className="beside" role="group" aria-label="列表">
              <Tool
                label="无序列表"
                onMouseDown={event => event.preventDefault()}
                onClick={() => run('insertUnorderedList')}
              >
                <List className="icon" />
              </Tool>
              <Tool
                label="有序列表"
                onMouseDown={event => event.preventDefault()}
                onClick={() => run('insertOrderedList')}
              >
                <ListOrdered className="icon" />
              </Tool>
            </div>
          </div>
        ) : (
          <p className="small quiet">Markdown 编辑模式，请使用 Markdown 语法</p>
        )}
        <Tool className="push" label={expanded ? '退出全屏' : '全屏编辑'} onClick={toggle}>
          {expanded ? <Minimize2 className="icon" /> : <Maximize2 className="icon" />}
        </Tool>
      </div>
      {/* Stays mounted while the source is shown, because it normalises the Markdown. */}
      <TabPanel value="rich" forceMount hidden={mode !== 'rich'} tabIndex={-1}>
        <EditableSurface
          ref={surface}
          className="markdown-surface"
          label="可编辑的 Markdown"
          onInput={report}
          onPaste={paste}
          onUndo={() => step('undo')}
          onRedo={() => step('redo')}
        />
      </TabPanel>
      <TabPanel value="source" tabIndex={-1}>
        <textarea
          ref={takeSource}
          className="markdown-surface"
          aria-label="可编辑的 Markdown"
          value={value}
          onChange={event => {
            isRewritten.current = true
            onChange(event.target.value)
          }}
        />
      </TabPanel>
    </Tabs>
  )
}

type MarkdownLiteFieldProps = {
  label: string
  value: string
  onChange(value: string): void
  insertion?: Insertion
  /** Help below the text. */
  footer?: ReactNode
}

/** A field for a long text, with a full-screen mode. */
export function MarkdownLiteField({ label, footer, ...text }: MarkdownLiteFieldProps) {
  const [expanded, setExpanded] = useState(false)
  return (
    // biome-ignore lint/a11y/useSemanticElements: one text with its tools is no set of fields
    <div className="markdown-field" role="group" aria-label={label}>
      <MarkdownLiteEditor {...text} expanded={false} active={!expanded} toggle={() => setExpanded(true)} />
      {footer}
      <Dialog open={expanded} onOpenChange={setExpanded}>
        <DialogContent
          className="markdown-dialog"
          aria-describedby={undefined}
          closeLabel="关闭"
          // Closing loses nothing: the field below has the same text.
          holdsWork={false}
          onOpenAutoFocus={event => {
            event.preventDefault()
            const surface =
              event.target instanceof Element && event.target.querySelector<HTMLElement>('.markdown-surface')
            if (surface) writeOnAt(surface)
          }}
        >
          <DialogTitle>{label}</DialogTitle>
          <MarkdownLiteEditor {...text} expanded toggle={() => setExpanded(false)} />
          {footer}
        </DialogContent>
      </Dialog>
    </div>
  )
}

/** The value of the surface, and its text in the surface's own spelling, which may differ. */
type Standing = { value: string | null; text: string }

/** Keeps the editable surface and its Markdown in sync. */
function useMarkdownSurface(value: string, active: boolean, onChange: (value: string) => void) {
  const surface = useRef<SurfaceHandle>(null)
  const standing = useRef<Standing>({ value: null, text: '' })
  const loaded = useRef<Standing>(standing.current)
  /** Set while a command runs: input events then report an unfinished change. */
  const running = useRef(false)

  const read = () => {
    const element = surface.current?.element
    return element ? htmlToMarkdown(element) : standing.current.text
  }
  useLayoutEffect(() => {
    const element = surface.current?.element
    // The value is the user's own last edit. Rendering it again would lose the caret.
    if (!element || !active || standing.current.value === value) return
    element.innerHTML = markdownToHtml(value)
    surface.current?.forgetPlace()
    standing.current = loaded.current = { value, text: htmlToMarkdown(element) }
  }, [value, active])

  function tell(next: Standing & { value: string }) {
    standing.current = next
    onChange(next.value)
  }
  /** Reports an edit. After an undo to the loaded state, the value gets its original spelling back. */
  function report() {
    const text = read()
    if (running.current || text === standing.current.text) return
    tell({ value: (text === loaded.current.text && loaded.current.value) || text, text })
  }
  function run(command: string, argument?: string) {
    running.current = true
    surface.current?.restorePlace('end')
    const execute = () => surface.current?.execute(command, argument)
    const element = surface.current?.element
    if (element && command.endsWith('List')) keepCaret(element, execute)
    else execute()
    surface.current?.keepPlace()
    running.current = false
    report()
  }
  /** The browser has one undo history for the whole page. A step that belongs to another field is reverted at once. */
  function step(command: 'undo' | 'redo') {
    if (!document.queryCommandEnabled(command)) return
    const before = surface.current?.element?.innerHTML
    run(command)
    if (surface.current?.element?.innerHTML === before) run(command === 'undo' ? 'redo' : 'undo')
  }

  return {
    surface,
    report,
    run,
    step,
    paste({ html, text }: { html: string; text: string }) {
      const clean = sanitizeClipboardHtml(html)
      if (clean) run('insertHTML', clean)
      else run('insertText', text)
    },
    /** Replaces the value by the surface's own spelling. */
    respell() {
      const text = read()
      if (text === value) return
      loaded.current = { value: text, text }
      tell({ value: text, text })
    },
  }
}
