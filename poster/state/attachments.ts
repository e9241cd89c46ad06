import { clone, current } from './state.ts'

/** Gives every item of the shown result the working list that the layer editor needs. */
export function openAttachmentDrafts(): void {
  for (const item of current()?.items ?? []) item.attachmentDraft ??= clone(item.attachments)
}
