import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { breakHeartfeltLines, HEARTFELT_PROMPT_START, heartfeltPrompt } from '#common/heartfelt/lines.ts'
import type { HeartfeltCatalog, HeartfeltEvidence, HeartfeltOptions } from '#common/heartfelt/options.ts'
import { type OpenRequest, PROJECT_LEFT, type TextWork } from '#ui/copy/requests/index.ts'
import type { HeartfeltDraft } from '../use-heartfelt-draft.ts'

function verificationOf(sources: NonNullable<HeartfeltEvidence['sources']>): string {
  const isUnchecked = sources.some(source => source.source_kind === 'video_transcript' && !source.subtitle_verified)
  return isUnchecked ? '原视频工具全文转写，尚未人工逐句校订' : sources[0]?.verification || '已核对原视频字幕'
}

/** Puts a copy of the library into the draft, with matching music unless the user has chosen some. */
export function withLibraryCopy(
  draft: HeartfeltOptions,
  { id, version, author, source_url, clean_script, transcript }: LibraryItem,
  { category, music = [], sources = [] }: HeartfeltEvidence,
  { recommendations }: HeartfeltCatalog,
): HeartfeltOptions {
  const tune = draft.musicManual ? undefined : (music[0] ?? recommendations[category]?.[0])
  const heard = sources.flatMap(source => source.music_references ?? [])
  return {
    ...draft,
    category,
    text: clean_script || transcript || '',
    confirmedText: '',
    sourceItemId: id,
    sourceVersion: String(version),
    sourceAuthor: author ?? '',
    sourceUrl: source_url ?? '',
    musicSourceNote: heard.map(({ title }) => `${title}（版本待核实）`).join('、'),
    verification: verificationOf(sources),
    ...(tune && { musicId: tune.id, music_start: tune.music_start }),
  }
}

/** Restores an earlier copy with its music, so that a video made of both is current again. */
export function withCopyOf(draft: HeartfeltOptions, earlier: HeartfeltOptions): HeartfeltOptions {
  const { text, confirmedText, category, musicSourceNote, verification, musicId, music_start } = earlier
  const { sourceItemId, sourceVersion, sourceAuthor, sourceUrl } = earlier
  return {
    ...draft,
    text,
    confirmedText,
    category,
    musicSourceNote,
    verification,
    sourceItemId,
    sourceVersion,
    sourceAuthor,
    sourceUrl,
    ...(!draft.musicManual && { musicId, music_start }),
  }
}

/** `rewrite` shortens the draft's text, `copy` writes a new one on a topic. */
export type WritingKind = 'rewrite' | 'copy'

type Needs = Pick<TextWork, 'write' | 'flush'> & {
  save: HeartfeltDraft['save']
  /** Whether the project that the text is for is still open. */
  isStill(): boolean
}

const path = '/v1/text/generate'

const written = {
  rewrite: { verification: '根据参考文案二创；请确认修改后的正文' },
  copy: {
    verification: '原创稿；请确认正文',
    sourceItemId: undefined,
    sourceVersion: undefined,
    sourceAuthor: '',
    sourceUrl: '',
  },
} satisfies Record<WritingKind, Partial<HeartfeltOptions>>

/** The input of the account's pending request, if it is one of this page's. */
export function heartfeltReading(open: OpenRequest | undefined): { kind: WritingKind; text: string } | undefined {
  if (open?.path !== path || !String(open.body.context).startsWith(HEARTFELT_PROMPT_START)) return undefined
  return { kind: open.body.kind === 'copy' ? 'copy' : 'rewrite', text: String(open.body.text) }
}

/** Has a copy written into the draft. The same request is only looked up while it is pending: it may be paid for. */
export async function writeHeartfeltCopy(kind: WritingKind, text: string, needs: Needs): Promise<void> {
  const { write, flush, save, isStill } = needs
  await write(path, { kind, text, context: heartfeltPrompt(kind), use_my_context: true }, kind, {
    async keep(answer) {
      // The request stays stored, and the next press fetches its text.
      if (!isStill()) throw new Error(PROJECT_LEFT)
      save({ ...written[kind], text: breakHeartfeltLines(answer.text), confirmedText: '' })
      await flush()
    },
  })
}
