import { Bold, List, ListOrdered, Maximize2, Minimize2 } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { EditableSurface } from '#ui/console/shared/editors/editable-surface.tsx'
import { NativeSelect, Tab, TabList, TabPanel, Tabs, Tool } from '#ui/kit/parts/index.ts'
import { useMarkdownSurface } from './use-markdown-surface.ts'
import './markdown.css'

/** A text to put in; another `sequence` is another request. */
export type Insertion = { sequence: number; text: string }

type MarkdownLiteEditorProps = {
  value: string
  onChange(value: string): void
  /** Whether this is the large one. */
  expanded: boolean
  toggle(): void
  insertion?: Insertion
  /** False while another editor has the same text in hand. */
  active?: boolean
}

const levels = [2, 3, 4, 5, 6]

/** A long text, formatted as it will be read or as the markdown that is stored. */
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
    // Nobody has been in it yet: what is put in goes to the end.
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
      {/* Stays while the source is shown: it is what spells the text. */}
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
