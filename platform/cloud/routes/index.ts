import { consoleRoutes } from '../console/index.ts'
import type { Routes } from '../core/route.ts'
import { assistantRoutes } from '../model/index.ts'
import { phoneRoutes } from '../phone/index.ts'
import { assetRoutes, brandAssetRoutes } from './assets.ts'
import { companionRoutes, mentorRoutes } from './companion.ts'
import { copyRoutes } from './copies.ts'
import { coverRoutes } from './covers.ts'
import { creationVideoRoutes } from './creation-videos.ts'
import { customStyleRoutes } from './custom-styles.ts'
import { defaultSettingsRoutes } from './default-settings.ts'
import { discoveryRoutes, referenceVideoRoutes } from './discovery.ts'
import { effectJobs } from './effects.ts'
import { heartfeltRoutes } from './heartfelt.ts'
import { jobRoutes } from './jobs.ts'
import { libraryRoutes } from './library.ts'
import { myContextRoutes } from './my-context.ts'
import { orderRoutes } from './orders.ts'
import { avatarImageRoutes, photoEditRoutes } from './photos.ts'
import { portraitRoutes } from './portraits.ts'
import { posterRoutes } from './posters.ts'
import { releaseRoutes } from './releases.ts'
import { remixRoutes } from './remix.ts'
import { accountRoutes, scanLoginRoutes, wechatLoginRoutes } from './sign-in.ts'
import { socialRoutes } from './social.ts'
import { referralRoutes, supportRoutes } from './support.ts'
import { templateRoutes } from './templates.ts'
import { textRoutes } from './texts.ts'
import { usageRoutes } from './usage.ts'
import { speechRoutes, voiceRoutes } from './voice.ts'
import { wechatPlatformRoutes } from './wechat-platform.ts'
import { creationProjectRoutes, worksRoutes } from './works.ts'

/** All routes of the cloud, in the order in which they are matched. A new family gets a line here. */
export const allRoutes: readonly Routes[] = [
  accountRoutes,
  scanLoginRoutes,
  wechatLoginRoutes,
  assetRoutes,
  brandAssetRoutes,
  jobRoutes,
  coverRoutes,
  effectJobs,
  creationProjectRoutes,
  creationVideoRoutes,
  remixRoutes,
  referenceVideoRoutes,
  portraitRoutes,
  photoEditRoutes,
  posterRoutes,
  avatarImageRoutes,
  templateRoutes,
  customStyleRoutes,
  defaultSettingsRoutes,
  speechRoutes,
  voiceRoutes,
  textRoutes,
  copyRoutes,
  libraryRoutes,
  heartfeltRoutes,
  discoveryRoutes,
  socialRoutes,
  worksRoutes,
  assistantRoutes,
  supportRoutes,
  myContextRoutes,
  mentorRoutes,
  companionRoutes,
  referralRoutes,
  usageRoutes,
  wechatPlatformRoutes,
  consoleRoutes,
  phoneRoutes,
  releaseRoutes,
  orderRoutes,
]
