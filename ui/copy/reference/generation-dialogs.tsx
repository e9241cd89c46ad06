/*
 * Contains the two dialogs around writing a new copy: one picks a structure before generation, the
 * other shows the finished text for confirmation. Both are opened by a non-null value in the
 * screen's state and report back through the screen's actions. Their contents come from the last
 * value shown, separately from the open state.
 */
import { AddToCalendarButton } from '#ui/companion/index.ts'
import {
  Button,
  ChoiceDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusWhole,
  LoadingFace,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { rankOf } from '../library/labels.ts'
import { ContextNotice } from '../library/pieces.tsx'
import type { View } from './screen/index.ts'

/** Asks for the structure of a new copy that is written from a source. */
export function StructureDialog({ screen, state, busy }: View) {
  // The source opens the dialog and the key marks the chosen structure. Both live in the screen's
  // store, so a choice is kept there and not in this component.
  const { structureSource, structures, structuresLoading, structureKey } = state
  const source = useLastShown(structureSource)
  // The key may have no match in the list, for instance while the list is still empty. A general
  // label then stands in for the name.
  const name = structures.find(({ key }) => key === structureKey)?.name ?? '已选写法'
  // Confirming needs a chosen structure and a loaded list. The handler tests source and key again,
  // which also narrows their types for the call. Closing clears the source but leaves the chosen
  // key as it is.
  return (
    <ChoiceDialog
      open={structureSource !== null}
      className="structure-dialog"
      onOpenAutoFocus={focusWhole}
      topic="选个写法 · ORIGINAL"
      title="挑一种写法，结合我的上下文创作"
      text={source?.title}
      note={structureKey ? `${name} · 参考上下文` : '选一种写法就能开始。'}
      confirmLabel={busy ? '生成中...' : '开始生成'}
      confirmDisabled={!structureKey || structuresLoading}
      confirmBusy={busy}
      onConfirm={() => source && structureKey && screen.generateFromReference(source, 'structured', structureKey)}
      onClose={() => screen.set({ structureSource: null })}
    >
      <div className="structures">
        {structuresLoading ? (
          <LoadingFace label="正在加载写法..." />
        ) : (
          structures.map(({ key, name, description, example }, index) => (
            <button
              key={key}
              type="button"
              className="choice"
              aria-pressed={key === structureKey}
              onClick={() => screen.set({ structureKey: key })}
            >
              <span className="rank">{rankOf(index)}</span>
              <b>{name}</b>
              <span>{description}</span>
              <span className="quiet">{example}</span>
            </button>
          ))
        )}
      </div>
      <ContextNotice disabled={busy} />
    </ChoiceDialog>
  )
}

/** The new copy, to be confirmed before it becomes the project's. */
export function ResultDialog({ screen, state: { result, handingOver } }: View) {
  const shown = useLastShown(result)
  // Before the first result there is nothing to take apart below, so this has to come before the
  // destructuring.
  if (!shown) return null
  // The source is the work that the text was written from; it supplies the title, while the id
  // belongs to the new generation.
  const { text, action, source } = shown.generation
  // Every way of closing goes through leaveGeneratedCopy, so the screen can react to it, and all
  // are locked during the handover. The heading tests the kind before the action: a benchmark
  // result keeps its own label even if its action is "structured". The key on the calendar button
  // gives a new generation a fresh button. The count is the string's length, so punctuation and
  // line breaks are included.
  return (
    <Dialog open={result !== null} onOpenChange={screen.leaveGeneratedCopy}>
      {/* It is paid for and opens by itself: no slip may take or close it. The copy's history has it, too. */}
      <DialogContent
        className="copy-dialog"
        closeDisabled={handingOver}
        holdsWork
        unsaved={false}
        onOpenAutoFocus={focusWhole}
      >
        <DialogHeader>
          <p className="small quiet">
            {shown.kind === 'benchmark'
              ? '智能仿写结果'
              : action === 'structured'
                ? '结构原创结果'
                : '爆款文案仿写结果'}
          </p>
          <DialogTitle>确认生成文案</DialogTitle>
          <DialogDescription>{source.title}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <p className="spoken-copy">{text}</p>
        </DialogBody>
        <DialogFooter>
          <div className="note">
            共 {text.length} 字
            <AddToCalendarButton
              key={shown.generation.id}
              title={source.title ?? ''}
              text={text}
              sourceRefs={[`copy:${shown.generation.id}`]}
              disabled={handingOver}
            />
          </div>
          <Button variant="outline" disabled={handingOver} onClick={screen.leaveGeneratedCopy}>
            关闭，重新选择
          </Button>
          <Button busy={handingOver} onClick={screen.confirmGeneratedCopy}>
            确认使用
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
