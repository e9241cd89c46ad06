/*
 * Renders a script as a table whose cells edit it, together with the folded notes that belong to
 * it. The script is owned by the caller: each edit builds a new script and hands it to `onEdit`,
 * and the table shows it once it comes back as a prop. The one thing kept here is the set of lines
 * taken from shots that were made silent. Shots are known by their index alone, which is why those
 * lines are valid for one script only. Pictures are named through `pictureLabel` in both the table
 * and the notes, so that their numbers agree.
 */
import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { type DirectorResult, resizeShot, shotSeconds } from '#ui/creation/model/form/director.ts'
import type { DirectorScript, DirectorShot, Material } from '#ui/creation/model/form/form.ts'
import { Button, EditableScriptCell, NativeSelect, ReferenceThumbs, ScriptTable } from '#ui/kit/parts/index.ts'

/**
 * One entry for each `td` of a row, in the same order, so a column that is added or moved here
 * needs the same change in `ScriptRows`. The widths add up to 100%: 5 + 9 + 14 + 32 + 13 + 27.
 */
const columns = [
  { title: '镜头', width: '5%' },
  { title: '时长', width: '9%' },
  { title: '参考图', width: '14%' },
  { title: '画面、运镜与动作', width: '32%' },
  { title: '声音方式', width: '13%' },
  { title: '逐字口播', width: '27%' },
]

/**
 * The keys are the values of `shot.voice`, and their order here is the order of the options in the
 * select.
 */
const voices = { voiceover: '画外音', on_camera: '人物同期口播', silent: '无口播' } as const

/** The number of a picture as the user sees it; a picture that was removed has none. */
function pictureLabel(refs: readonly Material[], id: string): string {
  // The number is the place in `refs`, not something stored with the picture, so it shifts when an
  // earlier picture is removed.
  const place = refs.findIndex(picture => picture.id === id)
  // The test is for a negative place because 0 is a valid one. With refs a, b, the id b gives 图片
  // 2, and an id that isn't among them gives the label without a number.
  return place < 0 ? '参考图片' : `图片 ${place + 1}`
}

/**
 * Everything needed to show and edit one script. `spoken` restricts the choice of voices but
 * doesn't alter a script that comes in with speech.
 */
export type ScriptRowsProps = {
  /**
   * Never changed in place; edits are made on copies.
   */
  script: DirectorScript
  /**
   * The pictures that the `asset_ids` of the shots are looked up in. An id that is missing here
   * still gets a thumbnail entry, without a `url`.
   */
  refs: readonly Material[]
  /** Whether shots may have speech. */
  spoken: boolean
  /**
   * Locks the duration, picture text, voice and spoken line of all shots alike.
   */
  disabled: boolean
  /**
   * Gets the whole script, not only the shot that was edited.
   */
  onEdit(script: DirectorScript): void
}

