/*
 * Lets the user edit the copy, have it shortened or written from a topic, and confirm it. The
 * parent holds the text and does the writing; only the topic lives here. `creating` locks the
 * controls while something is being written.
 */
import { ArrowRight, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { HEARTFELT_LINE_RULES, heartfeltLayoutForText, heartfeltTextLength } from '#common/heartfelt/lines.ts'
import { Button, Field, Input, onEnter, Progress, StepFooter } from '#ui/kit/parts/index.ts'
import type { WritingKind } from './writing.ts'

type Props = {
  text: string
  /** What is being written now. */
  creating: WritingKind | undefined
  onEdit(text: string): void
  /**
   * `text` depends on the kind: the topic for `copy`, the present copy for `rewrite`.
   */
  onWrite(kind: WritingKind, text: string): void
  onConfirm(): void
}

/** The second half: the copy as it will stand on the screen. */
export function CopyPart({ text, creating, onEdit, onWrite, onConfirm }: Props) {
  const [topic, setTopic] = useState('')
  const length = heartfeltTextLength(text)
  // A text exactly at the limit still passes. Beyond it the count becomes an alert and confirming
  // is locked, but rewriting stays possible, since that can shorten the text.
  const isLong = length > HEARTFELT_LINE_RULES.total_limit
  // Either kind of writing counts. The button that started it shows `busy`, while the other one is
  // disabled.
  const isBusy = creating !== undefined
  // Shared by the button and the Enter key in the topic field.
  const writeOnTopic = () => onWrite('copy', topic)
  return (
    <section className="sheet heartfelt-copy" aria-labelledby="heartfelt-copy">
      {isBusy && <Progress label="正在创作" />}
      <h2 id="heartfelt-copy">确认文案</h2>
      <textarea
        aria-label="走心文案正文"
        placeholder="在这里编辑并确认文案"
        spellCheck={false}
        value={text}
        disabled={isBusy}
        onChange={event => onEdit(event.target.value)}
      />
      <div className="beside">
        <p className={isLong ? 'trouble' : 'quiet'} role={isLong ? 'alert' : undefined}>
          {length} 字 · {heartfeltLayoutForText(text).pages === 2 ? '建议两屏' : '建议一屏'}
          {isLong && <small>文案超过72字，请精简或二创后确认。</small>}
        </p>
        <Button
          variant="outline"
          size="sm"
          className="push"
          busy={creating === 'rewrite'}
          disabled={(isBusy && creating !== 'rewrite') || !text.trim()}
          onClick={() => onWrite('rewrite', text)}
        >
          <Sparkles className="icon" />
          二创精简
        </Button>
      </div>
      <Field label="原创主题" className="heartfelt-topic">
        <Input
          value={topic}
          placeholder="例如：想感谢一直照顾小店的老顾客"
          onChange={event => setTopic(event.target.value)}
          onKeyDown={onEnter(writeOnTopic)}
        />
        <Button
          variant="outline"
          busy={creating === 'copy'}
          disabled={(isBusy && creating !== 'copy') || !topic.trim()}
          onClick={writeOnTopic}
        >
          原创
        </Button>
      </Field>
      <StepFooter reason={length === 0 && !isBusy && '请先选择或填写文案'}>
        <Button size="lg" busy={isBusy} disabled={length === 0 || isLong} onClick={onConfirm}>
          {isBusy ? '正在创作…' : '确认文案，开始制作'}
          {!isBusy && <ArrowRight className="icon" />}
        </Button>
      </StepFooter>
    </section>
  )
}
