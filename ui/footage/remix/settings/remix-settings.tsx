/*
 * Lays out the settings column of a remix: the choice of sound, import errors, materials, further
 * options and a footer that places the order. The parts share one view object and keep nothing of
 * the draft themselves; edits go out through `remix.update` and come back as new props. The chosen
 * mode decides whether a script or a sound file is asked for. The footer validates the draft,
 * combines that with the state of the job and the service, and then starts the remix, asking first
 * if usable videos would be replaced.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { SoundMode } from '#common/creation/remix.ts'
import { Button, Choices, ConfirmDialog, Failure, Field, NativeSelect } from '#ui/kit/parts/index.ts'
import { type RemixDraft, validateRemix } from '../model/draft.ts'
import { isJobRunning, shownCandidate, UNKNOWN_OUTCOME, usableVideo } from '../model/job.ts'
import { serviceTrouble } from '../model/words.ts'
import type { DialogKind } from '../remix-dialogs.tsx'
import type { RemixView } from '../use-remix.ts'
import { Materials } from './materials.tsx'
import { ScriptInput, SoundSource } from './sound-source.tsx'

/**
 * Besides the remix view, the inputs get `open`, with which they ask for a dialog by kind. The
 * dialogs themselves are not rendered by these inputs, so one callback serves previews, the
 * library and the transcript.
 */
export type SettingsProps = RemixView & { open(dialog: DialogKind): void }

/**
 * The array order is the order of the choices on screen. The first entry of each tuple is stored
 * in the draft as `mode`; the other two are only shown.
 */
const soundModes: readonly (readonly [SoundMode, title: string, text: string])[] = [
  ['text', '文本朗读', '写文案，生成配音'],
  ['audio', '使用音频', '保留已有声音'],
  ['oral', '口播视频', '保留人物与原声'],
]

/** The inputs of a remix: its sound, its materials, and the number of videos. */
export function RemixSettings(props: SettingsProps) {
  const { remix, state, locked } = props
  // Modes 'audio' and 'oral' share one component, so the mode is also its `key`. Changing from
  // 'audio' to 'oral' mounts it anew, with a fresh file input, instead of carrying over the old
  // one.
  const { mode } = state.draft
  return (
    <section className="sheet footed remix-settings" aria-label="混剪设置">
      <div className="scrolls">
        <section className="remix-part" aria-labelledby="remix-sound">
          <h3 id="remix-sound">声音从哪里来</h3>
          <Choices
            label="声音从哪里来"
            value={mode}
            options={soundModes.map(([value, title, text]) => ({
              value,
              disabled: locked,
              label: (
                <>
                  {title}
                  <small className="quiet">{text}</small>
                </>
              ),
            }))}
            onChange={next => remix.update({ mode: next })}
          />
          {mode === 'text' ? <ScriptInput {...props} /> : <SoundSource key={mode} {...props} />}
        </section>
        <ImportErrors {...props} />
        <Materials {...props} />
        <MoreSettings {...props} />
      </div>
      <SettingsFooter {...props} />
    </section>
  )
}

/**
 * `forgetImportErrors` is handed over as a bare function, so it is called without `remix` as its
 * `this` and receives the click event as an argument. It has to work under both conditions.
 */
function ImportErrors({ remix, state: { importErrors } }: RemixView) {
  if (importErrors.length === 0) return null
  return (
    <Failure
      title="有文件未能添加"
      cause={importErrors.map(({ name, error }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two files can have the same name
        <span key={index} className="remix-import-error">
          {name}：{error}
        </span>
      ))}
      action={
        <Button variant="link" onClick={remix.forgetImportErrors}>
          关闭提示
        </Button>
      }
    />
  )
}

const aspects: readonly (readonly [RemixDraft['aspect'], string])[] = [
  ['9:16', '9:16 竖屏'],
  ['16:9', '16:9 横屏'],
]
/**
 * The select yields strings, so its value is matched against these numbers as text: "5" gives 5,
 * while a value outside the list, such as "4", falls back to 3. A new count added here appears in
 * the select as well.
 */
const counts = [1, 3, 5] as const