/** The shots of a script, each edited where it stands. Another script needs another `key`. */
export function ScriptRows({ script, refs, spoken, disabled, onEdit }: ScriptRowsProps) {
  // Replaces the fields of one shot and keeps the other shots as the same objects. It starts from
  // the `script` of this render, so two calls in one event would lose the first; fields that
  // change together have to go in one call.
  const change = (at: number, fields: Partial<DirectorShot>) =>
    onEdit({ ...script, shots: script.shots.map((shot, index) => (index === at ? { ...shot, ...fields } : shot)) })
  /** The lines of the shots that were made silent, for when they get a voice again. */
  const [unspoken] = useState(() => new Map<number, string>())
  // Switches the voice of a shot without losing its line. Say shot 2 has the line A: made silent,
  // it stores A under index 1 and its dialogue becomes empty; given a voice again, it gets A back.
  // A change between the two speaking voices leaves the line alone.
  function changeVoice(at: number, { voice: before, dialogue }: DirectorShot, voice: DirectorShot['voice']) {
    // Must come before `change`, which empties the dialogue. Writing to the map causes no render,
    // and needs none, since the edit that follows brings a new script.
    if (voice === 'silent') unspoken.set(at, dialogue)
    // A shot that was silent from the start has no entry in the map, so whatever dialogue it came
    // with is kept.
    const line = before === 'silent' ? (unspoken.get(at) ?? dialogue) : dialogue
    // Voice and line go in a single edit, so the caller never gets a silent shot that still
    // carries the line just put aside.
    change(at, { voice, dialogue: voice === 'silent' ? '' : line })
  }

  // Without `spoken` the two speaking options are disabled, but silent stays open, so a shot that
  // came with a voice can still be made silent. Durations go through `resizeShot` with the whole
  // script instead of `change`.
  return (
    <ScriptTable label="导演脚本编排" columns={columns} minWidth={620}>
      {script.shots.map((shot, index) => {
        // Counts from 1 and starts the label of each control in the row, so that a screen reader
        // can tell equal cells of different shots apart.
        const name = `镜头 ${index + 1}`
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a shot has no id but its index
          <tr key={index} aria-label={name}>
            <td>{String(index + 1).padStart(2, '0')}</td>
            <td>
              <EditableScriptCell
                numeric
                label={`${name} 时长`}
                value={shotSeconds(shot)}
                suffix="秒"
                disabled={disabled}
                onChange={seconds => onEdit(resizeShot(script, index, Number(seconds)))}
              />
            </td>
            <td>
              <ReferenceThumbs
                items={shot.asset_ids.map(id => ({
                  id,
                  url: refs.find(picture => picture.id === id)?.url,
                  label: pictureLabel(refs, id),
                }))}
              />
            </td>
            <td>
              <EditableScriptCell
                label={`${name} 画面`}
                value={shot.visual}
                disabled={disabled}
                onChange={visual => change(index, { visual })}
              />
            </td>
            <td>
              <NativeSelect
                aria-label={`${name} 声音方式`}
                title={voices[shot.voice]}
                value={shot.voice}
                disabled={disabled}
                onChange={event => changeVoice(index, shot, event.target.value as DirectorShot['voice'])}
              >
                {Object.entries(voices).map(([voice, label]) => (
                  <option key={voice} value={voice} disabled={!spoken && voice !== 'silent'}>
                    {label}
                  </option>
                ))}
              </NativeSelect>
            </td>
            <td>
              {/* Where no line is allowed, one that came with a silent shot has to be deleted. */}
              {shot.voice === 'silent' && (spoken || shot.dialogue === '') ? (
                <p className="quiet unspoken">无口播</p>
              ) : (
                <EditableScriptCell
                  label={`${name} 口播台词`}
                  value={shot.dialogue}
                  disabled={disabled}
                  onChange={dialogue => change(index, { dialogue })}
                />
              )}
            </td>
          </tr>
        )
      })}
    </ScriptTable>
  )
}

/** A note that is folded away at first. */
const Note = ({ title, children }: { title: string; children: ReactNode }) => (
  <details className="more director-note">
    <summary>
      {title}
      <ChevronDown className="icon" />
    </summary>
    <div className="stack">{children}</div>
  </details>
)

/**
 * `disabled` concerns the restore button alone; reading the old script stays possible.
 */
type PreviousScriptProps = { script: DirectorScript; disabled: boolean; onRestore(): void }

/** The previous script, which can be restored. */
export const PreviousScript = ({ script, disabled, onRestore }: PreviousScriptProps) => (
  <Note title="上一次稿件已保留">
    <h3>{script.theme}</h3>
    <ol className="stack">
      {script.shots.map((shot, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a shot has no id but its index
        <li key={index}>
          {shotSeconds(shot)}秒 · {shot.visual}
          {shot.dialogue && <p className="quiet">{shot.dialogue}</p>}
        </li>
      ))}
    </ol>
    <Button variant="outline" size="sm" disabled={disabled} onClick={onRestore}>
      恢复上一次稿件
    </Button>
  </Note>
)

/** The director's open questions. */
export const ScriptQuestions = ({ questions }: Pick<DirectorScript, 'questions'>) =>
  questions.length > 0 && (
    <Note title="脚本补充说明">
      {questions.map(question => (
        <p key={question}>{question}</p>
      ))}
    </Note>
  )

/**
 * The same `refs` as for the table have to be passed, or a picture would have one number there and
 * another in the note.
 */
type PictureFactsProps = { facts: DirectorResult['facts']; refs: readonly Material[] }

/** What the AI has recognised in the pictures. */
export const PictureFacts = ({ facts, refs }: PictureFactsProps) =>
  facts && (
    <Note title="AI 识别到的素材内容">
      {facts.images.map(({ asset_id: id, scene, observations, readable_text: texts, unknowns }) => (
        <section key={id}>
          <h3>
            {pictureLabel(refs, id)} · {scene}
          </h3>
          <p>{observations.join('；')}</p>
          {texts.length > 0 && <p>可辨文字：{texts.join('；')}</p>}
          {unknowns.length > 0 && <p>待核对：{unknowns.join('；')}</p>}
        </section>
      ))}
    </Note>
  )
