/*
 * Wires up the console: it creates the shared services once per core and hands them to the groups
 * of routes, which are returned as one flat list. Most groups register through the same request
 * wrapper, which is built from the workspaces, the platform work and the access rules. The order
 * of creation follows what each service takes as an argument.
 */
import type { Routes } from '../core/route.ts'
import { onConsoleRequest } from './console-route.ts'
import { createFiles } from './files.ts'
import { takeOrders } from './orders.ts'
import { createAccess } from './permissions.ts'
import { createPlatformWork } from './platform-work.ts'
import { flowRoutes } from './routes/automations.ts'
import { channelCardRoutes, channelRoutes } from './routes/channels.ts'
import { commentRoutes } from './routes/comments.ts'
import { customerRoutes, shareRoutes } from './routes/customers.ts'
import { figureRoutes } from './routes/figures.ts'
import { inboxRoutes, sendingRoutes, settingRoutes } from './routes/inbox.ts'
import { apiKeyRoutes, webhookRoutes } from './routes/open-platform.ts'
import { outreachRoutes } from './routes/outreach.ts'
import { materialRoutes, recordRoutes } from './routes/records.ts'
import { knowledgeRoutes, previewRoutes, staffRoutes } from './routes/staff.ts'
import { accessRoutes, teamRoutes } from './routes/team.ts'
import { createVisitors } from './sample-shop/people.ts'
import { createWorkspaces } from './workspaces.ts'

/** The customer-service console: one store of records, and the routes that read and change them. */
export const consoleRoutes: Routes = core => {
  const files = createFiles(core)
  // Needs the files, so it comes after them. Routes and orders must share this one instance to
  // work on the same records.
  const workspaces = createWorkspaces(core, files)
  const access = createAccess()
  // Stays undefined unless the core asks for visitors; accessRoutes is the only group that
  // receives it and has to cope with both.
  const visitors = core.visitors ? createVisitors() : undefined
  const work = createPlatformWork(core)
  const on = onConsoleRequest(workspaces, work, access)
  // Called for its effect alone: it adds nothing to the list of routes, but works with the same
  // workspaces, access and files.
  takeOrders(core, { workspaces, access, files })
  return [
    ...accessRoutes(on, { workspaces, access, visitors }),
    ...inboxRoutes(on),
    ...sendingRoutes(on, core, files),
    ...customerRoutes(on, core, workspaces),
    ...materialRoutes(on, core, files),
    ...settingRoutes(on),
    ...apiKeyRoutes(on),
    ...webhookRoutes(on),
    ...figureRoutes(on, core, { workspaces, access }),
    ...shareRoutes(on, core, { workspaces, files }),
    ...staffRoutes(on),
    ...knowledgeRoutes(on, files),
    ...previewRoutes(on, core, files),
    ...channelRoutes(on, work),
    ...channelCardRoutes(on, work),
    ...commentRoutes(on, work, access),
    ...outreachRoutes(on, core, files, work),
    ...teamRoutes(on, core, { workspaces, access, work }),
    ...flowRoutes(on),
    ...recordRoutes(on, files),
  ]
}
