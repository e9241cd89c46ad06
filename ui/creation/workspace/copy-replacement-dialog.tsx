import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '#ui/kit/parts/index.ts'
import './workspace.css'

/** Asks before a new copy takes the place of the one that voice and videos were made from. */
export function CopyReplacementDialog({ text, onAnswer }: { text: string | null; onAnswer(accepted: boolean): void }) {
  return (
    <AlertDialog open={text !== null} onOpenChange={open => !open && onAnswer(false)}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>使用这篇文案？</AlertDialogTitle>
          <AlertDialogDescription>
            将替换当前文案，并移除当前草稿中关联的配音、数字人视频、包装视频、标题和封面。已完成作品和原素材保留。
          </AlertDialogDescription>
        </AlertDialogHeader>
        <div className="new-copy">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long copy scrolls by the keyboard, too. */}
          <section className="scrolls" aria-label="新文案" tabIndex={0}>
            {text}
          </section>
        </div>
        <AlertDialogFooter>
          <AlertDialogCancel>保留当前文案</AlertDialogCancel>
          <Button onClick={() => onAnswer(true)}>确认使用</Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
