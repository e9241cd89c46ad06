/*
 * Describes the requests that connect channel accounts, change their controls and manage their
 * cards. The body checks are built as lists of exact alternatives, of which one must pass, so a
 * field is judged together with the operation, platform or mode it belongs to. Requests that start
 * a revocation, card operation or authorization need an idempotency key; the later queries about
 * them name a key in the path and have no body.
 */
import type {
  ChannelAccount,
  ChannelAccounts,
  ChannelAuthorization,
  ChannelCardContent,
  ChannelCards,
  OperationAnswer,
} from '../../../channels/accounts.ts'
import { sparse, trusted } from '../../answers/shapes.ts'
import { type Check, exactly, flag, list, oneOf, text } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  type ConsoleRows,
  change,
  distinct,
  either,
  id,
  named,
  once,
  search,
  version,
  withParameters,
} from './forms.ts'

/**
 * Ties the type of `value` to the operation: `reception` with a text is refused, because only a
 * flag passes there. The `const` parameters keep the literal name in the resulting type.
 */
const control = <const Name extends string, Rule extends Check>(operation: Name, value: Rule) =>
  exactly({ expected_version: version, operation: oneOf(operation), value })

/**
 * For deletions, which name the card's type but send no definition.
 */
const cardTypes = oneOf('question_card', 'lead_card')
/**
 * One to five questions. Repeated questions pass, unlike repeated fields of a lead card.
 */
const questions = exactly({ guide: named(100), questions: list(named(14), 1, 5) })
const leads = exactly({
  guide: named(100),
  asset_id: id,
  fields: distinct(list(oneOf('name', 'phone', 'city'), 1, 3)),
})
/**
 * Type and definition stay paired here, so a `question_card` can't carry the definition of a lead
 * card.
 */
const definitions = [
  { type: oneOf('question_card'), definition: questions },
  { type: oneOf('lead_card'), definition: leads },
]
/**
 * Only for operations on an existing card. A creation that carries these members is refused, and
 * an update without them is too.
 */
const card = { card_id: id, expected_version: version }

const forms = {
  oauth: exactly({}),
  manual: exactly({
    name: text(0, 50),
    app_key: text(0, 1024),
    app_secret: text(0, 1024),
    token: text(0, 1024),
    encoding_aes_key: text(0, 1024),
  }),
  device: exactly({ province: text(0, 50), city: text(0, 50), device_id: text(0, 200), proxy: text(0, 2048) }),
  association: exactly({ channel_id: id }),
  shop: exactly({ app_id: text(0, 1024), app_secret: text(0, 1024) }),
  scan: exactly({ province: text(0, 50) }),
}
/** How accounts are connected on each platform. Other platforms aren't supported. */
const modes: Record<string, (keyof typeof forms)[]> = {
  ...Object.fromEntries(
    ['douyin', 'xiaohongshu', 'wechat_public', 'wechat_kf', 'wechat_mini', 'kuaishou', 'douyin_local'].map(platform => [
      platform,
      ['oauth'],
    ]),
  ),
  wechat_shop: ['shop'],
  wecom: ['manual', 'scan'],
  wx_video: ['association', 'device'],
  wechat_personal: ['association', 'device'],
}
/**
 * Expands `modes` into one exact check for each allowed pair, 14 in all. `wecom` gives two,
 * `manual` and `scan`, so `wecom` with `oauth` matches none and is refused, as is a platform that
 * isn't listed.
 */
const authorization = either(
  ...Object.entries(modes).flatMap(([platform, allowed]) =>
    allowed.map(mode => exactly({ platform: oneOf(platform), mode: oneOf(mode), form: forms[mode] })),
  ),
)

const controls = either(
  control('remark', text(0, 50)),
  control('reception', flag),
  control(
    'conversation_settings',
    exactly({ create_on: oneOf('enter', 'message'), platform_messages: oneOf('create', 'existing') }),
  ),
)
/**
 * Five alternatives: one deletion, and a creation and an update for each of the two definitions.
 */
const cardOperation = either(
  exactly({ operation: oneOf('delete'), type: cardTypes, ...card }),
  ...definitions.flatMap(content => [
    exactly({ operation: oneOf('create'), ...content }),
    exactly({ operation: oneOf('update'), ...content, ...card }),
  ]),
)

/**
 * Spread after the rule in each row that starts, reads or queries an operation, so these answers
 * keep one type.
 */
const operated = { answer: sparse<OperationAnswer>() }
const authorized = { answer: sparse<ChannelAuthorization>() }

export const channels = {
  'GET /channels': { ...bare, answer: sparse<ChannelAccounts>() },
  'PUT /channels/<id>/controls': { ...change(controls), answer: sparse<ChannelAccount>() },
  'POST /channels/<id>/revocations': { ...once(exactly({ expected_version: version })), ...operated },
  'POST /channels/<id>/revocations/<key>/query': { ...change('none'), ...operated },
  'GET /channels/<id>/cards': {
    ...withParameters({ type: oneOf('question_card', 'lead_card') }, search),
    answer: sparse<ChannelCards>(),
  },
  'GET /channels/<id>/card-definitions/<id>': { ...bare, answer: trusted<ChannelCardContent & { version: number }>() },
  'GET /channels/<id>/card-operations': { ...bare, answer: sparse<{ items: { key: string }[] }>() },
  'GET /channels/<id>/card-operations/<key>': { ...bare, ...operated },
  'POST /channels/<id>/card-operations': { ...once(cardOperation), ...operated },
  'POST /channels/<id>/card-operations/<key>/query': { ...change('none'), ...operated },
  'GET /channel-authorizations/<key>': { ...bare, ...authorized },
  'POST /channel-authorizations': { ...once(authorization), ...authorized },
  'POST /channel-authorizations/<key>/query': { ...change('none'), ...authorized },
} as const satisfies ConsoleRows
