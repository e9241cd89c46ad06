import type { Family } from '../core/route.ts'
import { createVisitors } from './inbox/visitors.ts'
import { consoleRows } from './on.ts'
import { takeOrders } from './orders.ts'
import { accessRoutes } from './routes/access.ts'
import { apiKeyRoutes } from './routes/api-key.ts'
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

/** The customer-service console: one store of records, and views of it. */
export const consoleRoutes: Family = core => {
  const files = createFiles(core)
  const desks = createDesks(core, files)
  const access = createAccess()
  const visitors = core.visitors ? createVisitors() : undefined
  const on = consoleRows(desks)
  takeOrders(core, { desks, access, files })
  return [
    ...accessRoutes(on, { desks, access, visitors }),
    ...inboxRoutes(on),
    ...sendingRoutes(on, core, files),
    ...customerRoutes(on, core, desks),
    ...materialRoutes(on, core, files),
    ...settingRoutes(on),
    ...apiKeyRoutes(on),
    ...figureRoutes(on, core, { desks, access }),
    ...shareRoutes(on, core, { desks, files }),
    ...staffRoutes(on),
    ...knowledgeRoutes(on, files),
    ...previewRoutes(on, core, files),
    ...recordRoutes(on, files),
  ]
}
