import { bytesOfBase64 } from '#common/base64.ts'
import { afterPaint, base64Of, handOver } from '#ui/console/shared/files/local-files.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { useContentKeys } from '#ui/console/shared/requests/use-record-writes.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { bytesOf, unreadableFile } from '#ui/kit/file-bytes.ts'

/** Imports files. One that is tried again, from this screen and into the same space, doesn't stand there twice. */
export function useDocumentImport(spaceId: string) {
  const sendOnce = useContentKeys()
  return async (file: File): Promise<void> => {
    await afterPaint()
    const bytes = await bytesOf(file)
    const content = JSON.stringify([spaceId, file.name, await sha256Hex(bytes)])
    const content_base64 = await base64Of(new Blob([bytes]), unreadableFile)
    await sendOnce(content, key =>
      customerRequest('POST', `/knowledge-spaces/${spaceId}/documents`, { filename: file.name, content_base64 }, key),
    )
  }
}

/** Hands a document to the user as the file that was once imported, or fails. */
export async function downloadDocument(id: string): Promise<void> {
  const { filename, content_base64, sha256 } = await customerRequest('GET', `/knowledge-documents/${id}/download`)
  const bytes = bytesOfBase64(content_base64)
  if ((await sha256Hex(bytes)) !== sha256) throw new Error('资料原文件校验未通过')
  handOver(bytes, filename)
}
