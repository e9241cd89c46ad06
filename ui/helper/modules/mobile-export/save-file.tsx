/*
 * Reads a conversation's file as bytes, hands them to the phone and shows the progress and outcome
 * in the pressed control itself. The two wrappers only work out which file is meant, from a slot's
 * props or from a tab's address, and render nothing without a valid one. Reading and sending run
 * in one sequence, so a failure of either ends in the same note.
 */
import { type MouseEvent, useRef, useState } from 'react'
import type { SlotProps } from '../../chat/contract.ts'
import type { PhoneExport } from '../../chat/files/phone-export.ts'
import { Button, MenuItem, useService } from '../../chat/primitives.ts'
import { type ConversationFile, fileFromAddress, filenameOf, isFile, mimeOf } from './files.ts'
import { exportBytes, isTransferring, wasCancelled } from './transfer.ts'

type Save = { phone: PhoneExport; file: ConversationFile | null; form: 'menu' | 'toolbar'; close?(): void }

/** "保存到手机": a menu item or button that shows the progress and the outcome. */
export function SaveFile({ phone, file, form, close }: Save) {
  const { workspaceFiles } = useService('remote')
  const [running, setRunning] = useState('')
  const [note, setNote] = useState('')
  // A ref changes at once, whereas a second click before the next render would still see the old
  // state.
  const busy = useRef(false)
  // Must come after the hooks, which React needs in the same order on each render.
  if (!file) return null

  const save = async ({ sessionId, path }: ConversationFile) => {
    busy.current = true
    setRunning('正在准备文件…')
    try {
      const read = await workspaceFiles.readBytes(sessionId, path)
      // A failed read comes back as a value, and throwing it leads to the same handling as a
      // failed transfer.
      if (!read.ok) throw new Error(read.error.message)
      const filename = filenameOf(path)
      // The type is derived from the cleaned name, so that it matches the name which the phone
      // receives.
      await exportBytes(phone, { bytes: read.value.data, filename, mime: mimeOf(filename) }, saved =>
        setRunning(`正在保存 ${Math.round(saved * 100)}%`),
      )
      setNote('已保存到手机')
      close?.()
    } catch (error) {
      if (!wasCancelled(error)) console.warn('A file did not reach the phone:', error)
      setNote(wasCancelled(error) ? '已取消保存' : '保存未完成，请重试')
    }
    // Reached after success and failure alike, as the catch block doesn't rethrow.
    busy.current = false
    setRunning('')
  }
  // Only trusted events, so that no script can trigger downloads.
  const press = (event: MouseEvent) => {
    // The second check covers this control, the third a transfer that another one has started.
    if (event.nativeEvent.isTrusted && !busy.current && !isTransferring()) void save(file)
  }

  // The note of an earlier attempt is hidden while a new one runs.
  const words = (
    <span aria-live="polite">
      {running || '保存到手机'}
      {!running && note && <small className="quiet">{note}</small>}
    </span>
  )
  const common = { className: 'phone-save', disabled: running !== '', onClick: press }
  return form === 'menu' ? (
    <MenuItem {...common} onSelect={event => event.preventDefault()}>
      {words}
    </MenuItem>
  ) : (
    <Button {...common} variant="outline">
      {words}
    </Button>
  )
}

export function SaveDocument({
  phone,
  sessionId,
  absolutePath,
}: { phone: PhoneExport } & SlotProps['sidebar.right.tab.document.actions']) {
  const file = { sessionId, path: absolutePath }
  return isFile(file) ? <SaveFile phone={phone} file={file} form="toolbar" /> : null
}

/** Replaces the preview in web views that can't show one. */
export function LegacyFileDocument({ phone, tab }: { phone: PhoneExport } & SlotProps['sidebar.right.pane.tab']) {
  const file = fileFromAddress(tab.contentId)
  if (!file) return null
  return (
    <section className="phone-file" data-morvia-mobile-file-compat="">
      <b>{filenameOf(file.path)}</b>
      <p>此设备暂不支持在线预览，可保存后打开。</p>
      <SaveFile phone={phone} file={file} form="toolbar" />
    </section>
  )
}
