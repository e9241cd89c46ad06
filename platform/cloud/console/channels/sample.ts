/*
 * Adds the sample accounts as channel records, then gives the existing lead and question cards a
 * definition made from their description.
 */
import type { ChannelPlatform, LeadCard } from '#common/channels/accounts.ts'
import { DAY } from '../days.ts'
import type { Files } from '../store/files.ts'
import type { Records, Workspace } from '../store/records.ts'

/** Beside the accounts on which customers write: what an account can have come to. */
const accounts: readonly { platform: ChannelPlatform; name: string; status: string; remark?: string }[] = [
  { platform: 'wechat_public', name: '小满面包房', status: 'expired', remark: '每周五发新品' },
  { platform: 'kuaishou', name: '后厨出炉日记', status: 'failed' },
  { platform: 'wx_video', name: '小满的烤箱', status: 'authorized', remark: '周周在看，只发成品视频' },
  { platform: 'wx_video', name: '小满亲子烘焙课', status: 'revoked' },
]

/** Connects the bakery's further accounts, and says what its Douyin cards hold. */
export function connectAccounts(
  records: Records,
  { files, workspace, owner, now }: { files: Files; workspace: Workspace; owner: string; now: number },
): void {
  for (const [place, { platform, name, status, remark }] of accounts.entries()) {
    const authorized = status === 'authorized'
    // Nine days lie between neighbours: the first account is 50 days old, the fourth 50 - 27 = 23.
    // A seventh would land four days in the future.
    const created_at = now - (50 - place * 9) * DAY
    const data = { platform, authorized, remark, reception_enabled: authorized }
    records.add('channel', name, data, { status, owner, created_at, updated_at: created_at })
  }
  const cover = files.shipped(workspace, 'photo-edit/bakery.webp', '卡片封面.webp', { scope: 'enterprise' })
  // Cards must be in the records before this runs, as those added later get no definition here.
  for (const card of records.list('card')) {
    const { type, description } = card.data
    const guide = String(description)
    if (type === 'lead_card') {
      const definition: LeadCard = { guide, asset_id: cover.id, fields: ['name', 'phone'] }
      // The old data is spread first, so the card keeps its channel and description.
      records.touch(card, { data: { ...card.data, definition } })
    }
    if (type === 'question_card') {
      // Undoes the joining of questions: '地址、营业时间' becomes two questions. The description is used
      // up by them, so the card's name serves as guide.
      const definition = { guide: card.name, questions: guide.split('、') }
      records.touch(card, { data: { ...card.data, definition } })
    }
  }
}
