/*
 * Formats sizes for display, and decodes an attachment's content, passing it on only if length and
 * hash match.
 */
import { bytesOfBase64 } from '#common/base64.ts'
import type { ConversationAttachment } from '#common/console/conversations.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'

/**
 * Units are steps of 1024: 1023 gives "1023 B", 1536 gives "1.50 KB".
 */
export function formatBytes(count: number): string {
  if (count >= 1_048_576) return `${(count / 1_048_576).toFixed(2)} MB`
  return count >= 1024 ? `${(count / 1024).toFixed(2)} KB` : `${count} B`
}

/** The file's bytes; fails when they aren't those that were sent. */
export async function checkedBytes({ content_base64, data }: ConversationAttachment): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = bytesOfBase64(content_base64)
  // A wrong length fails before anything is hashed.
  if (bytes.length !== data.bytes || (await sha256Hex(bytes)) !== data.sha256) throw new Error('附件原文件校验未通过')
  return bytes
}
