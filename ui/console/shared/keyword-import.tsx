/*
 * Offers a dialog that collects many texts, typed one per line or read from a CSV file, and hands
 * them to the caller. Both tabs keep their input while the user switches between them, and only
 * the selected tab's input is imported. A file is parsed as soon as it is picked, so its errors
 * and the number of entries show before anything is imported. The caller decides whether the
 * dialog closes after the import.
 */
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
import { parseKeywordCsv, readCsvText } from './files/keyword-csv.ts'

/**
 * UTF-8 never decodes to more characters than it has bytes, so a file within this limit also
 * passes the parser's limit of the same number.
 */
const MOST_BYTES = 1_048_576

export type KeywordImportProps = {
  open: boolean
  title: string
  description: string
  /** Which files are too large, in words. */
  tooLarge: string
  /**
   * When left out, the parser's default of 10,000 rows applies.
   */
  maxRows?: number
  /** Refuses files of another name with the same words. */
  onlyCsv?: boolean
  /**
   * Replaces the usual words as a whole; single ones aren't merged.
   */
  words?: ImportWords
  onClose(): void
  /** Adds the entries; false or a failure keeps the dialog open. */
  onImport(entries: string[]): boolean | Promise<boolean>
}

type ImportWords = {
  text: string
  /**
   * Each line is also its own React key, so the lines have to differ.
   */
  csv: readonly string[]
  pick: string
}
const usualWords: ImportWords = {
  text: '每行一个选项',
  csv: ['读取 CSV 第一列，每行一个选项'],
  pick: '点击上传CSV文件',
}

/** Adds many texts at once: typed line by line, or the first column of a file. */
export const KeywordImport = ({ open, onClose, ...rest }: KeywordImportProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    {/* A press beside it would take a long pasted list with it. */}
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
  // Only for the count and the empty check; the import passes blank entries on. Rows of a, nothing
  // and b show 2 but hand over 3.
  const filled = entries.filter(entry => entry.trim())
  const isEmpty = tab === 'text' ? !text.trim() : filled.length === 0

  async function read(file: File | undefined) {
    if (!file) return
    try {
      // Checked before the file is read into memory. The name is tested here because a file picker
      // lets users get around the accept attribute.
      if (file.size > MOST_BYTES || (onlyCsv && !/\.csv$/i.test(file.name))) throw new Error(tooLarge)
      setEntries(parseKeywordCsv(await readCsvText(file), maxRows))
      setFileName(file.name)
      setNotice({ text: '已读取第一列内容', failed: false })
    } catch (error) {
      // A failed file also discards the entries of the one before, so an older list can't be
      // imported beneath the new error.
      setEntries([])
      setFileName('')
      setNotice({ text: error instanceof Error ? error.message : 'CSV文件无法读取', failed: true })
    }
  }
  function show(next: string) {
    setTab(next as 'text' | 'csv')
    // Only a failure is cleared; the note that a file was read stays when the tab changes.
    if (notice.failed) setNotice({ text: '', failed: false })
  }
  async function take() {
    try {
      // Typed lines aren't filtered either: a and b, each followed by a line break, give a, b and
      // an empty text. When onImport returns false nothing is shown here, so telling the user why
      // is up to the caller.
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
              // The file has to be taken out before the reset below empties the input's list.
              void read(event.target.files?.[0])
              // The same file can be picked again after it was mended.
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
