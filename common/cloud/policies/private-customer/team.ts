import type { Role, TeamOperationAnswer, TeamSettings } from '../../../channels/team.ts'
import type { ConversationSetting, Exclusions, Thresholds } from '../../../console/settings.ts'
import { bare } from '../../allow-list/rows.ts'
import { anything, exactly, like, list, oneOf, only, text, whole } from '../../allow-list/rules.ts'
import { trusted } from '../../answers/shapes.ts'
import { type ConsoleRows, change, either, id, named, once, optionalId, revision, version } from './forms.ts'

const member = {
  name: named(50),
  nickname: text(0, 50),
  role_id: either(oneOf('owner'), id),
  group_id: optionalId,
}
const role = {
  name: named(50),
  data: only({
    conversation: anything,
    customer: anything,
    hidden_fields: anything,
    comments: anything,
    menus: anything,
    field_mode: anything,
  }),
}
const seconds = whole(1, 600)

const readSettings = trusted<TeamSettings>()
const readRole = trusted<Role>()

/** The team, its roles, and how conversations are run. */
export const team = {
  'POST /team/operations': {
    ...once(
      either(
        exactly({ revision, action: oneOf('transfer'), member_id: id }),
        exactly({ revision, action: oneOf('close'), member_id: oneOf('') }),
      ),
    ),
    answer: trusted<TeamOperationAnswer>(),
  },
  'PUT /team/settings': { ...change(exactly({ revision, name: named(30) })), answer: readSettings },
  'PUT /team/assignment': {
    ...change(
      either(
        exactly({ revision, member_id: id, weight: whole(0, 1_000_000) }),
        exactly({ revision, member_id: id, position: whole(1, 1000) }),
      ),
    ),
    answer: readSettings,
  },
  'POST /team/members': once(exactly({ ...member, phone: like(/^1[3-9][0-9]{9}$/) })),
  'PUT /team/members/<id>': change(exactly({ ...member, expected_version: whole(0) }, { phone: oneOf('') })),
  'POST /team/groups': once(exactly({ name: named(50) })),
  'PUT /team/groups/<id>': change(exactly({ name: named(50), expected_version: version })),
  'POST /roles': { ...once(exactly(role)), answer: readRole },
  'PUT /roles/<id>': { ...change(exactly({ ...role, expected_version: version })), answer: readRole },
  'DELETE /roles/<id>?version=<version-number>': bare,

  'PUT /settings/conversation_rules': {
    ...change(
      exactly({
        expected_version: whole(0),
        data: exactly({ first_response_seconds: seconds, subsequent_response_seconds: seconds }),
      }),
    ),
    answer: trusted<ConversationSetting<Thresholds>>(),
  },
  'PUT /settings/clue_identify': {
    ...change(
      exactly({
        expected_version: whole(0),
        data: exactly({ text_list: list(named(1000), 0, 20_000), regex_list: list(named(300), 0, 3) }),
      }),
    ),
    answer: trusted<ConversationSetting<Exclusions>>(),
  },
} as const satisfies ConsoleRows
