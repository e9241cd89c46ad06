/*
 * Holds the dialogs over the remix editor: picking from the library, previewing, transcribing a
 * video, and deciding on a generated script. `RemixDialogs` mounts the one named by `dialog`,
 * while the suggestion dialog is always mounted and opens from the draft. Choices are written to
 * the draft or passed to the remix actions, so what must outlive a dialog isn't kept in its own
 * state. Steps that would discard a script or transcript wait for a confirmation first, and a
 * refusal leaves everything as it was.
 */
import { useEffect, useRef, useState } from 'react'
import type { RemixCandidate } from '#common/creation/remix.ts'
import { askFirst } from '#ui/creation/cloud/ask-first.tsx'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { SourceAudioPreview } from '#ui/creation/pieces/index.ts'
import {
  Button,
  ChoiceDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Failure,
  Field,
  focusWhole,
  LoadingFace,
  MediaCard,
  MediaGrid,
  NativeSelect,
  Textarea,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { RemixAssetThumbnail, useRemixAssetUrl } from './asset-thumbnail.tsx'
import { VIDEOS, withAsset } from './flows/imports.ts'
import {
  isExpired,
  isSilent,
  isTranscriptEdited,
  LONGEST_SCRIPT,
  MOST_MATERIALS,
  type RemixAsset,
  remixAsset,
  replacesOwnScript,
} from './model/draft.ts'
import { remixFailureText } from './model/job.ts'
import { choiceState, isPicture, type LibraryKind, lengthText, libraries } from './model/words.ts'
import { ShotEditor } from './shot-editor.tsx'
import type { RemixView } from './use-remix.ts'

/** The dialog that is open over the editor. */
export type DialogKind =
  | { kind: 'library'; from: LibraryKind }
  | { kind: 'oral' | 'audio' }
  | { kind: 'picture'; asset: RemixAsset }
  | { kind: 'transcript' }
  | { kind: 'shots'; candidate: RemixCandidate }

/**
 * Undefined `dialog` means that none was opened by the user; the suggestion can still show.
 */
type DialogsProps = RemixView & { dialog: DialogKind | undefined; onClose(): void }

/**
 * Mounting by kind gives a dialog fresh local state at each opening. The oral and audio previews
 * read the draft's present asset, whereas 'picture' and 'shots' show the object handed over on
 * opening.
 */
export function RemixDialogs({ dialog, onClose, ...view }: DialogsProps) {
  const { oral, audio } = view.state.draft
  return (
    <>
      {dialog?.kind === 'library' && <LibraryDialog {...view} from={dialog.from} onClose={onClose} />}
      {dialog?.kind === 'oral' && <PreviewDialog kind="oral" asset={oral} onClose={onClose} />}
      {dialog?.kind === 'audio' && <PreviewDialog kind="audio" asset={audio} onClose={onClose} />}
      {dialog?.kind === 'picture' && <PreviewDialog kind="picture" asset={dialog.asset} onClose={onClose} />}
      {dialog?.kind === 'transcript' && <TranscriptDialog {...view} onClose={onClose} />}
      {dialog?.kind === 'shots' && <ShotEditor {...view} candidate={dialog.candidate} onClose={onClose} />}
      <SuggestionDialog {...view} />
    </>
  )
}

/** The user's assets of these kinds, or why they can't be listed. */
function useLibrary(kinds: readonly string[]) {
  // Neither field set means loading; afterwards there is either a list, perhaps empty, or an
  // error.
  const [listed, setListed] = useState<{ assets?: readonly RemixAsset[]; error?: string }>({})
  const [round, setRound] = useState(0)
  // A string is compared by value, so an array with equal contents in a new render doesn't start
  // another request. Kinds 'video' and 'image' become 'video,image' and are split again below, so
  // a kind must not contain a comma.
  const wanted = kinds.join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another round reads it again
  useEffect(() => {
    // Belongs to this run of the effect. The cleanup clears it, so an answer that arrives after a
    // new round, other kinds or unmounting is dropped instead of overwriting newer state.
    let current = true
    // A file that was picked here keeps its local id after the upload, so that it is recognised.
    const listing = cloudApi.assets().then(cloudApi.localizeMedia)
    listing.then(
      all =>
        current && setListed({ assets: all.filter(({ kind }) => wanted.split(',').includes(kind)).map(remixAsset) }),
      error => current && setListed({ error: remixFailureText(error) }),
    )
    return () => {
      current = false
    }
  }, [wanted, round])
  function again() {
    // Clearing first takes the error away and brings back the loading state; the new round then
    // makes the effect run again.
    setListed({})
    setRound(round + 1)
  }
  return { ...listed, again }
}

type LibraryDialogProps = RemixView & { from: LibraryKind; onClose(): void }

/** Adds assets of the user's library. Materials are added one after another; choosing a sound closes the dialog. */
function LibraryDialog({ remix, state, locked, from, onClose }: LibraryDialogProps) {
  const { draft } = state
  const { kinds, text } = libraries[from]
  const { assets, error, again } = useLibrary(kinds)
  // The limit applies to the pool alone, since picking a sound replaces the earlier one instead of
  // adding to a list.
  const isFull = from === 'pool' && draft.materials.length >= MOST_MATERIALS

  function choose(asset: RemixAsset) {
    // Returns before `onClose`, which keeps the dialog open for the next material. The card's
    // state is then worked out again from the updated draft.
    if (from === 'pool') return remix.update(withAsset(draft, asset, 'add'))
    remix.update(from === 'oral' ? { oral: asset } : { audio: asset })
    onClose()
  }
  function content() {
    // The order matters: an error leaves `assets` undefined too, and would otherwise look like
    // endless loading. An empty list is a result of its own.
    if (error !== undefined) return <FailedFace title="素材库暂时无法读取" text={error} onRetry={again} />
    if (!assets) return <LoadingFace />
    if (assets.length === 0) return <EmptyFace title="素材库里还没有合适的素材" text="可以先从本地添加。" />
    return (
      <MediaGrid label="素材库">
        {assets.map(asset => {
          // Serves as both label and state: any text other than '选择' disables the card. Changing
          // that word in `choiceState` requires changing the comparison here.
          const choice = choiceState(asset, from, draft)
          return (
            <MediaCard
              key={asset.id}
              picture={<RemixAssetThumbnail asset={asset} />}
              title={asset.name}
              text={`${choice} · ${lengthText(asset.duration)}`}
              disabled={choice !== '选择' || locked || isFull}
              onClick={() => choose(asset)}
            />
          )
        })}
      </MediaGrid>
    )
  }
  return (
    <ChoiceDialog
      title="从素材库选择"
      text={text}
      note={from === 'pool' && `已添加 ${draft.materials.length} / ${MOST_MATERIALS} 份`}
      cancelLabel="完成"
      onClose={onClose}
    >
      {content()}
    </ChoiceDialog>
  )
}

const texts = {
  oral: '预览口播人物与原声',
  picture: '查看画面素材；生成时不使用辅助视频的音轨',
  audio: '仅试听声音；画面需单独添加到素材池',
}

/**
 * `kind` is the role in which the asset is previewed, not the asset's own kind: a video previewed
 * as 'audio' gets the sound preview without a frame.
 */
type PreviewDialogProps = { kind: keyof typeof texts; asset: RemixAsset | null; onClose(): void }

/** A preview of one of the remix's assets. */
function PreviewDialog({ kind, asset, onClose }: PreviewDialogProps) {
  const { url, error } = useRemixAssetUrl(asset)
  // Set once the image has loaded or the player reports its size; until then the asset's stored
  // size shapes the frame.
  const [own, setOwn] = useState<{ width: number; height: number }>()
  // The defaults cover a null asset as well as missing fields, so the frame is 9 by 16 when no
  // size is known.
  const { name = '声音来源', width = 9, height = 16 } = asset ?? {}

  function medium() {
    // Checked before the kind, so that a failed link gives the same message for sound, pictures
    // and videos.
    if (error) return <Failure title="无法预览" cause={error} />
    if (kind === 'audio') return <SourceAudioPreview source={url} kind={asset?.kind ?? 'audio'} />
    return (
      <div className="remix-preview">
        <AspectFitFrame dimensions={own ?? { width, height }}>
          {isPicture(asset?.kind ?? '') ? (
            url && (
              <img
                src={url}
                alt={asset?.name || '画面素材'}
                onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
                  setOwn({ width: naturalWidth, height: naturalHeight })
                }
              />
            )
          ) : (
            <VideoPlayer label={name} src={url} times onSize={setOwn} />
          )}
        </AspectFitFrame>
      </div>
    )
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="cut" title={name}>
            {name}
          </DialogTitle>
          <DialogDescription>{texts[kind]}</DialogDescription>
        </DialogHeader>
        {medium()}
      </DialogContent>
    </Dialog>
  )
}

