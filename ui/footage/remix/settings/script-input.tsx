/*
 * Lets the user write, generate or extract a script and choose the voice that reads it. The text,
 * the tab, the brief and the voice all live in the shared draft, so each keystroke goes through
 * `remix.update` and returns as a prop. Generation is left to `remix.writeScript` and extraction
 * to a dialog; only the playing of voice samples is handled here, by a hook.
 */
import { Play, Square } from 'lucide-react'
import { useEffect } from 'react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useVoiceSample } from '#ui/creation/pieces/index.ts'
import { Button, Field, Input, NativeSelect, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { LONGEST_SCRIPT } from '../model/draft.ts'
import type { SettingsProps } from './remix-settings.tsx'

/** The words that a chosen voice reads. */
export function ScriptInput({ remix, state, locked, open }: SettingsProps) {
  const { draft, working } = state
  // A script beyond `LONGEST_SCRIPT` is not cut, only marked as an error. Its length is counted in
  // UTF-16 units, so an emoji such as 😀 adds 2. With `aiIntent` set, the generate button looks up
  // the earlier request and works even without materials.
  const { script, scriptTab, brief, voiceId, materials, aiIntent, transcriptSource, oral } = draft
  const voices = useCloudAssets('voice')
  const sample = useVoiceSample()
  // Taken out of `sample` so that the effect depends on this function alone. The effect does
  // nothing on mount but returns `stop` as its cleanup, which runs when the voice changes and when
  // the component unmounts. A `stop` with a new identity on each render would cut the sample off
  // on each render.
  const { stop } = sample
  // biome-ignore lint/correctness/useExhaustiveDependencies: another voice was chosen, so this one needn't be heard on.
  useEffect(() => stop, [voiceId, stop])
  // The second test keeps the button from showing as pressed while no voice is chosen.
  const isHeard = sample.playing === voiceId && voiceId !== ''

  // Fills in the spoken video as the transcript source only if none was set, so an earlier choice
  // is kept. The dialog opens in either case, even with no source at all.
  function extract() {
    if (!transcriptSource && oral) remix.update({ transcriptSource: oral })
    open({ kind: 'transcript' })
  }
  return (
    <>
      <div className="remix-ways">
        <Segments
          label="文案怎么写"
          value={scriptTab}
          options={[
            { value: 'manual', label: '手动输入', disabled: locked },
            { value: 'ai', label: 'AI 帮我写', disabled: locked },
          ]}
          onChange={tab => remix.update({ scriptTab: tab })}
        />
        <Button variant="outline" size="sm" disabled={locked} onClick={extract}>
          提取视频文案
        </Button>
      </div>
      {scriptTab === 'ai' && (
        <div className="remix-brief">
          <Field label="想重点讲什么（选填）">
            <Input
              value={brief}
              placeholder="结合素材和已保存的上下文生成文案"
              disabled={locked}
              onChange={event => remix.update({ brief: event.target.value })}
            />
          </Field>
          <Button
            variant="secondary"
            busy={working === 'script'}
            disabled={locked || (materials.length === 0 && !aiIntent)}
            onClick={() => void remix.writeScript()}
          >
            {aiIntent ? '查询原文案请求' : '生成文案'}
          </Button>
        </div>
      )}
      <Field
        label="朗读文案"
        hint={`${script.length} / ${LONGEST_SCRIPT}`}
        error={script.length > LONGEST_SCRIPT && `${script.length} / ${LONGEST_SCRIPT}`}
      >
        <Textarea
          rows={6}
          value={script}
          placeholder="输入要朗读的文案，或点击 AI 帮我写"
          disabled={locked}
          onChange={event => remix.update({ script: event.target.value })}
        />
      </Field>
      <div className="remix-brief">
        <Field label="配音声音">
          <NativeSelect
            value={voiceId}
            disabled={locked}
            onChange={event => remix.update({ voiceId: event.target.value })}
          >
            <option value="">选择声音</option>
            {voices.assets.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </NativeSelect>
        </Field>
        <Button
          variant="outline"
          busy={sample.loading !== ''}
          disabled={!voiceId}
          aria-pressed={isHeard}
          onClick={() => void sample.toggle(voiceId)}
        >
          {isHeard ? <Square className="icon" /> : <Play className="icon" />}
          试听
        </Button>
      </div>
      {voices.error && (
        <p className="small trouble" role="alert">
          {voices.error}
        </p>
      )}
    </>
  )
}
