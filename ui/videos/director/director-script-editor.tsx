/*
 * Renders a planned video script for editing and confirmation, with no state of its own. The draft
 * and its actions come from `director`, the form and the progress of the order from `editor`. An
 * edit goes up as a whole new script and returns through the next draft. `troubleOf` turns the
 * draft's status into one sentence and its button, which fill the empty face while there is no
 * script and a failure notice beside an existing one. While a plan is awaited, the dialog takes
 * over.
 */
import { RefreshCw } from 'lucide-react'
import { GIVE_UP } from '#ui/creation/cloud/give-up.ts'
import { directorScriptIssues, hasSpeech } from '#ui/creation/model/form/director.ts'
import { subjectRole } from '#ui/creation/model/form/models.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, EditableScriptCell, EmptyFace, Failure, StepFooter } from '#ui/kit/parts/index.ts'
import { ReasonLink } from '../pieces/order-footer.tsx'
import { canGoOn } from './plan.ts'
import { PlanningDialog } from './planning-dialog.tsx'
import { PictureFacts, PreviousScript, ScriptQuestions, ScriptRows, type ScriptRowsProps } from './script-rows.tsx'
import type { CommerceDirector } from './use-commerce-director.ts'
import './director.css'

type DirectorScriptEditorProps = {
  director: CommerceDirector
  editor: CreationGeneration
  /** Back to the pictures and settings. */
  onBack(): void
  /** Orders the video with the script as it stands. */
  onConfirm(): void
}

const NOT_PLANNED = '请先在素材与创作设置中补全图片和生成参数，再开始导演策划。'
/**
 * A cancelled plan yields no trouble, so this text takes the empty face unless a script exists.
 */
const GIVEN_UP = '原来的策划已放弃，请重新策划。'
/**
 * Takes the title ahead of a script issue, which then moves to the cause.
 */
const STALE = '素材、视频类型或生成设置已变化。原稿已保留，请重新策划后确认。'

/** "AI 导演脚本": the planned video, shot by shot, to be changed and confirmed. */
export function DirectorScriptEditor({ director, editor, onBack, onConfirm }: DirectorScriptEditorProps) {
  const mode = useWorkspaceValue('mode')
  const { draft, stale, planning } = director
  const { form, model, running, pending, status } = editor
  const { script, previous, result } = draft ?? {}
  // Wider than `planning`, because `isPlanning` leaves out `unknown`: that request may still have
  // arrived, so replanning and swapping scripts wait until it is settled.
  const held = planning || draft?.status === 'unknown'
  // Just the first issue is shown; solving it reveals the next. Undefined without a script too, so
  // the confirm button tests for the script separately.
  const issue = script && directorScriptIssues(script, mode, form)[0]
  const trouble = troubleOf(director)
  const { refs } = form

  // Replanning passes `true`, since `plan()` without it returns early when the form is unchanged
  // and a script exists. `Script` is keyed by the plan's key: another plan, or a restored one,
  // mounts fresh cells, while edits keep the key and the cells.
  return (
    <section className="sheet footed fills-window director-script" aria-label="AI导演脚本">
      <header className="beside">
        <h2>AI 导演脚本</h2>
        <p className="small quiet cut">
          {[model?.name ?? model?.id, `${form.duration} 秒`, form.ratio, form.resolution].filter(Boolean).join(' · ')}
        </p>
        <Button className="push" variant="outline" size="sm" disabled={held} onClick={() => void director.plan(true)}>
          <RefreshCw className="icon" />
          重新策划
        </Button>
      </header>

      <div className="director-body">
        {!script && !planning && (
          <div role="status">
            <EmptyFace
              drawing={trouble && 'failed'}
              title={trouble?.sentence ?? (draft?.status === 'cancelled' ? GIVEN_UP : NOT_PLANNED)}
              action={trouble?.action}
            />
          </div>
        )}
        {previous?.script && (
          <PreviousScript script={previous.script} disabled={held} onRestore={director.restorePrevious} />
        )}
        {script && (
          <Script
            key={draft?.key}
            script={script}
            refs={refs}
            spoken={hasSpeech(mode)}
            disabled={planning}
            onEdit={director.edit}
          />
        )}
        <PictureFacts facts={result?.facts} refs={refs} />
      </div>

      {script && trouble && <Failure role="status" title={trouble.sentence} action={trouble.action} />}
      {(stale || issue) && <Failure title={stale ? STALE : issue} cause={stale && issue} />}
      <StepFooter
        reason={
          pending ? (
            <>
              {status} <ReasonLink to="/creation-result">前往生成预览</ReasonLink>
            </>
          ) : (
            running && status
          )
        }
      >
        <Button size="lg" variant="outline" disabled={running} onClick={onBack}>
          返回素材与设置
        </Button>
        <Button
          size="lg"
          busy={running}
          disabled={!script || planning || stale || issue !== undefined || running || pending}
          onClick={onConfirm}
        >
          {pending ? '视频已提交，可到生成预览查看' : '确认脚本并生成视频'}
        </Button>
      </StepFooter>

      <PlanningDialog
        open={planning}
        message={draft?.message}
        assets={refs.filter(({ role }) => role === subjectRole(mode))}
        writing={result?.stage === 'script' || result?.facts !== undefined}
        store={mode === 'store_visit'}
        onBack={onBack}
        onGiveUp={director.late ? () => void director.giveUp() : undefined}
      />
    </section>
  )
}

