/*
 * Receives a file from the helper's page in messages, asks the user whether to keep it and hands
 * it to the browser as a download. A transfer begins with a question; saving answers "ready", the
 * chunks are collected in memory, and "finish" starts the download. One transfer is held at a
 * time, and messages with another id are ignored. Separately, a timer checks for the computer and
 * shows a notice while it is missing.
 */
import { isRecord } from '#common/checks.ts'
import { createPhoneClient, offlineSentence, type PhoneState } from '../client.ts'

const client = createPhoneClient()

/**
 * The size is the sum of the parts' lengths, and so the offset that the next chunk must have.
 */
type Transfer = { id: string; filename: string; mime: string; parts: Uint8Array<ArrayBuffer>[]; size: number }

/** The interface by which the helper's page saves files to the phone, as an app's web view provides it. */
const saving = { onmessage: null as ((event: { data: string }) => void) | null, postMessage }
Object.assign(globalThis, { MorviaHelperExport: saving })

let transfer: Transfer | null = null
let question: HTMLDialogElement | null = null

/**
 * The delay lets the page's own call return before its handler runs. The handler is looked up only
 * then.
 */
const answer = (type: string, id: string, more: object = {}) =>
  void setTimeout(() => saving.onmessage?.({ data: JSON.stringify({ type, id, ...more }) }))

function forget() {
  transfer = null
  question?.remove()
  question = null
}

function ask({ id, filename }: Transfer) {
  const dialog = document.createElement('dialog')
  dialog.className = 'dialog stack'
  dialog.style.border = 'none'
  dialog.setAttribute('aria-label', '保存文件')
  // An open menu of the page disables pointer events elsewhere and closes on a press outside it.
  dialog.style.pointerEvents = 'auto'
  dialog.addEventListener('pointerdown', event => event.stopPropagation())
  const title = document.createElement('p')
  title.textContent = `保存“${filename}”到手机？`
  const actions = document.createElement('div')
  actions.className = 'actions'
  const choice = (name: string, look: string, chosen: () => void) => {
    const button = document.createElement('button')
    Object.assign(button, { type: 'button', textContent: name, className: `button ${look}`, onclick: chosen })
    return button
  }
  const cancel = () => {
    forget()
    answer('cancelled', id)
  }
  // Removes the dialog but keeps the transfer, which the coming chunks are checked against.
  const save = () => {
    dialog.remove()
    answer('ready', id)
  }
  actions.append(choice('取消', 'outline', cancel), choice('保存', '', save))
  dialog.append(title, actions)
  // Escape closes a modal dialog too, and the page must hear of that as well.
  dialog.addEventListener('cancel', cancel)
  document.body.append(dialog)
  question = dialog
  dialog.showModal()
}

function offer({ filename, mime, parts }: Transfer) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob(parts, { type: mime }))
  link.download = filename
  link.click()
  // The URL keeps the file in memory until it is revoked; revoking it at once could break a
  // download that is just starting.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

function postMessage(text: string) {
  const message: unknown = JSON.parse(text)
  if (!isRecord(message) || typeof message.id !== 'string') return
  const { type, id, filename, mime, data, offset } = message
  if (type === 'begin') {
    forget()
    transfer = { id, filename: String(filename), mime: String(mime), parts: [], size: 0 }
    return ask(transfer)
  }
  if (transfer?.id !== id) return
  if (type === 'cancel') return forget()
  if (type === 'chunk') {
    // Each decoded character stands for one byte: "TWE=" gives "Ma", then 77 and 97.
    const bytes = Uint8Array.from(atob(String(data)), letter => letter.charCodeAt(0))
    // After 1000 bytes only offset 1000 fits. A repeated or skipped chunk is answered with an
    // error and not added.
    if (offset !== transfer.size) return answer('error', id, { message: '文件不完整' })
    transfer.parts.push(bytes)
    transfer.size += bytes.length
    return answer('ack', id, { offset: transfer.size })
  }
  if (type === 'finish') {
    offer(transfer)
    forget()
    answer('done', id)
  }
}

const LOOK_MS = 4000
/** Failed polls before the notice appears: most connections are back within seconds. */
const MAX_MISSED = 3

const bar = document.createElement('p')
bar.className = 'toast danger'
bar.setAttribute('role', 'status')
Object.assign(bar.style, { position: 'fixed', inset: '72px var(--s4) auto', width: 'auto' })
let missed = 0

/** Shows whether the computer is offline; the helper's page only notices a lost connection. */
async function lookForComputer() {
  if (document.visibilityState === 'hidden') return
  const { desktop } = (await client.ask('GET', '/~phone/state')) as PhoneState
  // Counts answers in a row without a computer. A failed request throws before this line, so count
  // and notice stay as they were.
  missed = desktop ? 0 : missed + 1
  bar.textContent = offlineSentence
  if (missed >= MAX_MISSED) document.body.append(bar)
  else bar.remove()
}
setInterval(() => lookForComputer().catch(() => {}), LOOK_MS)
