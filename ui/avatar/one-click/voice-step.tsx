/*
 * Renders the numbered step in which a voice is picked, sampled and given its delivery. The voice,
 * its speed and the design come from the shared workflow state, and changes go back there through
 * update, so the component keeps no copy. The loaded list fills the picker and also decides
 * whether the sample button works: voiceId has to be in it.
 */
import { Play, Volume2 } from 'lucide-react'
import { useEffect } from 'react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useVoiceSample } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { DeliveryPanel } from '../script/index.ts'
import { currentDesign, withDesign } from '../voice/rules.ts'
import { SpeechProfilePicker } from '../voice/speech-profile-picker.tsx'
import { AssetSelect, Step } from './pieces.tsx'

/** Who speaks the copy, in which language and how. */
export function VoiceStep() {
  const { state, update } = useWorkflow()
  const { voiceId, speed } = state
  const library = useCloudAssets('voice')
  // stop doubles as the effect's cleanup, so a sample ends at a change of voice and at unmount. It
  // is a dependency too: if it got a new identity at each render, the next render would cut the
  // sample off.
  const { loading, playing, toggle, stop } = useVoiceSample('试听暂不可用')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sample of a voice ends when another is chosen
  useEffect(() => stop, [voiceId, stop])

  function listen() {
    stop()
    void toggle(voiceId)
  }
  // Capitalised because JSX takes a lower-case name for an HTML tag.
  const Sign = playing ? Volume2 : Play
  return (
    <Step number="01" name="配音">
      <div className="speaker">
        <SpeechProfilePicker />
        <div className="field">
          <span className="beside">选择声音</span>
          <AssetSelect
            library={library}
            what="声音"
            reloadLabel="刷新声音列表"
            whenEmpty="还没有声音，请先到“配音合成”添加。"
            value={voiceId}
            onChange={id => update({ voiceId: id })}
          >
            <Button
              variant="outline"
              disabled={loading !== '' || !library.assets.some(({ id }) => id === voiceId)}
              onClick={listen}
            >
              {loading ? <Spinner /> : <Sign className="icon" />}
              试听
            </Button>
          </AssetSelect>
        </div>
      </div>
      <DeliveryPanel
        design={currentDesign(state)}
        voiceId={voiceId}
        speed={speed}
        onChange={design => update(withDesign(design))}
        onSpeed={rate => update({ speed: rate })}
      />
    </Step>
  )
}
