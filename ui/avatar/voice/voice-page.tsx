/*
 * Puts the voice step together: script editor, voice list, delivery settings, speed and output
 * panel. All of them read the one workflow state, and their changes go back through `update`,
 * mostly shaped by the helpers in the rules. The page itself holds what several parts share,
 * namely the sample player, the voice library and the current text selection.
 */
import { useRef, useState } from 'react'
import type { TextRange } from '#common/creation/voice.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { speechProfileIssue } from '#ui/creation/model/voice/profiles.ts'
import { useVoiceSample, WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/index.ts'
import { useSpeechCapabilities } from '#ui/creation/workspace/speech-capabilities.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Slider } from '#ui/kit/parts/index.ts'
import { AnnotatedScriptEditor, DeliveryPanel } from '../script/index.ts'
import { VoiceCreationDialog } from './creation/voice-creation-dialog.tsx'
import { OutputPanel } from './output-panel.tsx'
import { currentDesign, whatIsLacking, withDesign, withScript } from './rules.ts'
import { VoiceList } from './voice-list.tsx'
import './voice-page.css'

/** The voice step: the copy with its marks, who speaks it and how, and the dubbing. */
export function VoicePage() {
  const { state, update, voiceSync } = useWorkflow()
  const speech = useSpeechCapabilities().state
  const library = useCloudAssets('voice')
  // One player for the whole page: the list starts samples with it, and the output panel gets its
  // `stop` so that two sounds don't overlap.
  const sample = useVoiceSample()
  const [adding, setAdding] = useState(false)
  // A ref, because nothing on the page is drawn from the selection. As state it would render the
  // whole page at every move of the cursor; the output panel asks for it when a preview is
  // ordered.
  const selection = useRef<TextRange>(undefined)
  const { copy, voiceId, speechProfile, speed } = state
  // Derived at each render and not stored, so a draft that has only an emotion also gives the
  // editor and the delivery panel a full design.
  const design = currentDesign(state)
  const setSpeed = (rate: number) => update({ speed: rate })

  // Script edits use the updater form because `withScript` builds on the previous design and
  // raises its `text_revision`; starting from an older render could drop a change. A language
  // problem or a lacking text or voice blocks new orders in the output panel. A voice that was
  // just added becomes the chosen one at once.
  return (
    <WorkflowPage>
      <WorkflowPageHeader title="配音合成" />
      {voiceSync.message && (
        <div className="sheet voice-sync beside" role="status">
          {voiceSync.message}
          <Button variant="outline" size="sm" className="push" onClick={() => void voiceSync.read()}>
            读取云端
          </Button>
          <Button variant="outline" size="sm" onClick={() => void voiceSync.keep()}>
            同步当前
          </Button>
        </div>
      )}
      <div className="voice-step">
        <AnnotatedScriptEditor
          text={copy}
          annotations={design.annotations}
          speechProfile={speechProfile}
          onChange={(text, annotations) => update(before => withScript(before, text, annotations))}
          onSelection={range => {
            selection.current = range
          }}
        />
        <section className="sheet voice-settings" aria-label="声音设置">
          <VoiceList library={library} sample={sample} onAdd={() => setAdding(true)} />
          <div className="scrolls">
            <DeliveryPanel
              design={design}
              voiceId={voiceId}
              speed={speed}
              onChange={next => update(withDesign(next))}
              onSpeed={setSpeed}
            />
          </div>
          <div className="voice-speed">
            <div className="beside">
              <h2 id="voice-speed">语速</h2>
              <b className="push">{speed.toFixed(1)}×</b>
            </div>
            <Slider aria-labelledby="voice-speed" min={0.5} max={2} step={0.1} value={speed} onChange={setSpeed} />
            <div className="beside small quiet">
              <span>0.5× 慢</span>
              <span className="push">2.0× 快</span>
            </div>
          </div>
        </section>
        <OutputPanel
          voices={library.assets}
          blocked={speechProfileIssue(speech, speechProfile) !== '' || whatIsLacking(state) !== ''}
          selection={() => selection.current}
          onSound={sample.stop}
        />
      </div>
      <VoiceCreationDialog open={adding} onOpenChange={setAdding} onSaved={({ id }) => update({ voiceId: id })} />
    </WorkflowPage>
  )
}
