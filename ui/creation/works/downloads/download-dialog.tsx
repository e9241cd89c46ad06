/*
 * Shows a modal with one radio per download choice and passes the files of the selected one to the
 * download queue. The choices are worked out again in each render from the work and its
 * availability, so the selected value is the only state and the files follow from it. Confirming
 * queues the files and closes the dialog, while the saving goes on in the queue.
 */
import { useState } from 'react'
import type { WorksItem } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Radios,
} from '#ui/kit/parts/index.ts'
import { type Availability, downloadChoices } from '../../model/works/works.ts'
import { PosterNote } from '../poster-note.tsx'
import { useDownloadQueue } from './download-queue.tsx'

/** Lets the user choose files of a work, and adds them to the download queue. */
export function DownloadDialog({
  work,
  availability,
  onClose,
}: {
  work: WorksItem
  availability: Availability
  onClose(): void
}) {
  const { enqueue } = useDownloadQueue()
  const [choice, setChoice] = useState('all')
  const choices = downloadChoices(work, availability)
  // If no choice has the selected value, this is an empty list, which disables the confirm button.
  const files = choices.find(({ value }) => value === choice)?.files ?? []

  // The queue throws at once when nobody is signed in. `onClose` is then not reached, so the
  // dialog stays open and the selection is kept for another try.
  function download() {
    try {
      // Counts newly queued files only: of three files with one still waiting, 2 are added. 0
      // means that all of them were already waiting or running.
      const added = enqueue(work, files)
      onClose()
      if (added > 0) toast.success(`已加入下载队列，共 ${added} 个文件，可继续下载其他作品`)
      else toast.info('所选文件已在下载队列中')
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载未能开始，请重试'))
    }
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>下载作品</DialogTitle>
          <DialogDescription className="phrases">{work.title}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Radios
            label="下载内容"
            value={choice}
            onChange={setChoice}
            options={choices.map(({ value, label, note, files: available }) => ({
              value,
              label: (
                <>
                  {label}
                  {note && <small className="small quiet">{note}</small>}
                </>
              ),
              disabled: available.length === 0,
            }))}
          />
        </DialogBody>
        <PosterNote work={work} />
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">取消</Button>
          </DialogClose>
          <Button disabled={files.length === 0} onClick={download}>
            确认下载
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
