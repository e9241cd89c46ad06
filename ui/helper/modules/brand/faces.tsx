/*
 * Draws the brand mark, the name and the portraits for a blank conversation and for a
 * conversation's header. Whether a portrait is a fixed picture or the picker depends on the mentor
 * flag in the hero and on the session's preset in the header. Both pickers receive an appearance
 * control from their caller, so a shared control keeps them on the same choice.
 */
import { MENTOR_PRESET } from '#common/agent/names.ts'
import { type Store, useStore } from '../../../kit/store.ts'
import type { SlotProps } from '../../chat/contract.ts'
import type { AppearanceControl } from './appearance.ts'
import { pictures } from './filled-in.ts'
import { AppearancePicker } from './picker.tsx'
import { useTexts } from './texts.ts'

const ADVISER_PRESET = 'morvia-corvane'

export const Mark = ({ size = 28 }: { size?: number }) => (
  <img src={pictures.mark} width={size} height={size} alt="Morvia AI" />
)

export const Name = () => <span className="helper-name">生意帮手</span>

type Faces = { appearance: AppearanceControl }

/** The portrait on a blank conversation. */
export function HeroBrand({ appearance, shown }: Faces & { shown: Store<{ mentor: boolean }> }) {
  const text = useTexts()
  // Subscribes to the flag, so the portrait switches when the open conversation changes while this
  // stays mounted.
  const { mentor } = useStore(shown)
  if (mentor) return <img className="mentor-portrait" src={pictures.mentor} width="104" height="104" alt="Kessa老师" />
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for controls that belong together
    <div className="hero-brand" role="group" aria-label={text('name')}>
      <AppearancePicker appearance={appearance} form="hero" />
      <p>{text('tagline')}</p>
    </div>
  )
}

/** The portrait in a conversation's header. The advisers have fixed ones; only the helper's can be changed. */
export function HeaderAvatar({
  appearance,
  sessionId,
  useSessions,
}: Faces & SlotProps['conversation.session.header.actions']) {
  // A session that isn't in `byId` gives undefined, which matches neither preset and so ends at
  // the picker.
  const preset = useSessions(({ byId }) => byId[sessionId]?.projectionValues.agentPreset)
  if (preset === MENTOR_PRESET)
    return <img className="adviser-avatar" src={pictures.mentor} alt="Kessa老师" title="Kessa老师 · IP 导师" />
  if (preset === ADVISER_PRESET)
    return <img className="adviser-avatar" src={pictures.adviser} alt="Corvane头像" title="Corvane · 生意参谋" />
  return <AppearancePicker appearance={appearance} form="compact" />
}
