/*
 * Renders the reading matter around a script as folded notes: the previous script, the director's
 * questions and what was seen in the pictures. The three exported components share `Note`, a
 * native `details` element, so whether a note is open is kept by the browser and not in React
 * state. Questions and facts render nothing when there are none, so a caller can place them
 * without a check of its own. The only action is restoring the previous script, which is left to
 * the caller.
 */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { type DirectorResult, type DirectorScript, shotSeconds } from '#ui/creation/model/form/director.ts'
import type { Material } from '#ui/creation/model/form/form.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { pictureLabel } from './script-rows.tsx'

/** Something that is there to be read up on, closed at first. */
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
 * `disabled` blocks only the restore button; the old script can still be unfolded and read.
 * `onRestore` gets no argument, so the caller must know itself which script is meant.
 */
type PreviousScriptProps = { script: DirectorScript; disabled: boolean; onRestore(): void }

/** The script before this one. */
export const PreviousScript = ({ script, disabled, onRestore }: PreviousScriptProps) => (
  <Note title="上一次稿件已保留">
    <h3>{script.theme}</h3>
    <ol className="stack">
      {script.shots.map((shot, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a shot is known by its place only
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

/** What the director would still like to know. */
export const ScriptQuestions = ({ questions }: Pick<DirectorScript, 'questions'>) =>
  questions.length > 0 && (
    <Note title="脚本补充说明">
      {questions.map(question => (
        <p key={question}>{question}</p>
      ))}
    </Note>
  )

/**
 * `refs` serves only to turn an `asset_id` into the label that the user knows. Without `facts` the
 * whole note is left out.
 */
type PictureFactsProps = { facts: DirectorResult['facts']; refs: readonly Material[] }

/** What was seen in the pictures. */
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
