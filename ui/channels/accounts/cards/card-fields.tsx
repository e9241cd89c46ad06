/*
 * Turns a stored card into an editable draft, draws its inputs and turns the draft back into the
 * content to send. One draft holds the fields of both card types, and the chosen type decides
 * which are shown, checked and sent. CardFields keeps no state: it reads the draft's value and
 * reports each edit as a partial change. contentOf checks nothing, so isComplete has to be asked
 * first.
 */
import { Plus } from 'lucide-react'
import {
  CHANNEL_CARD_TYPE_LABELS,
  type ChannelCardContent,
  type ChannelCardType,
  LEAD_FIELDS,
  type LeadField,
} from '#common/channels/accounts.ts'
import type { RecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { MaterialImageField } from '#ui/console/shared/files/material-image-field.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, Checkbox, Field, Input, NativeSelect, Textarea } from '#ui/kit/parts/index.ts'

/**
 * Limits adding only: the add button disappears at five, while a longer stored list would still be
 * shown in full.
 */
const MOST_QUESTIONS = 5
const GUIDE_LENGTH = 100
/**
 * Both the input's limit and the counter count UTF-16 units, so a single emoji can use up two of
 * the 14.
 */
const QUESTION_LENGTH = 14

/** The form's contents for both types of card. Only those of the chosen type are saved. */
type CardDraft = {
  type: ChannelCardType
  guide: string
  questions: readonly string[]
  /**
   * An empty string means that no image has been chosen.
   */
  asset_id: string
  fields: readonly LeadField[]
}

/** A card as stored on the platform. */
export type StoredCard = ChannelCardContent & { id: string; version: number }

/**
 * Shared by every new draft, so it must never be changed in place; edits build new arrays instead.
 * The single empty question gives a new card one input to start with.
 */
const empty: CardDraft = { type: 'question_card', guide: '', questions: [''], asset_id: '', fields: [] }

/**
 * Defaults come first and the stored definition overrides them. A card with an image and lead
 * fields has no questions of its own, so it keeps [''] and no draft field is ever undefined.
 */
export const draftOf = (card: StoredCard | null): CardDraft =>
  card ? { ...empty, type: card.type, ...card.definition } : empty

/**
 * Drops what was entered for the other type: questions typed before switching remain in the draft
 * but aren't sent.
 */
export const contentOf = ({ type, guide, questions, asset_id, fields }: CardDraft): ChannelCardContent =>
  type === 'question_card'
    ? { type, definition: { guide, questions } }
    : { type, definition: { guide, asset_id, fields } }

/**
 * Text of spaces alone counts as missing, so the questions ['Price?', ' '] are incomplete.
 * Trimming serves this test only; the text is sent as typed.
 */
export function isComplete({ type, guide, questions, asset_id, fields }: CardDraft): boolean {
  if (!guide.trim()) return false
  return type === 'question_card'
    ? questions.length > 0 && questions.every(question => question.trim())
    : asset_id !== '' && fields.length > 0
}

type CardFieldsProps = {
  draft: RecordDraft<StoredCard, CardDraft>
  disabled: boolean
  /**
   * Tells the parent whether the image field is busy, so that it can hold back saving.
   */
  onImageBusy(busy: boolean): void
}

export function CardFields({ draft, disabled, onImageBusy }: CardFieldsProps) {
  // `base` is null for a new card only, and the type can be chosen only then.
  const { value, base, change } = draft
  const { type, guide, questions, asset_id, fields } = value
  // Ticking a lead field appends it, so `fields` follows the order of ticking, not of the labels.
  // Deleting is offered only above one question, so the list can't be emptied here.
  return (
    <fieldset className="stack" disabled={disabled}>
      <Field label="卡片类型*">
        <NativeSelect
          value={type}
          disabled={base !== null}
          onChange={event => change({ type: event.target.value as ChannelCardType })}
        >
          <Options options={Object.entries(CHANNEL_CARD_TYPE_LABELS)} />
        </NativeSelect>
      </Field>
      <h3>内容*</h3>
      <Field label="引导语*" hint={`${guide.length}/${GUIDE_LENGTH}`}>
        <Textarea
          placeholder="请输入引导语"
          maxLength={GUIDE_LENGTH}
          value={guide}
          onChange={event => change({ guide: event.target.value })}
        />
      </Field>
      {type === 'question_card' ? (
        <>
          {questions.map((question, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: questions are told apart by their place alone
            <Field key={place} label={`问题${place + 1}*`} hint={`${question.length} / ${QUESTION_LENGTH}`}>
              <div className="beside">
                <Input
                  placeholder="请输入问题"
                  maxLength={QUESTION_LENGTH}
                  value={question}
                  onChange={event => change({ questions: questions.with(place, event.target.value) })}
                />
                {questions.length > 1 && (
                  <Button
                    variant="ghost"
                    size="sm"
                    onClick={() => change({ questions: questions.toSpliced(place, 1) })}
                  >
                    删除
                  </Button>
                )}
              </div>
            </Field>
          ))}
          {questions.length < MOST_QUESTIONS && (
            <Button
              variant="outline"
              size="sm"
              className="start"
              onClick={() => change({ questions: [...questions, ''] })}
            >
              <Plus className="icon" />
              添加问题
            </Button>
          )}
        </>
      ) : (
        <>
          <fieldset className="field">
            <legend>封面图片*</legend>
            <MaterialImageField
              id={asset_id}
              scope="enterprise"
              disabled={disabled}
              onChange={asset_id => change({ asset_id })}
              onBusy={onImageBusy}
            />
          </fieldset>
          <fieldset className="field">
            <legend>留资内容*</legend>
            <div className="beside lead-fields">
              {(Object.entries(LEAD_FIELDS) as [LeadField, string][]).map(([field, label]) => (
                <Checkbox
                  key={field}
                  label={label}
                  checked={fields.includes(field)}
                  onChange={checked =>
                    change({ fields: checked ? [...fields, field] : fields.filter(each => each !== field) })
                  }
                />
              ))}
            </div>
          </fieldset>
        </>
      )}
    </fieldset>
  )
}
