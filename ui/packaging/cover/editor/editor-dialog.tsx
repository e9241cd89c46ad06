import { type PointerEvent, useRef, useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useSignedMediaUrl } from '#ui/creation/media/use-signed-media-url.ts'
import type { CoverSchema } from '#ui/creation/model/templates/cover-catalog.ts'
import type { CoverEditorDocument } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowArtifact } from '#ui/creation/model/workflow/state.ts'
import {
  Button,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#ui/kit/parts/index.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import { type CoverEntry, dragged, editOf, textBoxesOf } from './document.ts'
import type { CoverEditing } from './editing.ts'
import { HistoryButtons, PhotoPanel, TextPanel } from './panels.tsx'

/** The texts and their look, or the picture behind them. */
export type EditorMode = 'edit' | 'smart'

type Props = {
  mode: EditorMode
  editing: CoverEditing
  cover: WorkflowArtifact
  editor: CoverEditorDocument
  schema: CoverSchema | undefined
  busy: boolean
  onConfirm(entry: CoverEntry): void
  /** Absent where the cover shows the video's own picture. */
  onRestore?(): void
}

export function EditorDialog({ onConfirm, ...props }: Props) {
  const { mode, editing, busy } = props
  const isEdited = usePicked(editing.store, ({ last }) => last > 0)
  return (
    <DialogContent className="cover-editor" aria-describedby={undefined} holdsWork={isEdited}>
      <DialogHeader>
        <DialogTitle>{mode === 'edit' ? '编辑封面' : '智能改图'}</DialogTitle>
      </DialogHeader>
      <ShownEntry {...props} />
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline">取消</Button>
        </DialogClose>
        <Button disabled={busy} onClick={() => onConfirm(editing.store.read().entry)}>
          确认并生成
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

/** The preview beside its settings: all that a keystroke draws anew. */
function ShownEntry({ mode, editing, cover, editor, schema, busy, onRestore }: Omit<Props, 'onConfirm'>) {
  const { entry, index, last, image, status, failed } = useStore(editing.store)
  const { source, recover } = useSignedMediaUrl(cover)
  const [slot, setSlot] = useState(Object.keys(editor.content)[0] ?? '')
  const changing = { entry, onChange: editing.record }
  return (
    <>
      <div className="drawn">
        <AspectFitFrame dimensions={editor.canvas} frameClassName="cover-canvas">
          {(image || source) && (
            <img src={image || source} alt="封面编辑预览" draggable={false} onError={() => image || void recover()} />
          )}
          {mode === 'edit' && <TextFrames {...changing} editor={editor} slot={slot} onSlot={setSlot} />}
        </AspectFitFrame>
        <p className={failed ? 'small trouble' : 'small quiet'} role="status">
          {status || '修改后自动绘制预览'}
          {mode === 'smart' && '；AI表情和背景在确认后生成'}
        </p>
      </div>
      <DialogBody className="stack">
        {mode === 'edit' ? (
          <>
            <HistoryButtons editing={editing} canUndo={index > 0} canRedo={index < last} />
            <TextPanel {...changing} editor={editor} schema={schema} slot={slot} onSlot={setSlot} />
          </>
        ) : (
          <PhotoPanel {...changing} onRestore={busy ? undefined : onRestore} />
        )}
      </DialogBody>
    </>
  )
}

type FramesProps = {
  editor: CoverEditorDocument
  entry: CoverEntry
  slot: string
  onSlot(slot: string): void
  onChange(entry: CoverEntry): void
}

/** A frame over each text of the picture, to choose it by and to drag it. */
function TextFrames({ editor, entry, slot: chosen, onSlot, onChange }: FramesProps) {
  const { canvas, content } = editor
  const held = useRef<{ x: number; y: number; area: DOMRect }>(undefined)
  const across = (pixels: number) => `${(pixels / canvas.width) * 100}%`
  const down = (pixels: number) => `${(pixels / canvas.height) * 100}%`

  function press({ currentTarget: frame, pointerId, button, clientX: x, clientY: y }: PointerEvent, slot: string) {
    const area = frame.parentElement?.getBoundingClientRect()
    if (button !== 0 || !area) return
    frame.setPointerCapture(pointerId)
    held.current = { x, y, area }
    onSlot(slot)
  }
  function release({ clientX, clientY }: PointerEvent, slot: string) {
    if (!held.current) return
    const { x, y, area } = held.current
    const moved = dragged(entry, slot, { x: (clientX - x) / area.width, y: (clientY - y) / area.height }, canvas)
    if (moved) onChange(moved)
  }

  return textBoxesOf(editor).map(({ id, slot, ...box }) => {
    const { x = 0, y = 0, rotation = 0, scale = 1 } = editOf(entry, slot)
    return (
      <button
        key={id}
        type="button"
        aria-label={`选择文字${content[slot] ?? ''}`}
        aria-pressed={slot === chosen}
        style={{
          left: across(box.x + x),
          top: down(box.y + y),
          width: across(box.width),
          height: down(box.height),
          transform: `rotate(${rotation}deg) scale(${scale})`,
        }}
        onClick={() => onSlot(slot)}
        onPointerDown={event => press(event, slot)}
        onPointerUp={event => release(event, slot)}
        onLostPointerCapture={() => {
          held.current = undefined
        }}
      />
    )
  })
}
