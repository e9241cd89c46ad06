/*
 * Lets the user choose or import a video, have its speech taken down, correct the text and adopt
 * it. The source and the intent lie in the draft, the text and status in the remix state, so the
 * component itself holds none of the work. While an intent exists the source can't be changed, and
 * the main button asks after the earlier request. Once there is text, that button adopts it
 * instead.
 */
import { useRef } from 'react'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  NativeSelect,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { isExpired, isSilent, LONGEST_SCRIPT, type RemixAsset } from '../model/draft.ts'
import { libraries } from '../model/words.ts'
import type { RemixView } from '../use-remix.ts'
import { useLibrary } from './library-dialog.tsx'

/**
 * Undefined means that the video can be used. `mark` follows its name in the list, `text` stands
 * below the chooser. Silence is tested before expiry, so a video with both troubles is described
 * as silent.
 */
const troubleOf = (asset: RemixAsset) => {
  if (isSilent(asset)) return { mark: ' · 没有音轨', text: '该视频没有可用音轨，请更换视频。' }
  return isExpired(asset) ? { mark: ' · 已过期', text: '视频已过期，请重新添加。' } : undefined
}

/** Takes down what is said in a video, as the words for a voice. */
export function TranscriptDialog({ remix, state, onClose }: RemixView & { onClose(): void }) {
  const { draft, transcript, working } = state
  const { transcriptSource: source, transcriptIntent: intent } = draft
  const { text, status, finished } = transcript
  // Empty while the library loads or after it failed, so the dialog still works with a local video
  // or the source already in the draft.
  const { assets = [], error } = useLibrary(libraries.oral.kinds)
  const chooser = useRef<HTMLInputElement>(null)
  const busy = working !== null
  const trouble = source && troubleOf(source)
  // The select needs an option for its current value, so a source missing from the library is put
  // in front. With assets a and b, source c gives c, a, b, while source a gives just a, b.
  const offered = source && !assets.some(({ id }) => id === source.id) ? [source, ...assets] : assets
  // Counts UTF-16 units, so an emoji takes two or more. A text of exactly LONGEST_SCRIPT still
  // passes.
  const isLong = text.length > LONGEST_SCRIPT
  const counter = `${text.length} / ${LONGEST_SCRIPT}${isLong ? ' · 请缩短后采用' : ''}`

  function adopt() {
    // No text is passed along, because each edit has already gone to `remix.editTranscript` and
    // none is kept here.
    remix.adoptTranscript()
    onClose()
  }
  // A request to close is dropped while work is running, in step with the disabled close buttons.
  return (
    <Dialog open onOpenChange={() => !busy && onClose()}>
      <DialogContent closeDisabled={busy} holdsWork={false}>
        <DialogHeader>
          <DialogTitle>提取视频文案</DialogTitle>
          <DialogDescription>识别视频里说的话，修改后作为朗读文案。</DialogDescription>
        </DialogHeader>
        <DialogBody className="stack">
          <div className="remix-brief">
            <Field label="文案提取视频">
              <NativeSelect
                value={source?.id ?? ''}
                disabled={busy || intent !== undefined}
                onChange={event => remix.chooseTranscriptSource(offered.find(({ id }) => id === event.target.value))}
              >
                <option value="">从素材库选择视频</option>
                {offered.map(asset => (
                  <option key={asset.id} value={asset.id} disabled={troubleOf(asset) !== undefined}>
                    {asset.name}
                    {troubleOf(asset)?.mark}
                  </option>
                ))}
              </NativeSelect>
            </Field>
            <Button variant="outline" disabled={busy || intent !== undefined} onClick={() => chooser.current?.click()}>
              本地添加视频
            </Button>
            <input
              ref={chooser}
              type="file"
              className="only-spoken"
              tabIndex={-1}
              aria-label="选择要提取文案的视频"
              accept="video/*"
              onChange={event => {
                // Taken out before the input is cleared, since clearing also empties its file
                // list.
                const [file] = event.target.files ?? []
                // Without this, choosing the same file again would fire no change event, and a
                // second try with it would do nothing.
                event.target.value = ''
                if (file) void remix.importTranscriptSource(file)
              }}
            />
          </div>
          {trouble && <p className="small trouble">{trouble.text}</p>}
          {text !== '' && (
            <Field label="提取的文案" hint={counter} error={isLong && counter}>
              <Textarea
                rows={8}
                value={text}
                disabled={busy}
                onChange={event => remix.editTranscript(event.target.value)}
              />
            </Field>
          )}
          {(status || error) && (
            <p className={busy ? 'quiet' : 'trouble'} role="status">
              {status || error}
            </p>
          )}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={busy} onClick={onClose}>
            关闭
          </Button>
          {intent && finished && !busy && (
            <Button variant="outline" onClick={remix.transcribeOther}>
              重新选择视频
            </Button>
          )}
          {text === '' ? (
            <Button
              busy={working === 'transcript'}
              disabled={!intent && (!source || trouble !== undefined)}
              onClick={() => void remix.transcribe()}
            >
              {intent ? '查询原提取请求' : '提取文案'}
            </Button>
          ) : (
            <Button disabled={busy || text.trim() === '' || isLong} onClick={adopt}>
              采用提取文案
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
