import type { PlainRecord } from '#common/checks.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { type On, pageOf } from '../console-route.ts'
import { bindingOf, bindStaff, linkTask, staffOf } from '../staff/links.ts'
import { inOrder, recordView } from '../store/kinds.ts'

/** What AI staff are joined with: their tasks, the spaces that they answer from, and the fields that they fill. */
export const staffRoutes = (on: On): Route[] => [
  on('GET', '/smart-tasks', (desk, { query }) => {
    const ask = (name: string) => query.get(name) ?? ''
    const fits = (wanted: string, value: unknown) => !wanted || wanted === value
    const rows = inOrder(desk, 'smart_task').filter(
      task =>
        task.name.toLowerCase().includes(ask('q').toLowerCase()) &&
        fits(ask('task_type'), task.data.type) &&
        fits(ask('action'), task.data.action) &&
        fits(ask('trigger'), task.data.trigger) &&
        (!ask('staff_id') || staffOf(task).includes(ask('staff_id'))),
    )
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(desk.records, row)), total }
  }),
  on('PUT', '/staff/<id>/public-tasks', ({ records }, { params, body }) => {
    const staff = records.get('staff', params.id)
    checkVersion(body.staff_version, staff.version)
    const tasks = Object.entries(body.task_versions as PlainRecord).map(([id, version]) => {
      const task = records.get('smart_task', id)
      checkVersion(version, task.version)
      if (task.data.type !== 'public') throw refusal(422, '专属任务只属于一位AI员工')
      return task
    })
    for (const task of tasks) linkTask(records, task, staff.id, body.action === 'add')
    return recordView(records, records.save(staff, staff.version, {}))
  }),
  on('GET', '/staff-field-catalog', desk => ({
    items: inOrder(desk, 'field').map(field => recordView(desk.records, field)),
  })),

  on('GET', '/knowledge-spaces/<id>/staff', ({ records }, { params }) =>
    bindingOf(records, records.get('knowledge_space', params.id).id),
  ),
  on('PUT', '/knowledge-spaces/<id>/staff', ({ records }, { params, body }) => {
    const { id } = records.get('knowledge_space', params.id)
    if (body.expected_revision !== bindingOf(records, id).revision) throw refusal(409, '关联已在别处更新，请刷新后重试')
    bindStaff(records, id, body.staff_ids as string[])
    return bindingOf(records, id)
  }),
]
