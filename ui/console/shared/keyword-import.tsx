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

const MOST_BYTES = 1_048_576

export type KeywordImportProps = {
  open: boolean
  title: string
  description: string
  /** Which files are too large, in words. */
  tooLarge: string
  maxRows: number
  onClose(): void
  /** Adds the entries; false or a failure keeps the dialog open. */
  onImport(entries: string[]): boolean | Promise<boolean>
}

/** Adds many texts at once: typed line by line, or the first column of a file. */
export const KeywordImport = ({ open, onClose, ...rest }: KeywordImportProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent>
      <Import {...rest} onClose={onClose} />
    </DialogContent>
  </Dialog>
)

function Import({ title, description, tooLarge, maxRows, onClose, onImport }: Omit<KeywordImportProps, 'open'>) {
  const [tab, setTab] = useState<'text' | 'csv'>('text')
  const [text, setText] = useState('')
  const [entries, setEntries] = useState<string[]>([])
  const [notice, setNotice] = useState({ text: '', failed: false })
  const picker = useRef<HTMLInputElement>(null)
  const filled = entries.filter(entry => entry.trim())
  const isEmpty = tab === 'text' ? !text.trim() : filled.length === 0

  async function read(file: File | undefined) {
    if (!file) return
    try {
      if (file.size > MOST_BYTES) throw new Error(tooLarge)
      setEntries(parseKeywordCsv(await readCsvText(file), maxRows))
      setNotice({ text: '已读取第一列内容', failed: false })
    } catch (error) {
      setEntries([])
      setNotice({ text: error instanceof Error ? error.message : 'CSV文件无法读取', failed: true })
    }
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
      <Tabs value={tab} onValueChange={next => setTab(next as 'text' | 'csv')}>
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
          <p className="small quiet">每行一个选项</p>
        </TabPanel>
        <TabPanel value="csv" className="stack">
          <Button variant="outline" onClick={() => picker.current?.click()}>
            点击上传CSV文件
          </Button>
          <input
            ref={picker}
            type="file"
            hidden
            accept=".csv,text/csv"
            onChange={event => {
              void read(event.target.files?.[0])
              // The same file can be picked again after it was mended.
              event.target.value = ''
            }}
          />
          <p className="small quiet">读取 CSV 第一列，每行一个选项</p>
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
