/*
 * Provides the two ways to give a remix its sound: an existing recording, or a script read by a
 * chosen voice. For a recording, one component serves both spoken videos and audio, picking the
 * draft field, the accepted files and the labels by mode. Files go through `remix.importFiles`,
 * library picks and previews through `open`, and other edits through `remix.update`. For a script,
 * the draft holds text and voice, while a hook plays samples of the voice.
 */
import { Play, Plus, Square, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { LabelledSwitch, NoVoices, useVoiceSample } from '#ui/creation/pieces/index.ts'
import { Button, Field, Input, NativeSelect, Segments, Textarea, Tool } from '#ui/kit/parts/index.ts'
import { RemixAssetThumbnail } from '../asset-thumbnail.tsx'
import { VIDEOS } from '../flows/imports.ts'
import { LONGEST_SCRIPT, type RemixAsset } from '../model/draft.ts'
import { lengthText } from '../model/words.ts'
import type { SettingsProps } from './remix-settings.tsx'

/** Uses the sound of a video or of an audio file. */
export function SoundSource({ remix, state, locked, open }: SettingsProps) {
  // `oral` and `audio` are separate fields, so removing one leaves the other in the draft. That is
  // why audio mode can offer the sound of a spoken video added earlier: the button appears if
  // `audio` is empty and `oral` is set, and puts the same asset into `audio`.
  const { mode, oral, audio, trim } = state.draft
  // Points to the hidden file input. The card opens it through `replace`, both for a first source
  // and for a new one.
  const chooser = useRef<HTMLInputElement>(null)
  // Decides which field the card shows and clears, and which library is opened. Only this mode
  // accepts nothing but videos and offers the trimming switch; the other also takes audio files.
  const isOral = mode === 'oral'
  return (
    <>
      <SoundSourceCard
        asset={isOral ? oral : audio}
        label={isOral ? '添加口播视频' : '添加音频或提取视频声音'}
        disabled={locked}
        replace={() => chooser.current?.click()}
        preview={() => open({ kind: isOral ? 'oral' : 'audio' })}
        remove={() => remix.update(isOral ? { oral: null } : { audio: null })}
      />
      <input
        ref={chooser}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label={isOral ? '选择口播视频' : '选择声音文件'}
        accept={isOral ? VIDEOS : `audio/*,${VIDEOS}`}
        disabled={locked}
        onChange={event => {
          // The spread copies the files while the input still holds them, so the next line can
          // clear it. Clearing in turn makes a second pick of the same file fire a change event
          // again.
          void remix.importFiles([...(event.target.files ?? [])], 'sound')
          event.target.value = ''
        }}
      />
      <div className="remix-ways">
        <Button
          variant="outline"
          size="sm"
          disabled={locked}
          onClick={() => open({ kind: 'library', from: isOral ? 'oral' : 'audio' })}
        >
          从素材库选择声音来源
        </Button>
        {!isOral && !audio && oral && (
          <Button variant="outline" size="sm" disabled={locked} onClick={() => remix.update({ audio: oral })}>
            使用已添加口播视频的声音
          </Button>
        )}
      </div>
      {isOral ? (
        <LabelledSwitch
          label="智能精剪"
          description="去除停顿及明确的重复句、孤立语气词，保留音画同步"
          checked={trim}
          disabled={locked}
          onCheckedChange={next => remix.update({ trim: next })}
        />
      ) : (
        <p className="small quiet">声音源视频的画面如需使用，可另加到画面素材中。</p>
      )}
    </>
  )
}

/**
 * The card knows nothing of modes: its parent picks the asset and the label, and the callbacks act
 * on the matching draft field.
 */
type SoundSourceCardProps = {
  asset: RemixAsset | null
  label: string
  /**
   * Locks the buttons that change the source. The preview ignores it, as it changes nothing.
   */
  disabled: boolean
  replace(): void
  preview(): void
  remove(): void
}

/** The source of the sound, or the button that adds one. */
function SoundSourceCard({ asset, label, disabled, replace, preview, remove }: SoundSourceCardProps) {
  // Without an asset there is nothing to preview or remove, so a single upload button stands in
  // for the card and calls `replace`.
  if (!asset)
    return (
      <button type="button" className="upload" disabled={disabled} onClick={replace}>
        <Plus className="icon" />
        <b>{label}</b>
      </button>
    )
  return (
    <div className="remix-medium">
      <button type="button" aria-label="预览声音来源" onClick={preview}>
        <RemixAssetThumbnail asset={asset} />
      </button>
      <div className="words">
        <small className="quiet">{label}</small>
        <p className="cut" title={asset.name}>
          {asset.name}
        </p>
        <small className="quiet">{lengthText(asset.duration)}</small>
      </div>
      <Button variant="outline" size="sm" disabled={disabled} onClick={replace}>
        替换
      </Button>
      <Tool label="移除声音来源" disabled={disabled} onClick={remove}>
        <X className="icon" />
      </Tool>
    </div>
  )
}

/** The script that a chosen voice reads. */
export function ScriptInput({ remix, state, locked, open }: SettingsProps) {
  // While `working` is 'script' the generate button shows as busy. It is disabled if there are no
  // materials to write about, unless `aiIntent` marks an earlier request that can still be looked
  // up.
  const { draft, working } = state
  // The script may grow past `LONGEST_SCRIPT`: the field then shows an error but keeps the text,
  // so nothing typed or pasted is lost. At exactly the limit there is no error yet.
  const { script, scriptTab, brief, voiceId, materials, aiIntent, transcriptSource, oral } = draft
  // Supplies the options of the voice select. The whole result is also spread into `NoVoices`, so
  // that component sees the same assets and error as the select.
  const voices = useCloudAssets('voice')
  const sample = useVoiceSample()
  // The effect needs a stable function, not the `sample` object. As the effect returns `stop`
  // instead of calling it, the sample ends when the voice changes or the component goes away, and
  // not when the effect first runs.
  const { stop } = sample
  // biome-ignore lint/correctness/useExhaustiveDependencies: choosing another voice stops the sample
  useEffect(() => stop, [voiceId, stop])
  // Compares with the voice now chosen, so the button shows the stop icon only for that voice;
  // with no voice chosen it is false whatever `playing` holds.
  const isHeard = sample.playing === voiceId && voiceId !== ''

  function extract() {
    // Only a missing source is filled in, so a video that was picked for the transcript before is
    // not overwritten by the spoken one.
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
      <NoVoices {...voices} />
      {voices.error && (
        <p className="small trouble" role="alert">
          {voices.error}
        </p>
      )}
    </>
  )
}
