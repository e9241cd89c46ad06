import type { PlainRecord } from '#common/checks.ts'
import type { Section, SectionData } from '#common/console/settings.ts'
import { checkVersion, type Route } from '../../core/route.ts'
import { settingDefaults, settingOf } from '../inbox/talks.ts'
import type { On } from '../on.ts'
import type { Records } from '../store/records.ts'

const sections = ['conversation_rules', 'clue_identify'] as const

/** How conversations are run. Patterns that users write are kept and never run here. */
export const settingRoutes = (on: On): Route[] => {
  const read = (records: Records, section: Section) => {
    const row = settingOf(records, section)
    const data = (row?.data ?? settingDefaults[section]) as SectionData[Section]
    return { row, view: { version: row?.version ?? 0, data } }
  }
  return [
    on('GET', '/settings/<section>', ({ records }, { params }) => read(records, params.section as Section).view),
    ...sections.map(section =>
      on('PUT', `/settings/${section}`, ({ records }, { body }) => {
        const { row, view } = read(records, section)
        const data = body.data as PlainRecord
        checkVersion(body.expected_version, view.version)
        if (row) records.save(row, row.version, { data })
        else records.add('setting', section, data)
        return read(records, section).view
      }),
    ),
  ]
}
