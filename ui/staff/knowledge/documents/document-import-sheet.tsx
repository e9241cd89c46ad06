import { FileText, X } from 'lucide-react'
import { useRef, useState } from 'react'
import type { ConsoleRecord } from '#common/console/records.ts'
import { shownFileName } from '#common/file-names.ts'
import { within } from '#common/waiting.ts'
import { afterPaint, base64Of } from '#ui/console/shared/files/local-files.ts'
import { fetchCatalogPages, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, listRecords, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { useContentKeys } from '#ui/console/shared/requests/use-record-writes.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { bytesOf, unreadableFile } from '#ui/kit/file-bytes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  SideSheet,
  SideSheetContent,
  SideSheetDescription,
  SideSheetTitle,
  Tool,
  UploadField,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { FormFoot, useFormSave } from '../../shared/form-save.tsx'
import { IMPORT_WORDS, type ImportMode, isImportable } from './import-rules.ts'

/** Imports files into a space. Retries from this screen reuse the idempotency key, so a document isn't added twice. */
function useDocumentImport(spaceId: string) {
  const sendOnce = useContentKeys()
  return async (file: File): Promise<ConsoleRecord> => {
    await afterPaint()
    const bytes = await bytesOf(file)
    const filename = shownFileName(file.name)
    const content = JSON.stringify([spaceId, filename, await sha256Hex(bytes)])
    const content_base64 = await base64Of(new Blob([bytes]), unreadableFile)
    return sendOnce(content, key =>
      customerRequest('POST', `/knowledge-spaces/${spaceId}/documents`, { filename, content_base64 }, key),
    )
  }
}

/**
 * The space's other documents with the new one's name, whose contents the AI goes on using. None while the list still
 * lacks the new one: it can't be told from the others then.
 */
async function namesakesOf({ id, name }: ConsoleRecord, spaceId: string): Promise<ConsoleRecord[]> {
  const { items } = await fetchCatalogPages(
    offset => listRecords('knowledge_document', '', offset, spaceId),
    workspaceScopeKey,
  )
  return items.some(each => each.id === id) ? items.filter(each => each.name === name && each.id !== id) : []
}

/** How long a finished import waits for the list that tells whether there is an older document of the same name. */
const LIST_MS = 5_000

type DocumentImportSheetProps = {
  spaceId: string
  mode: ImportMode | null
  onClose(): void
  /** Called after an import, once the sheet has closed, if the space has one older document of the same name. */
  onNamesake(older: ConsoleRecord): void
}

/**
 * Imports a file into a space. Stays mounted beside the space, so that the idempotency keys survive closing the sheet.
 */
export function DocumentImportSheet({ spaceId, mode, onClose, onNamesake }: DocumentImportSheetProps) {
  const words = IMPORT_WORDS[useLastShown(mode) ?? 'table']
  const [file, setFile] = useState<File | null>(null)
  const [refusal, setRefusal] = useState('')
  const saving = useFormSave('资料保存失败')
  const importFile = useDocumentImport(spaceId)
  const refresh = useConsoleRefresh()
  const namesake = useRef<ConsoleRecord>(null)

  function choose(picked: File | undefined) {
    if (!picked || !mode || saving.busy) return
    const fits = isImportable(picked, mode)
    setFile(fits ? picked : null)
    setRefusal(fits ? '' : '文件格式、内容或大小不符合要求')
    saving.setError('')
  }
  function close() {
    setFile(null)
    setRefusal('')
    saving.setError('')
    onClose()
  }
  async function save() {
    if (!file) return
    let older: ConsoleRecord[] = []
    const isSaved = await saving.run(async () => {
      const document = await importFile(file)
      // The document is stored by now, whatever becomes of this list.
      older = await within(LIST_MS, namesakesOf(document, spaceId), () => new Error()).catch(() => [])
    })
    if (!isSaved) return
    close()
    toast.success('保存成功')
    const [first, second] = older
    if (second) toast.warning(`还有 ${older.length} 份旧的“${second.name}”，请在列表中删除不需要的。`)
    else if (first) namesake.current = first
    await refresh({ throwOnError: true }).catch(() => toast.error('资料已保存，列表更新失败，请刷新'))
  }

  /** The question about it waits until the focus is back on the page, where it returns after the answer. */
  function tellNamesake() {
    if (namesake.current) onNamesake(namesake.current)
    namesake.current = null
  }

  return (
    <SideSheet open={mode !== null} onOpenChange={next => !next && !saving.busy && close()}>
      <SideSheetContent
        className="knowledge-sheet"
        closeDisabled={saving.busy}
        holdsWork={file !== null}
        onCloseAutoFocus={tellNamesake}
      >
        <header className="paper-head">
          <SideSheetTitle className="paper-title">{words.title}</SideSheetTitle>
          <SideSheetDescription>{words.about}</SideSheetDescription>
        </header>
        <div className="stack sheet-body">
          <UploadField
            label="点击文件到此处上传"
            hint={words.limits.map(limit => (
              <span key={limit} className="limit">
                {limit}
              </span>
            ))}
            error={refusal}
            accept={words.accept}
            // `choose` validates instead: a refused file must also clear the previous one.
            check={() => null}
            disabled={saving.busy}
            onFiles={([picked]) => choose(picked)}
          />
          {file && (
            <p className="beside chosen-file">
              <FileText className="icon" />
              <span className="cut" title={shownFileName(file.name)}>
                {shownFileName(file.name)}
              </span>
              <span className="small quiet">{(file.size / 1024).toFixed(1)} KB</span>
              <Tool label="移除待上传文件" disabled={saving.busy} onClick={() => setFile(null)}>
                <X className="icon" />
              </Tool>
            </p>
          )}
          <section className="stack import-guide">
            <h3>{words.guide}</h3>
            <ol>
              {words.tips.map(tip => (
                <li key={tip}>{tip}</li>
              ))}
            </ol>
          </section>
        </div>
        <FormFoot saving={saving} confirmLabel="保存" disabled={!file} onCancel={close} onConfirm={() => void save()} />
      </SideSheetContent>
    </SideSheet>
  )
}