/**
 * Undefined means that the video can be transcribed. The same result disables an option, marks its
 * name and explains the chosen source, so the three can't disagree.
 */
const troubleOf = (asset: RemixAsset) => {
  // Tested first: a video that is both silent and expired is reported as silent.
  if (isSilent(asset)) return { mark: ' · 没有音轨', text: '该视频没有可用音轨，请更换视频。' }
  return isExpired(asset) ? { mark: ' · 已过期', text: '视频已过期，请重新添加。' } : undefined
}

const askToReplaceScript = () =>
  askFirst({
    title: '使用这篇文案？',
    text: '将替换当前的朗读文案，替换后不能再取回。',
    confirmLabel: '确认使用',
    cancelLabel: '保留当前文案',
    destructive: true,
  })

/**
 * The wording depends on what would be lost: an edited text, or a request that may still be
 * running.
 */
const askToLeaveTranscript = (isEdited: boolean) =>
  askFirst({
    title: '重新选择视频？',
    text: isEdited
      ? '提取的文案和你的修改会丢失，重新提取会另外计费。'
      : '原视频的文案可能还在提取，放弃后不能再取回，重新提取会另外计费。',
    confirmLabel: '重新选择视频',
    cancelLabel: '保留',
    destructive: true,
  })

/** Transcribes a video into a script for a voice. */
function TranscriptDialog({ remix, state, onClose }: RemixView & { onClose(): void }) {
  const { draft, transcript, working } = state
  // These live in the draft, so closing the dialog doesn't discard them. While there is an intent,
  // the source can't be changed, and the main button queries the earlier request instead of
  // starting one.
  const { transcriptSource: source, transcriptIntent: intent, transcriptText: text = '' } = draft
  const { status, finished } = transcript
  const { assets = [], error } = useLibrary(libraries.oral.kinds)
  // The file input is visually hidden and out of the tab order; the button beside it opens the
  // chooser through this ref.
  const chooser = useRef<HTMLInputElement>(null)
  const busy = working !== null
  const trouble = source && troubleOf(source)
  // The source may be absent from the library's list, for instance while that is loading. Putting
  // it in front gives the select an option for its value; the id check prevents a duplicate.
  const offered = source && !assets.some(({ id }) => id === source.id) ? [source, ...assets] : assets
  // A text of exactly the greatest length is accepted; one more blocks adopting, but editing stays
  // possible so that it can be shortened.
  const isLong = text.length > LONGEST_SCRIPT
  const counter = `${text.length} / ${LONGEST_SCRIPT}${isLong ? ' · 请缩短后采用' : ''}`

  async function adopt() {
    // Refusing returns before the script is touched and leaves the dialog open.
    if (replacesOwnScript(draft, 'transcript') && !(await askToReplaceScript())) return
    remix.adoptTranscript()
    onClose()
  }
  /** `isOver`: no request for a transcript is open. */
  async function leaveTranscript(isOver: boolean, leave: () => void) {
    const isEdited = isTranscriptEdited(draft)
    // Leaves at once only if the request is over and the text unedited. A finished but edited
    // transcript asks, and so does an unfinished one without edits.
    if ((isOver && !isEdited) || (await askToLeaveTranscript(isEdited))) leave()
  }
  function chooseSource(id: string) {
    const asset = offered.find(each => each.id === id)
    // True is right here because the select is disabled while there is an intent; just the edits
    // can still call for a question.
    void leaveTranscript(true, () => remix.chooseTranscriptSource(asset))
  }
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
                onChange={event => chooseSource(event.target.value)}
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
              accept={VIDEOS}
              onChange={event => {
                // Has to be read before the input is reset, because the reset empties its list of
                // files. A cancelled choice gives no file.
                const [file] = event.target.files ?? []
                // Without the reset, choosing the same file again wouldn't fire a change event.
                event.target.value = ''
                if (file) void leaveTranscript(true, () => void remix.importTranscriptSource(file))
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
                onChange={event => remix.update({ transcriptText: event.target.value })}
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
          {intent && (finished || status !== '') && !busy && (
            <Button variant="outline" onClick={() => void leaveTranscript(finished, remix.transcribeOther)}>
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
            <Button disabled={busy || text.trim() === '' || isLong} onClick={() => void adopt()}>
              采用提取文案
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

const askToDropSuggestion = () =>
  askFirst({
    title: '放弃这条文案？',
    text: '放弃后不能再取回，重新生成会另外计费。',
    confirmLabel: '放弃文案',
    cancelLabel: '保留',
    destructive: true,
  })

/**
 * The generated script. It stays in the draft, also over a restart, until the user has decided. The dialog opens by
 * itself, perhaps while the user types: no control in it may have the focus.
 */
function SuggestionDialog({ remix, state }: RemixView) {
  // Drives `open` directly, so the dialog closes when the draft loses the suggestion, not when a
  // button is pressed.
  const { aiSuggestion } = state.draft
  const shown = useLastShown(aiSuggestion)
  async function adopt() {
    // Asks only if adopting would replace a script of the user's own. After a refusal the
    // suggestion stays in the draft, and with it the dialog.
    if (!replacesOwnScript(state.draft, 'suggestion') || (await askToReplaceScript())) remix.answerSuggestion(true)
  }
  async function drop() {
    // Every attempt to close the dialog ends up here. Unless the user confirms, nothing is
    // answered and the dialog remains open.
    if (await askToDropSuggestion()) remix.answerSuggestion(false)
  }
  return (
    <Dialog open={aiSuggestion !== undefined} onOpenChange={() => void drop()}>
      <DialogContent holdsWork unsaved={false} onOpenAutoFocus={focusWhole}>
        <DialogHeader>
          <DialogTitle>文案建议</DialogTitle>
          <DialogDescription>采用后可继续编辑朗读文案。</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <p className="remix-suggestion">{shown}</p>
        </DialogBody>
        <DialogFooter>
          <Button onClick={() => void adopt()}>采用文案</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
