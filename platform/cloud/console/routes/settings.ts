/*
 * Reads and writes two sections of conversation settings, each kept as a single row that a
 * workspace may not have yet. Both routes go through one reader, which stands in defaults and
 * version 0 for an absent row, so the client never sees the difference.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { ConversationSetting, Exclusions, Thresholds } from '#common/console/conversations.ts'
import { checkVersion, type Route } from '../../core/route.ts'
import type { On } from '../console-route.ts'
import { settingDefaults, settingOf } from '../inbox/talks.ts'
import type { Records } from '../store/records.ts'

const sections = ['conversation_rules', 'clue_identify'] as const

/** How conversations are run. Patterns that users write are kept and never run here. */
export const settingRoutes = (on: On): Route[] => {
  const read = (records: Records, section: (typeof sections)[number]) => {
    const row = settingOf(records, section)
    // A client that has only seen defaults sends expected_version 0, which matches here, and its
    // PUT then adds the first row.
    const view = { version: row?.version ?? 0, data: row?.data ?? settingDefaults[section] }
    return { row, view: view as ConversationSetting<Thresholds> | ConversationSetting<Exclusions> }
  }
  return sections.flatMap(section => [
    on('GET', `/settings/${section}`, ({ records }) => read(records, section).view),
    on('PUT', `/settings/${section}`, ({ records }, { body }) => {
      const { row, view } = read(records, section)
      const data = body.data as PlainRecord
      checkVersion(body.expected_version, view.version)
      if (row) records.save(row, row.version, { data })
      else records.add('setting', section, data)
      // Read again, so that the answer carries the version after the write.
      return read(records, section).view
    }),
  ])
}
