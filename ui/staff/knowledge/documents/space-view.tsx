/*
 * Shows the documents of a knowledge space a page at a time, and lets staff download, delete and
 * import them. The parent owns which import sheet is open; the row to delete and the older
 * namesake are kept here. When an import reports a document of the same name, a dialog offers to
 * delete the old one or keep both. Deletions go through the shared `writes`, whose busy state both
 * dialogs receive, while a download keeps its own state in the row's menu and checks the file's
 * hash before handing it over.
 */
import { ArrowLeft, Ellipsis, FileText } from 'lucide-react'
import { useState } from 'react'
import { bytesOfBase64 } from '#common/base64.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { handOver } from '#ui/console/shared/files/local-files.ts'
import { type Column, ListFoot, RecordTable } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList, useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest, listRecords, readRecord, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import type { KnowledgeSpace } from '../spaces/spaces.ts'
import { DocumentImportSheet } from './document-import-sheet.tsx'
import type { ImportMode } from './import-rules.ts'

/**
 * Serves both as the request's page size and as the divisor for the page number: offset 20 gives
 * 20 / 10 + 1 = page 3.
 */
const PAGE = 10

type SpaceViewProps = {
  space: KnowledgeSpace
  /** The kind of import whose sheet is open. */
  importing: ImportMode | null
  /**
   * Called when the import sheet closes. The parent must set `importing` to null here, or the
   * sheet stays open.
   */
  onImported(): void
  onBack(): void
}

/** The documents of one knowledge space. */
export function SpaceView({ space, importing, onImported, onBack }: SpaceViewProps) {
  // The space's id is part of the key, so that the pages of two spaces are kept apart.
  const list = usePagedList<ConsoleRecord>({
    key: ['records', 'knowledge_document', space.id],
    read: offset => listRecords('knowledge_document', '', offset, space.id, PAGE),
    size: PAGE,
    blank: true,
  })
  const writes = useRecordWrites({ rule: 'standard', deleted: '删除成功' })
  const [deleting, setDeleting] = useRowInQuestion(list.rows)
  /** The document that an import of the same name was probably meant to replace. */
  const [older, setOlder] = useState<ConsoleRecord | null>(null)

  async function removeOlder() {
    if (!older) return
    // A successful removal ends the question. Otherwise the document is read again to decide
    // whether to keep asking.
    if (await writes.remove('knowledge_document', older)) return setOlder(null)
    // It may be gone all the same, or have a newer version by now.
    const stored = await readRecord<ConsoleRecord['data']>('knowledge_document', older.id).catch(error =>
      statusOf(error) === 404 ? null : older,
    )
    // A 404 gives null and closes the dialog; a document that still exists replaces the old copy,
    // so a second try uses its current version; another read error keeps the copy. The updater
    // checks `asked` because the user may have closed the dialog during the read, and it must not
    // open again.
    setOlder(asked => asked && stored)
  }
  const columns: Column<ConsoleRecord>[] = [
    {
      title: '名称',
      className: 'name',
      cell: ({ name }) => (
        <span className="beside">
          <FileText className="icon" />
          <span>{name}</span>
        </span>
      ),
    },
    { title: '更新时间', className: 'one-line', cell: ({ updated_at }) => formatLocalDateTime(updated_at) },
    { title: '操作', width: '64px', cell: row => <DocumentActions row={row} onDelete={() => setDeleting(row)} /> },
  ]
  return (
    <section className="knowledge-list" aria-label={space.name}>
      <header className="page-head">
        <Button variant="ghost" size="sm" onClick={onBack}>
          <ArrowLeft className="icon" />
          全部知识空间
        </Button>
        <h2 className="cut" title={space.name}>
          {space.name}
        </h2>
      </header>
      <RecordTable label="资料" list={list} columns={columns} empty="暂无知识" loadingText="正在加载…" />
      {!list.loading && !list.failure && (
        <ListFoot {...list} page={list.offset / PAGE + 1} disabled={list.refreshing} />
      )}
      <DocumentImportSheet spaceId={space.id} mode={importing} onClose={onImported} onNamesake={setOlder} />
      <ConfirmDialog
        open={deleting !== null}
        title="确认删除"
        text="确定要删除这个文档吗？此操作不可撤销。"
        confirmLabel="确认删除"
        destructive
        busy={writes.busy}
        onCancel={() => setDeleting(null)}
        onConfirm={async () => {
          // The dialog stays open when the removal fails, so the user can try again or cancel.
          if (deleting && (await writes.remove('knowledge_document', deleting))) setDeleting(null)
        }}
      />
      <ConfirmDialog
        open={older !== null}
        title="已有同名资料"
        text={`旧的“${older?.name}”还在，AI 员工可能仍按旧内容回答。`}
        confirmLabel="删除旧的"
        cancelLabel="两份都保留"
        destructive
        busy={writes.busy}
        onCancel={() => setOlder(null)}
        onConfirm={() => void removeOlder()}
      />
    </section>
  )
}

type DocumentActionsProps = { row: ConsoleRecord; onDelete(): void }

/** A document's menu. It is disabled during a download. */
export function DocumentActions({ row, onDelete }: DocumentActionsProps) {
  const [busy, setBusy] = useState(false)
  async function download() {
    // Remembered before the request, because the workspace may change while it runs. An error that
    // arrives after that isn't shown in the other workspace.
    const scope = workspaceScopeKey()
    setBusy(true)
    try {
      await downloadDocument(row.id)
    } catch (error) {
      if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, '操作失败'))
    } finally {
      setBusy(false)
    }
  }
  return (
    <Menu>
      <MenuTrigger asChild disabled={busy}>
        <Button variant="ghost" size="icon" aria-label={`${row.name}操作`} busy={busy}>
          <Ellipsis className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItem onSelect={() => void download()}>下载</MenuItem>
        <MenuItem destructive onSelect={onDelete}>
          删除
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}

/** Downloads a document in its original form. Throws if its hash doesn't match. */
async function downloadDocument(id: string): Promise<void> {
  const { filename, content_base64, sha256 } = await customerRequest('GET', `/knowledge-documents/${id}/download`)
  const bytes = bytesOfBase64(content_base64)
  // The check comes before handOver, so a damaged file isn't given to the user; the error ends up
  // in the menu's toast.
  if ((await sha256Hex(bytes)) !== sha256) throw new Error('资料原文件校验未通过')
  handOver(bytes, filename)
}
