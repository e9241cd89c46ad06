/*
 * Lets a user list, create, read and edit creation projects and choose a project's source video.
 * The handlers pass the user's id to each lookup, and every answer goes through projects.view.
 * Changes to an existing project also hand over the version that the client expects, so edits and
 * source changes share one version check in projects.
 */
import { isFilledText, isId, isRecord } from '#common/checks.ts'
import { type Family, refusal, route } from '../core/route.ts'

/** The user's creation projects: names, drafts and source videos. */
export const creationProjectRoutes: Family = ({ projects, assets }) => [
  route({
    method: 'GET',
    path: '/v1/creation/projects',
    handle: ({ user }) => projects.list(user.id).map(projects.view),
  }),
  route({
    method: 'POST',
    path: '/v1/creation/projects',
    handle({ user, body: { id, mode, name } }) {
      // The client chooses the id of a new project, so its form is checked before anything is
      // created.
      if (!isId(id)) throw refusal(422, '项目编号无效')
      return projects.view(projects.create(user.id, { id, mode, name }))
    },
  }),
  route({
    method: 'GET',
    path: '/v1/creation/projects/<id>',
    handle: ({ user, params }) => projects.view(projects.get(user.id, params.id)),
  }),
  route({
    method: 'PUT',
    path: '/v1/creation/projects/<id>',
    handle({ user, params, body: { expected_version, name, draft } }) {
      const project = projects.get(user.id, params.id)
      if (name !== undefined && !isFilledText(name, 200)) throw refusal(422, '请填写项目名称')
      if (draft !== undefined && !isRecord(draft)) throw refusal(422, '项目草稿无效')
      // A field that is left out keeps its stored value, so a body with only a name leaves the
      // draft alone. A null name doesn't count as left out: the check above refuses it.
      const changes = { name: name ?? project.name, draft: draft ?? project.draft }
      return projects.view(projects.edit(project, expected_version, changes))
    },
  }),
  route({
    method: 'POST',
    path: '/v1/creation/projects/<id>/source',
    handle({ user, params, body: { expected_version, asset_id } }) {
      const asset = assets.get(user.id, String(asset_id))
      // A video needs both: a still picture is stored with a duration of 0, and a sound has no
      // width.
      if (!asset.width || !asset.duration) throw refusal(422, '请选择视频素材')
      return projects.view(projects.confirm(projects.get(user.id, params.id), expected_version, asset))
    },
  }),
]
