/*
 * Accepts requests that read or change the team, its members and roles, and two settings of
 * conversations. Changes to the team's name, assignment and operations carry its `revision`, while
 * roles, members and settings carry an `expected_version` when they are edited. Creations and team
 * operations go through `once`, edits through `change`. Where a request has two forms, as with a
 * weight or a position in the assignment, `either` takes one complete form.
 */
import type {
  PermissionMenu,
  Role,
  RoleData,
  RoleDataScope,
  RolesAnswer,
  TeamMemberPage,
  TeamOperationAnswer,
  TeamSettings,
} from '../../../channels/team.ts'
import type { ConversationSetting, Exclusions, Thresholds } from '../../../console/conversations.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, like, list, oneOf, only, text, unchecked, whole } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  type ConsoleRows,
  change,
  either,
  id,
  named,
  once,
  optionalId,
  paging,
  parameters,
  revision,
  search,
  version,
} from './forms.ts'

/**
 * Adding and editing a member both send these. `role_id` takes the word `owner` besides an id. The
 * phone is left out because the rows treat it differently: adding requires it, editing makes it
 * optional.
 */
const member = {
  name: named(50),
  nickname: text(0, 50),
  role_id: either(oneOf('owner'), id),
  group_id: optionalId,
}
const scope = unchecked<RoleDataScope>()
/**
 * Creating and editing a role share these members, and editing adds the expected version. Types
 * such as `RoleData['comments']` are looked up from the role's own type, so a change there reaches
 * this body when compiling.
 */
const role = {
  name: named(50),
  data: only({
    conversation: scope,
    customer: scope,
    hidden_fields: unchecked<readonly string[]>(),
    comments: unchecked<RoleData['comments']>(),
    menus: unchecked<readonly PermissionMenu[]>(),
    field_mode: unchecked<RoleData['field_mode']>(),
  }),
}
/**
 * Bounds both response thresholds to between one second and ten minutes. Zero fails, so it can't
 * be used to switch a threshold off.
 */
const seconds = whole(1, 600)

const settings = { answer: trusted<TeamSettings>() }
/**
 * Starting an operation and looking it up by key give the same type, so one handler can follow it
 * through.
 */
const operation = { answer: trusted<TeamOperationAnswer>() }
const stored = { answer: trusted<Role>() }
/**
 * Reading and saving the thresholds share this answer, as the two exclusion rows do with theirs.
 */
const thresholds = { answer: trusted<ConversationSetting<Thresholds>>() }
const exclusions = { answer: trusted<ConversationSetting<Exclusions>>() }

/** The team, its roles, and the settings of conversations. */
export const team = {
  'GET /team/settings': { ...bare, ...settings },
  'PUT /team/settings': { ...change(exactly({ revision, name: named(30) })), ...settings },
  'PUT /team/assignment': {
    ...change(
      either(
        exactly({ revision, member_id: id, weight: whole(0, 1_000_000) }),
        exactly({ revision, member_id: id, position: whole(1, 1000) }),
      ),
    ),
    ...settings,
  },
  'POST /team/operations': {
    ...once(
      either(
        exactly({ revision, action: oneOf('transfer'), member_id: id }),
        exactly({ revision, action: oneOf('close'), member_id: oneOf('') }),
      ),
    ),
    ...operation,
  },
  'GET /team/operations/<key>': { ...bare, ...operation },

  'GET /team/members': {
    ...parameters({ ...search, ...paging, group_id: either(oneOf('ungrouped'), id) }),
    answer: trusted<TeamMemberPage>(),
  },
  'POST /team/members': once(exactly({ ...member, phone: like(/^1[3-9][0-9]{9}$/) })),
  'PUT /team/members/<id>': change(exactly({ ...member, expected_version: whole(0) }, { phone: oneOf('') })),
  'POST /team/groups': once(exactly({ name: named(50) })),

  'GET /roles': { ...bare, answer: trusted<RolesAnswer>() },
  'POST /roles': { ...once(exactly(role)), ...stored },
  'PUT /roles/<id>': { ...change(exactly({ ...role, expected_version: version })), ...stored },

  'GET /settings/conversation_rules': { ...bare, ...thresholds },
  'PUT /settings/conversation_rules': {
    ...change(
      exactly({
        expected_version: whole(0),
        data: exactly({ first_response_seconds: seconds, subsequent_response_seconds: seconds }),
      }),
    ),
    ...thresholds,
  },
  'GET /settings/clue_identify': { ...bare, ...exclusions },
  'PUT /settings/clue_identify': {
    ...change(
      exactly({
        expected_version: whole(0),
        data: exactly({ text_list: list(named(1000), 0, 20_000), regex_list: list(named(300), 0, 3) }),
      }),
    ),
    ...exclusions,
  },
} as const satisfies ConsoleRows