function MoreSettings({ remix, state: { draft }, locked }: RemixView) {
  const { aspect, count } = draft
  // The browser opens and closes a `details` element by itself. Its toggle event is copied into
  // this state so that a later render does not set it back to the old position.
  const [open, setOpen] = useState(false)
  return (
    <details className="more" open={open} onToggle={event => setOpen(event.currentTarget.open)}>
      <summary>
        更多设置
        <ChevronDown className="icon" />
        <span className="quiet push">
          {aspect === '9:16' ? '竖屏' : '横屏'} · {count} 条视频
        </span>
      </summary>
      <div className="remix-more">
        <Field label="画幅">
          <NativeSelect
            value={aspect}
            disabled={locked}
            onChange={event => remix.update({ aspect: event.target.value === '16:9' ? '16:9' : '9:16' })}
          >
            {aspects.map(([value, name]) => (
              <option key={value} value={value}>
                {name}
              </option>
            ))}
          </NativeSelect>
        </Field>
        <Field label="生成视频数">
          <NativeSelect
            value={count}
            disabled={locked}
            onChange={event => remix.update({ count: counts.find(each => String(each) === event.target.value) ?? 3 })}
          >
            {counts.map(each => (
              <option key={each} value={each}>
                {each} 条
              </option>
            ))}
          </NativeSelect>
        </Field>
        <p className="small quiet">时长跟随声音。字幕、标题和背景音乐在下一步添加。</p>
      </div>
    </details>
  )
}

/** What is missing, the state of the service, and the order button. */
function SettingsFooter({ remix, state }: RemixView) {
  // These values come from the shared state; only the question before replacing is local to the
  // footer.
  const { draft, job, working, recovering, capability, capabilityError } = state
  // Set only when the draft has no pending order and some candidate holds a usable video.
  // Otherwise the button starts at once; in particular, looking up a pending order never asks.
  const [asking, setAsking] = useState(false)
  const problem = validateRemix(draft)
  // A running job makes `isFree` false, yet the button is exempted from `disabled` then, so that
  // it shows as busy with its progress text.
  const running = isJobRunning(job)
  const trouble = serviceTrouble(state)
  // Other work, such as an import or the writing of a script, blocks the order, but 'start' does
  // not, since that is the order itself being sent. A lost answer to a job, a recovery or an open
  // change to a version blocks it too.
  const isFree =
    !running &&
    job?.error !== UNKNOWN_OUTCOME &&
    !recovering &&
    !draft.derivedIntent &&
    (!working || working === 'start')
  // A pending order skips both the draft check and the service check, because the button then
  // looks up the existing task. For example, a draft with a `problem` is ready if `pending` is set
  // and `isFree` holds, but not without `pending`.
  const ready = isFree && (draft.pending !== undefined || (problem === undefined && !trouble))
  const hint = draft.mode === 'oral' ? '人物画面与原声一起保留' : '根据声音安排画面'
  // Neither an answer nor an error means that the service has not replied yet, so a neutral text
  // is shown instead of an alert.
  const isAsked = capability !== null || capabilityError !== ''
  // `||` is used so that an empty `trouble` or reason falls through to the next text; `??` would
  // stop at the empty string and show a blank line.
  const service = isAsked ? trouble || capability?.reason || '文案及配音沿用公共服务规则' : '正在查询服务状态…'
  // Governs only the alert and the retry link. `ready` looks at `trouble` directly, so the order
  // can be held back before the service has answered.
  const isUnavailable = isAsked && trouble !== ''
  // Once a video can be taken on to packaging, that is the next step.
  const isNext = !usableVideo(shownCandidate(job, draft))
  /** The editor shows one remix: the next one takes the place of videos that were paid for. */
  const replaces = !draft.pending && job?.candidates.some(candidate => usableVideo(candidate))

  return (
    <footer>
      <div className="words">
        <p>
          <b>{draft.count} 条视频</b> · {problem ?? hint}
        </p>
        <p className={isUnavailable ? 'small trouble' : 'small quiet'} role={isUnavailable ? 'alert' : undefined}>
          {service}{' '}
          {isUnavailable && (
            <Button variant="link" onClick={() => void remix.readCapability()}>
              重新查询
            </Button>
          )}
        </p>
      </div>
      <Button
        size="lg"
        variant={isNext ? 'default' : 'secondary'}
        busy={running || working === 'start'}
        disabled={!ready && !running}
        onClick={() => (replaces ? setAsking(true) : void remix.start())}
      >
        {running ? '正在混剪…' : draft.pending ? '查询原任务' : '开始混剪'}
      </Button>
      <ConfirmDialog
        open={asking}
        title="重新混剪？"
        text="新的混剪视频会替换当前的候选视频，未使用的候选将不再显示。是否继续？"
        confirmLabel="重新混剪"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          // The question is closed first, since `start` is not awaited and the dialog would
          // otherwise stay up while the order is sent.
          setAsking(false)
          void remix.start()
        }}
      />
    </footer>
  )
}
