/*
 * A button fetches the remembered readings and shows them in a dialog, where each entry can delete
 * itself. The list component owns the fetched items, and an entry reports back through `onGone`
 * only after the service has confirmed the deletion. The shown list is then shortened locally
 * instead of being fetched again.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import type { Pronunciation } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogBody, DialogContent, DialogTitle, Tool } from '#ui/kit/parts/index.ts'

/** The button to the readings that are remembered for every copy, and the dialog where they can be forgotten. */
export function PronunciationList() {
  // Also decides whether the dialog is open: null is closed, an array of any length is open. After
  // a failed read it stays null, so only the toast appears.
  const [items, setItems] = useState<readonly Pronunciation[] | null>(null)
  const [reading, setReading] = useState(false)

  async function open() {
    setReading(true)
    try {
      setItems((await voiceApi.pronunciations()).items)
    } catch (error) {
      toast.error(cleanBridgeError(error, '个人读音未能读取，请重试'))
    }
    setReading(false)
  }
  // An answer that arrives after closing finds null and leaves it so.
  const forget = (id: string) => setItems(shown => shown?.filter(item => item.id !== id) ?? null)

  return (
    <>
      <Button variant="outline" size="sm" busy={reading} onClick={open}>
        个人读音
      </Button>
      <Dialog open={items !== null} onOpenChange={isOpen => !isOpen && setItems(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>个人读音</DialogTitle>
          <DialogBody>
            {items?.length === 0 && <p className="quiet">还没有保存的读音</p>}
            <ul>
              {items?.map(item => (
                <Entry key={item.id} item={item} onGone={() => forget(item.id)} />
              ))}
            </ul>
          </DialogBody>
        </DialogContent>
      </Dialog>
    </>
  )
}

function Entry({ item: { id, word, reading }, onGone }: { item: Pronunciation; onGone(): void }) {
  // Held per entry, so one deletion in progress doesn't make the other entries busy.
  const [leaving, setLeaving] = useState(false)
  async function remove() {
    setLeaving(true)
    try {
      await voiceApi.deletePronunciation(id)
      onGone()
    } catch (error) {
      setLeaving(false)
      toast.error(cleanBridgeError(error, '读音未能删除，请重试'))
    }
  }
  return (
    <li className="beside">
      <span className="cut">
        {word} · {reading}
      </span>
      <Tool label={`删除${word}读音`} className="push" busy={leaving} onClick={remove}>
        <X className="icon" />
      </Tool>
    </li>
  )
}
