import { LEAD_CARD_TYPES, type PreviewCard } from '#common/staff/preview.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { NativeSelect } from '#ui/kit/parts/index.ts'

type LeadCardSelectProps = { value: PreviewCard; onChange(value: PreviewCard): void }

/** Which card the staff member sends when it asks for a number. */
export const LeadCardSelect = ({ value, onChange }: LeadCardSelectProps) => (
  <NativeSelect aria-label="卡片信息" value={value} onChange={event => onChange(event.target.value as PreviewCard)}>
    <Options first="请选择获线时要发送的卡片" options={LEAD_CARD_TYPES} />
  </NativeSelect>
)
