/*
 * Adds documents to knowledge spaces, hands them out again and switches learning from notes per
 * channel. A document is a record that points to a separately stored file by asset_id, so adding
 * one stores the file first and a download goes from the record to the file. The learning settings
 * are read and written as a whole under one version.
 */
import { checkVersion, type Route } from '../../core/route.ts'
import type { On } from '../console-route.ts'
import { learningOf, setLearning } from '../staff/learning.ts'
import type { Files } from '../store/files.ts'
import { recordView } from '../store/kinds.ts'

/** What staff answer from beside their own texts: documents in spaces, and what is learnt from notes. */
export const knowledgeRoutes = (on: On, files: Files): Route[] => [
  on(
    'POST',
    '/knowledge-spaces/<id>/documents',
    ({ workspace, records, userId }, { params, body }) => {
      const { id: space_id } = records.get('knowledge_space', params.id)
      // media_type comes after the spread so that it wins over a value in the body.
      const { id: asset_id, name, size: bytes } = files.file(workspace, { ...body, media_type: 'file' })
      return recordView(
        records,
        records.add('knowledge_document', name, { space_id, asset_id, bytes }, { owner: userId }),
      )
    },
    { create: true },
  ),
  on('GET', '/knowledge-documents/<id>/download', ({ workspace, records }, { params }) => {
    // The download is named after the record, while its bytes and hash come from the stored file.
    const { name, data } = records.get('knowledge_document', params.id)
    const file = files.whole(workspace, String(data.asset_id))
    return { filename: name, content_base64: file.content_base64, sha256: file.data.sha256 }
  }),

  on('GET', '/reference-learning', ({ records }) => learningOf(records).view),
  on('PUT', '/reference-learning', (desk, { body }) => {
    // The version is checked before anything is set, and the view is read anew afterwards for its
    // current version.
    checkVersion(body.expected_version, learningOf(desk.records).view.version)
    setLearning(desk, body.items as { channel_id: string; enabled: boolean }[])
    return learningOf(desk.records).view
  }),
]
