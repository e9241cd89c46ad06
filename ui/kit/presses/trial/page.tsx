import { useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { latestDates } from '#common/latest-dates.ts'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import {
  Button,
  Dialog,
  DialogContent,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { dropSecondPresses } from '../second-presses.ts'
import { keepPageUnmarked } from '../select-all.ts'
import { keepNumbersFromWheel } from '../wheel.ts'

dropSecondPresses()
keepNumbersFromWheel()
keepPageUnmarked()

/**
 * Buttons that bring something else under the pointer when they are pressed, a log of what was done, fields, and a button
 * that gives the focus back to a text.
 */
function Trial() {
  const [done, setDone] = useState<string[]>([])
  const [rows, setRows] = useState(['甲', '乙'])
  const [playing, setPlaying] = useState(false)
  const [writing, setWriting] = useState(false)
  const { busy, alone } = useAlone()
  const text = useRef<HTMLTextAreaElement>(null)
  const tell = (what: string) => setDone(done => [...done, what])
  return (
    <main className="stack" style={{ width: 300, padding: 24 }}>
      <Menu>
        <MenuTrigger asChild>
          <Button>更多</Button>
        </MenuTrigger>
        <MenuContent>
          <MenuItem onSelect={() => tell('改')}>改名</MenuItem>
        </MenuContent>
      </Menu>
      <Select defaultValue="a">
        <SelectTrigger aria-label="声音">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="a">温柔</SelectItem>
        </SelectContent>
      </Select>
      <label>
        <input type="checkbox" /> 记住
      </label>
      <Button
        onClick={() => {
          tell(playing ? '停' : '放')
          setPlaying(!playing)
        }}
      >
        {playing ? '取消' : '开始'}
      </Button>
      <Button busy={busy} onClick={() => void alone(async () => tell('订'))}>
        生成
      </Button>
      <Button disabled={busy} onClick={() => void alone(async () => tell('建'))}>
        新建
      </Button>
      <Button onClick={() => tell('翻')}>下一页</Button>
      {writing ? (
        <input aria-label="标题" defaultValue="面包" onKeyDown={({ key }) => tell(key)} />
      ) : (
        <Button onClick={() => setWriting(true)}>写标题</Button>
      )}
      {rows.map(row => (
        <Button
          key={row}
          onClick={() => {
            tell(`删${row}`)
            setRows(rows.filter(each => each !== row))
          }}
        >
          删除
        </Button>
      ))}
      <Dialog>
        <DialogTrigger asChild>
          <Button>填写</Button>
        </DialogTrigger>
        <DialogContent aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>资料</DialogTitle>
          </DialogHeader>
          <Select>
            <SelectTrigger aria-label="城市">
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              <SelectItem value="a">杭州</SelectItem>
            </SelectContent>
          </Select>
        </DialogContent>
      </Dialog>
      <form
        onSubmit={event => {
          event.preventDefault()
          tell('搜')
        }}
      >
        <input aria-label="搜索" />
      </form>
      <Button onClick={() => text.current?.select()}>加粗</Button>
      <textarea ref={text} aria-label="正文" defaultValue="面包" />
      <input type="range" aria-label="语速" />
      <input type="date" aria-label="日期" max={latestDates.date} />
      <output>{done.join()}</output>
      <input type="number" aria-label="分钟" style={{ marginBottom: 2000 }} />
    </main>
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Trial />)
