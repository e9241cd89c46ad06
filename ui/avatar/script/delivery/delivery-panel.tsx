import { ChevronDown } from 'lucide-react'
import { useEffect, useState } from 'react'
import { emotionFiles, type VoiceDelivery, type VoiceDesign } from '#common/creation/voice.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { finalVoiceDesign } from '#ui/creation/model/voice/design.ts'
import { Choices } from '#ui/kit/parts/index.ts'
import { DeliveryDetails } from './delivery-details.tsx'
import { emotionLabel } from './emotion-label.ts'
import { ExpressionSaver } from './expression-saver.tsx'
import { PronunciationList } from './pronunciation-list.tsx'
import { hasTranscript, type ReferenceState } from './rules.ts'

export type DeliveryPanelProps = {
  design: VoiceDesign
  /** The chosen voice; empty without one. */
  voiceId: string
  /** The speaking rate, which is saved with an expression. */
  speed: number
  onChange(design: VoiceDesign): void
  onSpeed(speed: number): void
}

/** How the chosen voice speaks the copy. */
export function DeliveryPanel({ design: given, voiceId, speed, onChange }: DeliveryPanelProps) {
  const design = finalVoiceDesign(given)
  const { emotion, reference_style: asRecorded } = design.delivery
  const reference = useReference(voiceId)
  const change = (delivery: Partial<VoiceDelivery>) =>
    onChange({ ...design, delivery: { ...design.delivery, ...delivery } })

  return (
    <section className="stack delivery" aria-label="声音表达">
      <h2>声音情绪</h2>
      <Choices
        label="声音情绪"
        value={asRecorded ? undefined : emotion}
        options={emotionFiles.map(file => ({ value: file, label: emotionLabel(file) }))}
        onChange={file => change({ emotion: file, reference_style: false })}
      />
      {asRecorded && <p className="small quiet">当前使用参考录音表达，点击情绪可切换为自选表达。</p>}
      <details className="more">
        <summary>
          更多声音调整
          <ChevronDown className="icon" />
        </summary>
        <div className="stack">
          <DeliveryDetails design={design} reference={reference} onChange={onChange} onDelivery={change} />
          <div className="beside">
            <PronunciationList />
            <ExpressionSaver design={design} voiceId={voiceId} speed={speed} />
          </div>
        </div>
      </details>
    </section>
  )
}

/** Whether the voice can speak as its recording does. */
function useReference(voiceId: string): ReferenceState {
  const [known, setKnown] = useState({ voiceId: '', isUsable: false })
  useEffect(() => {
    if (!voiceId) return
    let isWanted = true
    const tell = (isUsable: boolean) => isWanted && setKnown({ voiceId, isUsable })
    voiceApi.reference(voiceId).then(
      asset => tell(hasTranscript(asset)),
      () => tell(false),
    )
    return () => {
      isWanted = false
      setKnown({ voiceId: '', isUsable: false })
    }
  }, [voiceId])
  if (!voiceId) return 'no-voice'
  if (known.voiceId !== voiceId) return 'reading'
  return known.isUsable ? 'usable' : 'missing'
}
