/*
 * Edits the user's idea and the prompt derived from it, both kept in the shared form. The optimize
 * button asks for a suggestion, which appears as `candidate` and reaches the prompt only when the
 * user accepts it. Typing, copying the idea, undoing and confirming go through the prompt rules,
 * which return partial form changes to be passed to `update`. Those rules also record which form
 * state a prompt belongs to, and that is how this part knows when to ask for a confirmation.
 */
import { Sparkles } from 'lucide-react'
import { codePointLength } from '#common/checks.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import { CreationOptionSelect } from '../pieces/selects.tsx'
import { confirmedPrompt, isStalePrompt, promptFromIdea, typedPrompt, undonePrompt } from './prompt-rules.ts'

/**
 * These strings are both what the select offers and what is stored in the form, so rewording one
 * leaves forms that hold the old wording with a value that is no longer in the list.
 */
const styles = ['遵循需求', '电影质感', '自然实拍', '3D 动画', '水墨意境']
const cameras = ['AI 选择', '固定机位', '缓慢推进', '跟随主体', '环绕主体']

type IdeaPartProps = Pick<
  CreationGeneration,
  'form' | 'update' | 'model' | 'candidate' | 'optimizing' | 'optimize' | 'acceptCandidate'
> & {
  /** Whether a request for a prompt is pending. */
  isAsked: boolean
  /**
   * Without a project the optimize button is disabled, as it is without a model. Both text fields
   * can still be edited.
   */
  hasProject: boolean
}

/** The user's idea, and the prompt that the video is generated with. */
export function IdeaPart(props: IdeaPartProps) {
  const { form, update, model, candidate, optimizing, optimize, acceptCandidate, isAsked, hasProject } = props
  const { intent, prompt, style, camera, undoPrompt } = form
  // An empty prompt doesn't count as stale. With a prompt, a change of idea or settings turns this
  // true, which switches the status text and brings up the confirm button. The prompt itself is
  // kept until the user acts.
  const isStale = isStalePrompt(form)
  /** Without a prompt no video can be made: the way to one is the next step. */
  const towardsPrompt = prompt.trim() === '' && intent.trim() !== '' ? 'default' : 'secondary'
  // Staleness is tested first, because a stale prompt is also a non-empty one and would otherwise
  // be announced as ready to use. An empty prompt falls through to '还没有提示词'.
  const standing = isStale ? '需求或设置有变化' : prompt ? '将使用当前编辑的提示词' : '还没有提示词'
  return (
    <>
      <section className="form-part idea">
        <header>
          <h2>
            <span className="number">1</span>
            你的创意需求
          </h2>
          <span className="small quiet">说清主体、动作与期待的画面。</span>
        </header>
        <Textarea
          aria-label="你的创意需求"
          placeholder="例如：清晨的咖啡店里，阳光落在花瓣上，咖啡升起热气。画面温暖、细腻。"
          maxLength={2500}
          value={intent}
          onChange={event => update({ intent: event.target.value })}
        />
        <div className="pair">
          <CreationOptionSelect
            label="画面风格"
            value={style}
            values={styles}
            onChange={next => update({ style: next })}
          />
          <CreationOptionSelect
            label="镜头运动"
            value={camera}
            values={cameras}
            onChange={next => update({ camera: next })}
          />
        </div>
        <div className="beside optimizing">
          <span className="small quiet">保留你的创意，补充画面、动作与运镜细节。</span>
          <Button
            size="sm"
            variant={candidate ? 'secondary' : towardsPrompt}
            className="push"
            busy={optimizing}
            disabled={!hasProject || !model}
            onClick={() => void optimize().catch(toastFailure)}
          >
            <Sparkles className="icon" />
            {isAsked ? '核对提示词' : 'AI 优化提示词'}
          </Button>
        </div>
      </section>

      <section className="form-part prompt">
        <header>
          <h2>
            <span className="number">2</span>
            生成提示词
          </h2>
          <span className="small quiet push">
            {codePointLength(prompt)} / {model?.capabilities.promptLimit ?? 2500}
          </span>
        </header>
        {candidate && (
          <div className="candidate">
            <h3>AI 建议的提示词</h3>
            <p>{candidate}</p>
            <Button size="sm" variant={towardsPrompt} onClick={acceptCandidate}>
              采用此提示词
            </Button>
          </div>
        )}
        <Textarea
          aria-label="生成提示词"
          placeholder="AI 优化后的提示词会显示在这里，你也可以直接编辑。"
          value={prompt}
          onChange={event => update(typedPrompt(form, event.target.value))}
        />
        <div className="beside prompt-tools">
          <span className="small quiet" role="status">
            {standing}
          </span>
          <Button variant="link" className="push" onClick={() => update(promptFromIdea(form))}>
            使用原始需求
          </Button>
          <Button variant="link" disabled={!undoPrompt} onClick={() => update(undonePrompt(form))}>
            撤回修改
          </Button>
        </div>
        {isStale && (
          <div className="stale">
            <p>当前提示词已保留，可重新优化，或确认继续使用。</p>
            <Button size="sm" variant="outline" onClick={() => update(confirmedPrompt(form))}>
              确认使用当前提示词
            </Button>
          </div>
        )}
      </section>
    </>
  )
}
