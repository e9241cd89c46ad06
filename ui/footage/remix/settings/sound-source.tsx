import { useRef } from 'react'
import { LabelledSwitch } from '#ui/creation/pieces/index.ts'
import { Button } from '#ui/kit/parts/index.ts'
import type { SettingsProps } from './remix-settings.tsx'
import { SoundSourceCard } from './sound-source-card.tsx'

/** The sound of a video or a file, which the remix keeps. */
export function SoundSource({ remix, state, locked, open }: SettingsProps) {
  const { mode, oral, audio, trim } = state.draft
  const chooser = useRef<HTMLInputElement>(null)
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
        accept={isOral ? 'video/*' : 'audio/*,video/*'}
        disabled={locked}
        onChange={event => {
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
