/*
 * Decides which pictures, files and videos may be sent on a platform. The accept strings only
 * narrow what the file chooser offers; the trouble functions judge the file itself and return a
 * message for the user, or '' when nothing is wrong.
 */
import { pictureTrouble } from '../../shared/files/local-files.ts'

const MB = 1_048_576

/**
 * The size limit for pictures: 10 for 'wecom', 2 for 'wechat_kf' and 5 for any other platform.
 */
const sizeRule = (platform: string) => (platform === 'wecom' ? 10 : platform === 'wechat_kf' ? 2 : 5)

export const imageAccept = (platform: string): string =>
  platform === 'wecom' ? 'image/jpeg,image/png,image/gif' : 'image/jpeg,image/png'

type Named = Pick<File, 'name' | 'size'>

/** Why a picture can't be sent on this platform; empty when it can. */
export const imageTrouble = (file: Named, platform: string): string =>
  pictureTrouble(file, sizeRule(platform), platform === 'wecom')

export type AttachmentKind = 'file' | 'video'

export const ATTACHMENT_FILE_ACCEPT = '.ppt,.pptx,.pdf,.txt,.docx,.doc,.xlsx,.xls,.csv,.zip,.rar,.gz'
export const attachmentAccept = { file: ATTACHMENT_FILE_ACCEPT, video: 'video/mp4' }
/**
 * Must list the same endings as the accept strings, or the chooser would offer files that are then
 * refused. Case is ignored, and only the last ending counts: "a.tar.gz" passes as gz.
 */
const endings = { file: /\.(pptx?|pdf|txt|docx?|xlsx?|csv|zip|rar|gz)$/i, video: /\.mp4$/i }

/** The same for a file or a film. */
export function attachmentTrouble({ name, size }: Named, kind: AttachmentKind, platform: string): string {
  // Only video on 'wechat_kf' has the lower limit. Exactly 20 × 1,048,576 = 20,971,520 bytes still
  // passes elsewhere; one byte more, or an empty file, is refused before the name is looked at.
  const most = kind === 'video' && platform === 'wechat_kf' ? 10 : 20
  if (size === 0 || size > most * MB) return `${kind === 'video' ? '视频' : '文件'}大小不能超过${most}MB`
  return endings[kind].test(name) ? '' : '该渠道不支持的附件格式'
}
