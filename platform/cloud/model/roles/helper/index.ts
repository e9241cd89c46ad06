import type { Role } from '../../role.ts'
import { campaign } from './campaign.ts'
import { chat } from './chat.ts'
import { lookUp } from './look-up.ts'
import { hasTable, sales } from './sales.ts'
import { stock } from './stock.ts'

/** The business helper and its adviser. It really uses the tools; its figures come from what they returned. */
export const helper: Role = {
  fits: () => true,
  next(talk) {
    if (hasTable(talk)) return sales(talk)
    if (/搜索|最新/.test(talk.words)) return lookUp(talk)
    if (/活动/.test(talk.words)) return campaign(talk)
    if (/备货/.test(talk.words)) return stock(talk)
    return chat(talk)
  },
}
