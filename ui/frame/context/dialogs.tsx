/*
 * The context editor's dialogs and its error line, all drawn from the editor's state. Whether the
 * first two dialogs are open follows from that state: a pending question or a title being typed.
 * The dialog for leaving is opened by its caller instead. Pressing a button calls the editor,
 * whose new state then closes the dialog or shows an error in it.
 */
import type { FormEvent } from 'react'
import { MAX_CATEGORY_TITLE } from '#common/context-categories.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  ConfirmDialog,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Failure,
  Field,
  Input,
} from '#ui/kit/parts/index.ts'
import type { ContextEditor, EditorState } from './editor.ts'

/**
 * The part that all three dialogs take; LeaveWithEdits adds `open` and `onStay`.
 */
type Props = { state: EditorState; editor: ContextEditor }

/** Why the last operation failed, if it did. */
export const Trouble = ({ text }: { text: string }) => text && <Failure title="操作未完成" cause={text} />

/**
 * The editor holds the question and gets the answer: true gives up the edits, false returns to
 * them. Closing counts as false, so edits are not dropped by accident.
 */
export const GiveUpEdits = ({ state: { question }, editor }: Props) => (
  <ConfirmDialog
    open={question !== null}
    title={question?.text}
    confirmLabel="放弃修改"
    cancelLabel="返回编辑"
    destructive
    onConfirm={() => editor.answer(true)}
    onCancel={() => editor.answer(false)}
  />
)

/**
 * `newTitle` is both the text and the switch: null means closed, while an empty string means open
 * with nothing typed. That is why the dialog compares with null and not for truth.
 */
export function AddCategory({ state: { newTitle, busy, error }, editor }: Props) {
  // Enter in the field and the submit button both arrive here. Without `preventDefault` the
  // browser would submit the form itself and reload the page.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void editor.add()
  }
  // A title of spaces alone trims to nothing and keeps the submit button disabled. The error is
  // shown inside the form, so the typed title stays in view for another try.
  return (
    <Dialog open={newTitle !== null} onOpenChange={open => !open && editor.stopAdding()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>新增分类</DialogTitle>
          <DialogDescription>添加其它需要 AI 了解的信息分类，例如品牌故事、经营目标。</DialogDescription>
        </DialogHeader>
        <form className="stack" onSubmit={submit}>
          <Field label="分类名称">
            <Input
              value={newTitle ?? ''}
              maxLength={MAX_CATEGORY_TITLE}
              placeholder="输入分类名称"
              onChange={event => editor.nameNew(event.target.value)}
            />
          </Field>
          <Trouble text={error} />
          <DialogFooter>
            <Button variant="outline" disabled={busy !== null} onClick={editor.stopAdding}>
              取消
            </Button>
            <Button type="submit" busy={busy !== null} disabled={!newTitle?.trim()}>
              新增分类
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

/** Blocks a navigation with unsaved edits; the navigation continues by itself once they are saved or discarded. */
export const LeaveWithEdits = ({ open, onStay, state, editor }: Props & { open: boolean; onStay(): void }) => (
  <AlertDialog open={open} onOpenChange={next => !next && state.busy === null && onStay()}>
    <AlertDialogContent>
      <AlertDialogHeader>
        <AlertDialogTitle>有尚未保存的修改</AlertDialogTitle>
        <AlertDialogDescription>保存后再继续，或放弃这次修改。</AlertDialogDescription>
      </AlertDialogHeader>
      <Trouble text={state.error} />
      <AlertDialogFooter>
        <AlertDialogCancel variant="ghost">返回编辑</AlertDialogCancel>
        <Button variant="outline" onClick={editor.discard}>
          放弃修改
        </Button>
        <Button
          disabled={!state.document?.writable || state.busy === 'reading'}
          busy={state.busy === 'saving'}
          onClick={() => void editor.save()}
        >
          保存后继续
        </Button>
      </AlertDialogFooter>
    </AlertDialogContent>
  </AlertDialog>
)