/** The plan's error, with the button that helps. */
function troubleOf({ draft, planning, plan, query, giveUp }: CommerceDirector) {
  if (!draft || planning || draft.status === 'cancelled') return undefined
  // Here `plan()` goes without force. An `interrupted` draft with no script and an unchanged form
  // is resubmitted under its own key; after a form change, the same button makes a plan with a new
  // key.
  if (canGoOn(draft))
    return {
      sentence: draft.message || '这次策划还没有完成。',
      action: (
        <Button variant="secondary" size="sm" onClick={() => void plan()}>
          继续原策划
        </Button>
      ),
    }
  // No button here starts a plan. Querying only looks the request up, and giving up looks once
  // more before the draft becomes `cancelled`.
  if (draft.status === 'unknown')
    return {
      sentence: draft.message,
      action: (
        <div className="beside">
          <Button variant="secondary" size="sm" onClick={() => void query()}>
            查询原策划进度
          </Button>
          <Button variant="ghost" size="sm" onClick={() => void giveUp()}>
            {GIVE_UP}
          </Button>
        </div>
      ),
    }
  // A finished plan can carry a message too, for instance from a failed look-up. With an empty
  // message, `failed` gets the fallback, while `succeeded` gives `false` and so no trouble.
  const sentence = draft.message || (draft.status === 'failed' && '脚本没有策划成功，请重新策划。')
  return sentence ? { sentence, action: undefined } : undefined
}

const Script = ({ script, refs, spoken, disabled, onEdit }: ScriptRowsProps) => {
  // Called as a function, not used as a component: a component defined during render would be a
  // new type each time and remount its cell. The spread keeps the other fields and makes a new
  // object, which the controller's `edit` needs, as it ignores an identical script.
  const value = (label: string, name: 'theme' | 'perspective' | 'music') => (
    <div>
      <dt>{label}</dt>
      <dd>
        <EditableScriptCell
          label={label}
          value={script[name]}
          disabled={disabled}
          onChange={text => onEdit({ ...script, [name]: text })}
        />
      </dd>
    </div>
  )
  return (
    <>
      <dl className="director-values">
        {value('脚本主题', 'theme')}
        {value('叙事身份', 'perspective')}
      </dl>
      <ScriptRows script={script} refs={refs} spoken={spoken} disabled={disabled} onEdit={onEdit} />
      <dl className="director-values">{value('音乐与环境声', 'music')}</dl>
      <ScriptQuestions questions={script.questions} />
    </>
  )
}
