/*
 * Declares which requests for prepared materials, their assets and smart cards are accepted, as a
 * table keyed by method and path pattern. A row spreads the checks of its query or body and, where
 * callers need the response type, an `answer`. Small constants hold the answers and checks that
 * several rows share, and a helper builds the card catalogues that differ just in their card
 * types. `as const` keeps the literal keys for inference, while `satisfies ConsoleRows` checks the
 * table's shape.
 */
import type { CardChannel, PlatformCardCatalogue, SmartCard, SmartCardResources } from '../../../console/cards.ts'
import type { Material, MaterialAsset, MaterialPicture } from '../../../console/materials.ts'
import type { RecordPage } from '../../../console/records.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, like, oneOf, text } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  base64,
  both,
  type ConsoleRows,
  change,
  encoded,
  fileName,
  id,
  once,
  optionalId,
  paging,
  parameters,
  search,
  versions,
  withParameters,
} from './forms.ts'

/**
 * Required both when a picture is uploaded and when it is added from a URL.
 */
const scope = oneOf('enterprise', 'personal')
/**
 * The pattern `jpe?g` admits both jpg and jpeg. Base64 grows content by a third, so a picture of 5
 * MiB, or 5,242,880 bytes, travels as 6,990,508 characters.
 */
const picture = exactly({ filename: fileName('png', 'jpe?g'), content_base64: base64(encoded['5 MiB']), scope })

const asset = { answer: trusted<MaterialAsset>() }
const catalogue = { answer: trusted<PlatformCardCatalogue>() }
/**
 * For catalogues that need a channel and a card type. Each path passes its own types, so
 * `lead_card` is accepted for automations but not for task messages, which list `note_card` and
 * `contact_card`.
 */
const ofChannel = (...types: string[]) => ({
  ...withParameters({ channel_id: id, type: oneOf(...types) }),
  ...catalogue,
})

/** Prepared materials for conversations, and the accounts' cards. */
export const materials = {
  'GET /materials/<tag_group|tag|quick_group|quick_reply|field>': {
    ...parameters({
      ...paging,
      scope: oneOf('enterprise', 'personal'),
      group_id: id,
    }),
    answer: trusted<RecordPage<Material>>(),
  },
  'PUT /materials/<tag_group|tag|quick_group|quick_reply|field>/order': change(exactly({ versions: versions(100) })),

  'GET /material-assets/<id>': { ...bare, answer: trusted<MaterialPicture>() },
  'GET /material-assets/uploads/<key>': { ...bare, ...asset },
  'POST /material-assets': { ...once(picture), ...asset },
  'POST /material-assets/from-url': {
    ...once(exactly({ url: both(text(0, 2048), like(/^https:\/\//)), scope })),
    ...asset,
  },

  'GET /smart-cards': {
    ...parameters({ ...search, ...paging, channel_id: optionalId }),
    answer: trusted<RecordPage<SmartCard>>(),
  },
  'GET /smart-cards/resources': { ...bare, answer: trusted<SmartCardResources>() },
  'GET /channel-cards/resources': { ...bare, answer: trusted<{ items: CardChannel[] }>() },

  'GET /channel-cards': {
    ...withParameters({ channel_id: id, type: oneOf('question_card', 'lead_card', 'appointment_card') }, search),
    ...catalogue,
  },
  'GET /task-note-catalog': { ...withParameters({ channel_id: id }, search), ...catalogue },
  'GET /outreach/card-catalog': { ...withParameters({ channel_id: id }), ...catalogue },
  'GET /smart-cards/card-catalog': ofChannel(
    'lead_card',
    'appointment_card',
    'xhs_lead_card',
    'contact_card',
    'transaction_card',
    'laike_lead_card',
  ),
  'GET /automations/card-catalog': ofChannel(
    'note_card',
    'contact_card',
    'landing_card',
    'xhs_lead_card',
    'transaction_card',
    'question_card',
    'lead_card',
    'appointment_card',
    'laike_lead_card',
  ),
  'GET /staff-card-catalog': ofChannel(
    'smart_card',
    'lead_card',
    'appointment_card',
    'collect_card',
    'transaction_card',
  ),
  'GET /task-message-card-catalog': ofChannel('note_card', 'contact_card'),
} as const satisfies ConsoleRows
