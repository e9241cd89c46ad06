import { defaultSettings } from '../../policies/default-settings-policy.ts'
import { templateStandard } from '../../policies/template-standard-policy.ts'
import { wechatPlatform } from '../../policies/wechat-platform-policy.ts'
import type { Family } from '../../request-rows.ts'
import { account } from './account.ts'
import { avatar } from './avatar.ts'
import { business } from './business.ts'
import { copy } from './copy.ts'
import { creation } from './creation.ts'
import { customerConsole } from './customer-console.ts'
import { discovery } from './discovery.ts'
import { mentor } from './mentor.ts'
import { posters } from './posters.ts'
import { social } from './social.ts'
import { templates } from './templates.ts'
import { voice } from './voice.ts'
import { works } from './works.ts'

/** All requests that may be sent to the cloud. A new family needs a file in this folder and an entry here. */
export const families = [
  account,
  avatar,
  business,
  copy,
  creation,
  customerConsole,
  defaultSettings,
  discovery,
  mentor,
  posters,
  social,
  templates,
  templateStandard,
  voice,
  wechatPlatform,
  works,
] as const satisfies readonly Family[]
