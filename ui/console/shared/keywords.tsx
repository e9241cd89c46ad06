import { X } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  Tab,
  TabList,
  TabPanel,
  Tabs,
  Textarea,
} from '#ui/kit/parts/index.ts'

const MOST_CHARACTERS = 1_048_576
const LONGEST_FIELD = 100_000

/** Returns the first column of a CSV text. The values are neither trimmed nor filtered. */
export function parseKeywordCsv(text: string, maxRows = 10_000): string[] {
  if (text.length > MOST_CHARACTERS) throw new Error('关键词文件最多1MB')
  const source = text.replace(/^\uFEFF/, '')
  const result: string[] = []
  let field = ''
  let first = ''
  let ended = 0
  let quoted = false
  let closed = false

  const endField = () => {
    if (ended === 0) first = field
    ended++
    field = ''
    closed = false
  }
  const endRow = () => {
    endField()
    result.push(first)
    first = ''
    ended = 0
  }
  const check = () => {
    if (result.length > maxRows || field.length > LONGEST_FIELD) throw new Error('关键词文件内容过大')
  }

  for (let at = 0; at < source.length; at++) {
    const character = source[at] ?? ''
    if (quoted) {
      if (character !== '"') field += character
      else if (source[at + 1] === '"') {
        field += '"'
        at++
      } else {
        quoted = false
        closed = true
      }
    } else if (character === '"') {
      if (field || closed) throw new Error('CSV引号格式无效')
      quoted = true
    } else if (character === ',') endField()
    else if (character === '\n' || character === '\r') {
      if (character === '\r' && source[at + 1] === '\n') at++
      endRow()
    } else {
      if (closed && character.trim()) throw new Error('CSV引号后有无效字符')
      field += character
    }
    check()
  }
  if (quoted) throw new Error('CSV引号未闭合')
  if (field || ended > 0 || closed) endRow()
  check()
  return result
}

/** Chinese spreadsheets often use another encoding than UTF-8, which would be decoded into garbage. */
async function readCsvText(file: File): Promise<string> {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(await file.arrayBuffer())
  } catch {
    throw new Error('CSV文件无法读取')
  }
}

const MOST_BYTES = 1_048_576

type KeywordImportProps = {
  open: boolean
  title: string
  description: string
  /** The error message for files that are too large. */
  tooLarge: string
  maxRows?: number
  /** Refuses files without the extension .csv, with the same message. */
  onlyCsv?: boolean
  words?: ImportWords
  onClose(): void
  /** Adds the entries; false or a rejection keeps the dialog open. */
  onImport(entries: string[]): boolean | Promise<boolean>
}

type ImportWords = {
  text: string
  csv: readonly string[]
  pick: string
}
const usualWords: ImportWords = {
  text: '每行一个选项',
  csv: ['读取 CSV 第一列，每行一个选项'],
  pick: '点击上传CSV文件',
}

/** Imports many keywords at once: typed line by line, or the first column of a CSV file. */
export const KeywordImport = ({ open, onClose, ...rest }: KeywordImportProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    {/* A click outside would discard a long pasted list. */}
    <DialogContent onInteractOutside={event => event.preventDefault()}>
      <Import {...rest} onClose={onClose} />
    </DialogContent>
  </Dialog>
)

function Import(props: Omit<KeywordImportProps, 'open'>) {
  const { title, description, tooLarge, maxRows, onlyCsv = false, words = usualWords, onClose, onImport } = props
  const [tab, setTab] = useState<'text' | 'csv'>('text')
  const [text, setText] = useState('')
  const [entries, setEntries] = useState<string[]>([])
  const [fileName, setFileName] = useState('')
  const [notice, setNotice] = useState({ text: '', failed: false })
  const picker = useRef<HTMLInputElement>(null)
  const filled = entries.filter(entry => entry.trim())
  const isEmpty = tab === 'text' ? !text.trim() : filled.length === 0

  async function read(file: File | undefined) {
    if (!file) return
    try {
      if (file.size > MOST_BYTES || (onlyCsv && !/\.csv$/i.test(file.name))) throw new Error(tooLarge)
      setEntries(parseKeywordCsv(await readCsvText(file), maxRows))
      setFileName(file.name)
      setNotice({ text: '已读取第一列内容', failed: false })
    } catch (error) {
      setEntries([])
      setFileName('')
      setNotice({ text: error instanceof Error ? error.message : 'CSV文件无法读取', failed: true })
    }
  }
  function show(next: string) {
    setTab(next as 'text' | 'csv')
    if (notice.failed) setNotice({ text: '', failed: false })
  }
  async function take() {
    try {
      if (await onImport(tab === 'text' ? text.split(/\r?\n/) : entries)) onClose()
    } catch (error) {
      setNotice({ text: error instanceof Error ? error.message : '导入失败', failed: true })
    }
  }

  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogDescription>{description}</DialogDescription>
      <Tabs className="stack" value={tab} onValueChange={show}>
        <TabList aria-label="导入方式">
          <Tab value="text">文本批量录入</Tab>
          <Tab value="csv">CSV 文件导入</Tab>
        </TabList>
        <TabPanel value="text" className="stack">
          <Textarea
            aria-label="文本录入输入框"
            rows={8}
            placeholder="请输入消息内容，使用回车换行区分"
            value={text}
            onChange={event => setText(event.target.value)}
          />
          <p className="small quiet">{words.text}</p>
        </TabPanel>
        <TabPanel value="csv" className="stack">
          <Button variant="outline" onClick={() => picker.current?.click()}>
            <span className="cut">{fileName || words.pick}</span>
          </Button>
          <input
            ref={picker}
            type="file"
            hidden
            accept={onlyCsv ? '.csv' : '.csv,text/csv'}
            onChange={event => {
              void read(event.target.files?.[0])
              // Without this the same file couldn't be picked again after the user has fixed it.
              event.target.value = ''
            }}
          />
          {words.csv.map(line => (
            <p key={line} className="small quiet">
              {line}
            </p>
          ))}
          <p>{filled.length}个选项</p>
        </TabPanel>
      </Tabs>
      {notice.text && (
        <p role={notice.failed ? 'alert' : 'status'} className={notice.failed ? 'trouble' : 'quiet'}>
          {notice.text}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button disabled={isEmpty} onClick={take}>
          导入
        </Button>
      </DialogFooter>
    </>
  )
}

type KeywordTagsProps = {
  className: string
  keywords: readonly string[]
  /** The accessible name of a tag's remove button, without the keyword. */
  removeLabel: string
  onChange(keywords: string[]): void
}

export const KeywordTags = ({ className, keywords, removeLabel, onChange }: KeywordTagsProps) =>
  keywords.length > 0 && (
    <ul className={className}>
      {keywords.map((keyword, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same keyword may be stored twice, so only the position identifies it
        <li key={index} className="tag">
          <span className="cut" title={keyword}>
            {keyword}
          </span>
          <button
            type="button"
            aria-label={`${removeLabel} ${keyword}`}
            // Ignores the second click of a double click: the next tag's button is under the pointer by then.
            onClick={({ detail }) => detail < 2 && onChange(keywords.toSpliced(index, 1))}
          >
            <X className="icon" />
          </button>
        </li>
      ))}
    </ul>
  )
