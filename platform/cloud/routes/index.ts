import type { Family } from '../core/route.ts'
import { accountRoutes } from './accounts.ts'
import { assetRoutes } from './assets.ts'
import { assistantRoutes } from './assistant.ts'
import { brandAssetRoutes } from './brand-assets.ts'
import { orderRoutes } from './by-hand.ts'
import { jobRoutes } from './jobs.ts'
import { myContextRoutes } from './my-context.ts'
import { projectRoutes } from './projects.ts'
import { referralRoutes } from './referrals.ts'
import { scanLoginRoutes } from './scan-login.ts'
import { supportRoutes } from './support.ts'
import { usageRoutes } from './usage.ts'
import { wechatLoginRoutes } from './wechat-login.ts'

/** Every path that the cloud knows. A new family is a file here and a line in this list. */
export const families: readonly Family[] = [
  accountRoutes,
  scanLoginRoutes,
  wechatLoginRoutes,
  assetRoutes,
  brandAssetRoutes,
  jobRoutes,
  projectRoutes,
  assistantRoutes,
  supportRoutes,
  myContextRoutes,
  referralRoutes,
  usageRoutes,
  orderRoutes,
]
