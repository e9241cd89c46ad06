/*
 * Shows the picked batch and lets the user name, sort into categories and save its files. Each row
 * edits its entry in the library's `pending` by index, and `savePending` writes a result or an
 * error back into that entry. The dialog closes by itself once all are saved; after a partial
 * failure it stays open for another attempt.
 */
import { Check } from 'lucide-react'
import {
  Button,
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Input,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { CategorySelect, FilePicture } from './fields.tsx'
import { type BrandLibrary, canUpload, MAX_NAME } from './library.ts'

/** The files that the user has picked, each with the name and the category that it is to have. */
export function UploadDialog({ library }: { library: BrandLibrary }) {
  // While `busy`, the library ignores `showDialog`, so the dialog can't be closed in the middle of
  // a batch. Saved rows stay locked afterwards, whereas failed ones can be edited again.
  const { pending, dialog, busy } = useStore(library.store)
  // Finishing a batch empties `pending` and closes the dialog together. Passing undefined for the
  // empty list keeps it from counting as shown content.
  const shown = useLastShown(pending.length > 0 ? pending : undefined) ?? []
  return (
    <Dialog open={dialog === 'upload'} onOpenChange={() => library.showDialog(undefined)}>
      <DialogContent className="brand-upload" aria-describedby={undefined} holdsWork>
        <DialogHeader>
          <DialogTitle>上传图片</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <ul className="stack">
            {shown.map(({ file, name, category, error, done }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list is only ever replaced whole
              <li key={index}>
                <FilePicture file={file} alt="待上传图片" />
                <Input
                  aria-label={`第${index + 1}张资产名称`}
                  maxLength={MAX_NAME}
                  value={name}
                  disabled={busy || done}
                  onChange={event => library.describePending(index, { name: event.target.value })}
                />
                <CategorySelect
                  aria-label={`第${index + 1}张图片类型`}
                  value={category}
                  disabled={busy || done}
                  onChange={next => library.describePending(index, { category: next })}
                />
                {done ? (
                  <p className="small beside saved" role="status">
                    <Check className="icon" />
                    已保存
                  </p>
                ) : (
                  <p className="small trouble" role="alert">
                    {error}
                  </p>
                )}
              </li>
            ))}
          </ul>
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline" disabled={busy}>
              取消
            </Button>
          </DialogClose>
          <Button busy={busy} disabled={!busy && !shown.some(canUpload)} onClick={() => void library.savePending()}>
            保存图片
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
