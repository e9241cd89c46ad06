import { createHashHistory } from '@tanstack/react-router'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import { holdRouter } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ConfirmDialog,
  Dialog,
  DialogClose,
  DialogContent,
  DialogTitle,
  DialogTrigger,
  EditableScriptCell,
  Input,
  leaveField,
  NativeSelect,
  onLeave,
  Textarea,
  Toaster,
  useHeldWork,
} from '#ui/kit/parts/index.ts'
import { MediaStage } from '#ui/kit/parts/player/index.ts'
import { runBeforeUpdateSaves } from '#ui/kit/session/before-update-saves.ts'

window.addEventListener('beforeunload', leaveField, { capture: true })
const history = createHashHistory()
Object.assign(window, { runBeforeUpdateSaves, screens: history })
holdRouter({ history, navigate: async () => {} })
history.push('/second')

type PanelProps = { name: string; holdsWork?: boolean; unsaved?: boolean; children?: ReactNode }

const Panel = ({ name, children, ...work }: PanelProps) => (
  <Dialog>
    <DialogTrigger asChild>
      <Button>{name}</Button>
    </DialogTrigger>
    <DialogContent aria-describedby={undefined} {...work}>
      <DialogTitle>{name}</DialogTitle>
      {children}
      <DialogClose asChild>
        <Button>取消</Button>
      </DialogClose>
    </DialogContent>
  </Dialog>
)

/** A form that has unsaved work as soon as its field was left. */
function Keywords() {
  const [typed, setTyped] = useState('')
  const [keywords, setKeywords] = useState<string[]>([])
  useHeldWork(keywords.length > 0)
  return (
    <Input
      aria-label="关键词"
      value={typed}
      onChange={event => setTyped(event.target.value)}
      onBlur={onLeave(() => typed && setKeywords([...keywords, typed]))}
    />
  )
}

/** A line and its voice, which belong to one record. */
function Line({ label }: { label: string }) {
  const [{ line, voice }, change] = useState({ line: '第一炉', voice: '画外音' })
  return (
    <div>
      <EditableScriptCell label={label} value={line} onChange={next => change({ line: next, voice })} />
      <NativeSelect aria-label="声音" value={voice} onChange={event => change({ line, voice: event.target.value })}>
        <option>画外音</option>
        <option>同期声</option>
      </NativeSelect>
    </div>
  )
}

/** A question that leads to a dialog, both opened by state. */
function Ordering() {
  const [step, setStep] = useState<'asking' | 'making'>()
  return (
    <>
      <Button onClick={() => setStep('asking')}>重新生成</Button>
      <ConfirmDialog
        open={step === 'asking'}
        title="重新生成？"
        confirmLabel="仍然生成"
        onCancel={() => setStep(undefined)}
        onConfirm={() => setStep('making')}
      />
      {step === 'making' && (
        <Dialog open onOpenChange={() => setStep(undefined)}>
          <DialogContent aria-describedby={undefined}>
            <DialogTitle>正在生成</DialogTitle>
          </DialogContent>
        </Dialog>
      )}
    </>
  )
}

const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <main className="stack">
      <Line label="台词" />
      <Line label="旁白" />
      <Panel name="编辑" holdsWork />
      <Panel name="成稿" holdsWork unsaved={false} />
      <Panel name="说明">
        <Textarea aria-label="正文" />
      </Panel>
      <Panel name="规则">
        <Keywords />
      </Panel>
      <Panel name="成果">
        <Button
          onClick={() => {
            for (const text of ['已移出日历', '已移出收藏'])
              toast.success(text, { action: { label: '撤销', run() {} }, duration: Number.POSITIVE_INFINITY })
          }}
        >
          移出
        </Button>
      </Panel>
      <Ordering />
      <Button onClick={() => toast.success('封面已生成')}>生成封面</Button>
      <MediaStage bar={<Button onClick={() => void document.exitFullscreen()}>退出全屏</Button>} />
      <video muted controls aria-label="客户的视频" />
      <iframe title="海报" srcDoc="<textarea></textarea>" />
      <Toaster />
    </main>,
  )
