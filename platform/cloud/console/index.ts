import type { Family } from '../core/route.ts'
import { channelRoutes } from './channels/accounts.ts'
import { channelCardRoutes } from './channels/cards.ts'
import { commentRoutes } from './comments/comments.ts'
import { consoleRows } from './console-route.ts'
import { flowRoutes } from './flows/routes.ts'
import { createVisitors } from './inbox/visitors.ts'
import { apiKeyRoutes } from './open-platform/api-key.ts'
import { webhookRoutes } from './open-platform/webhooks.ts'
import { takeOrders } from './orders.ts'
import { outreachRoutes } from './outreach/outreach.ts'
import { createPlatformWork } from './platform-work.ts'
import { accessRoutes } from './routes/access.ts'
import { customerRoutes } from './routes/customers.ts'
import { figureRoutes } from './routes/figures.ts'
import { inboxRoutes } from './routes/inbox.ts'
import { knowledgeRoutes } from './routes/knowledge.ts'
import { materialRoutes } from './routes/materials.ts'
import { previewRoutes } from './routes/previews.ts'
import { recordRoutes } from './routes/records.ts'
import { sendingRoutes } from './routes/sending.ts'
import { settingRoutes } from './routes/settings.ts'
import { shareRoutes } from './routes/shares.ts'
import { staffRoutes } from './routes/staff.ts'
import { createAccess } from './store/access.ts'
import { createDesks } from './store/desk.ts'
import { createFiles } from './store/files.ts'
import { teamRoutes } from './team/team.ts'

/** The customer-service console: one store of records, and views of it. */
export const consoleRoutes: Family = core => {
  const files = createFiles(core)
  const desks = createDesks(core, files)
  const access = createAccess()
  const visitors = core.visitors ? createVisitors() : undefined
  const work = createPlatformWork(core)
  const on = consoleRows(desks, work, access)
  takeOrders(core, { desks, access, files })
  return [
    ...accessRoutes(on, { desks, access, visitors }),
    ...inboxRoutes(on),
    ...sendingRoutes(on, core, files),
    ...customerRoutes(on, core, desks),
    ...materialRoutes(on, core, files),
    ...settingRoutes(on),
    ...apiKeyRoutes(on),
    ...webhookRoutes(on),
    ...figureRoutes(on, core, { desks, access }),
    ...shareRoutes(on, core, { desks, files }),
    ...staffRoutes(on),
    ...knowledgeRoutes(on, files),
    ...previewRoutes(on, core, files),
    ...channelRoutes(on, work),
    ...channelCardRoutes(on, work),
    ...commentRoutes(on, work, access),
    ...outreachRoutes(on, core, files, work),
    ...teamRoutes(on, core, { desks, access, work }),
    ...flowRoutes(on),
    ...recordRoutes(on, files),
  ]
}
