import { createRoot } from 'react-dom/client'
import { ConfirmDialog, type ConfirmDialogProps } from '#ui/kit/parts/index.ts'

type Question = Pick<ConfirmDialogProps, 'title' | 'text' | 'confirmLabel' | 'cancelLabel' | 'destructive'>

/** Opens a confirmation dialog from code outside the components; resolves to whether the user agrees. */
export function askFirst(question: Question): Promise<boolean> {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  return new Promise(resolve => {
    const answer = (agrees: boolean) => () => {
      root.unmount()
      place.remove()
      resolve(agrees)
    }
    root.render(<ConfirmDialog open {...question} onConfirm={answer(true)} onCancel={answer(false)} />)
  })
}
