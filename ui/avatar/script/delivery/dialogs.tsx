/*
 * Two dialogs around `voiceApi`: one stores the current design and speed as a named expression,
 * the other lists remembered readings and deletes them one at a time. The saver compares the typed
 * name with the expressions it last read, and that match decides between overwriting and creating.
 * The readings are fetched before their dialog appears, and the fetched list itself keeps it open.
 * Failed saves, reads and deletions end in a toast and leave the user where they were, free to try
 * again.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import type { Pronunciation, SavedExpression, VoiceDesign } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  focusWhole,
  Input,
  onEnter,
  Tool,
} from '#ui/kit/parts/index.ts'
import { proposedName, sameName } from './rules.ts'

type Props = { design: VoiceDesign; voiceId: string; speed: number }

/** Saves the current delivery under a name. */
export function ExpressionSaver({ design, voiceId, speed }: Props) {
  const [open, setOpen] = useState(false)
  const [name, setName] = useState('')
  const [withVoice, setWithVoice] = useState(false)
  const [saving, setSaving] = useState(false)
  const [expressions, setExpressions] = useState<readonly SavedExpression[]>([])
  // Derived on every render, so the button's wording and the id and version that `save` sends
  // follow the name as it is typed.
  const known = sameName(expressions, name)

  // The list only tells whether a name is taken; after a failed read the last one serves.
  const readList = () =>
    voiceApi.expressions().then(
      ({ items }) => setExpressions(items),
      () => {},
    )
  function begin() {
    setName(proposedName(design))
    setOpen(true)
    void readList()
  }

  async function save() {
    // Enter in the name field calls this directly, past the button's disabled and busy states, so
    // both conditions are checked again here.
    if (!name.trim() || saving) return
    setSaving(true)
    try {
      // A match is overwritten under its own id and version: with a stored "开场" at version 3,
      // typing " 开场 " sends that id and 3. Without a match, a new id goes out with version 0. A
      // ticked box with an empty `voiceId` still sends null.
      await voiceApi.saveExpression(known?.id ?? newHexId(), {
        name: name.trim(),
        design,
        speed,
        voice_id: (withVoice && voiceId) || null,
        expected_version: known?.version ?? 0,
      })
      setOpen(false)
      setName('')
      void readList()
      toast.success('表达已保存')
    } catch (error) {
      toast.error(cleanBridgeError(error, '保存未完成'))
      // A version conflict or a lost answer: the next try uses the stored expression's current version.
      await readList()
    }
    setSaving(false)
  }

  return (
    <>
      <Button variant="outline" size="sm" onClick={begin}>
        保存表达
      </Button>
      <Dialog open={open} onOpenChange={setOpen}>
        <DialogContent aria-describedby={undefined}>
          <DialogTitle>保存表达</DialogTitle>
          <Input
            aria-label="表达名称"
            value={name}
            onChange={({ target }) => setName(target.value)}
            onKeyDown={onEnter(save)}
          />
          <Checkbox label="同时保存当前声音" checked={withVoice} disabled={!voiceId} onChange={setWithVoice} />
          <DialogFooter>
            <Button busy={saving} disabled={!name.trim()} onClick={save}>
              {saving ? '正在保存' : known ? '覆盖同名表达' : '保存'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>
  )
}

/** The button to the remembered readings, and the dialog in which they can be deleted. */
export function PronunciationList() {
  // Null means closed. An empty array is an open dialog with the note that nothing is saved, so
  // the two must stay distinct.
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
  // Works on the latest list, so deletions that overlap don't bring each other's entries back. If
  // the dialog was closed meanwhile, null stays null and it doesn't reopen.
  const forget = (id: string) => setItems(shown => shown?.filter(item => item.id !== id) ?? null)

  return (
    <>
      <Button variant="outline" size="sm" busy={reading} onClick={open}>
        个人读音
      </Button>
      <Dialog open={items !== null} onOpenChange={isOpen => !isOpen && setItems(null)}>
        <DialogContent aria-describedby={undefined} onOpenAutoFocus={focusWhole}>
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
  const [leaving, setLeaving] = useState(false)
  async function remove() {
    setLeaving(true)
    try {
      await voiceApi.deletePronunciation(id)
      onGone()
    } catch (error) {
      // Reset only on failure: after a success `onGone` takes this entry out of the list, and its
      // state goes with it.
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
