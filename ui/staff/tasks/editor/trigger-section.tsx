/*
 * Edits the condition that triggers a task: a select for the type of message, followed by the
 * inputs that belong to it. The values live in the parent's form and go back through `change` as
 * partial updates. Switching the type only unmounts inputs, so what was entered elsewhere in the
 * form is still there on return. Keywords have the most local behaviour, with a collapsed table,
 * an input for one word and a bulk import.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useContext, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { KeywordImport } from '#ui/console/shared/keywords.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { UsageLinkContext } from '#ui/console/shared/usage-link.ts'
import { Button, Field, Input, NativeSelect, onEnter, RemoveTool, Segments, Table } from '#ui/kit/parts/index.ts'
import type { Catalogue } from '../../shared/form.tsx'
import { mergeKeywords } from '../../shared/keywords.ts'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-editor.tsx'
import { TASK_INTENT_TYPES, TASK_TRIGGER_TYPES } from '../../shared/vocabularies.ts'
import { type TaskForm, withWord } from './form.ts'
import { TaskCardList } from './task-cards.tsx'

/** The props of all sections of the form. */
export type TaskPartProps = {
  /**
   * Shared by the sections, each of which reads the members it needs from the whole form.
   */
  form: TaskForm
  /**
   * Takes just the members that change; the others stay as they are.
   */
  change(part: Partial<TaskForm>): void
  /** A picture is being uploaded, so the type of message can't be changed. */
  locked: boolean
  /**
   * Used here for the accounts of note cards only.
   */
  channels: Catalogue
}

type Props = TaskPartProps & { onFailure(failure: string): void }

/** The condition that triggers a task. */
export function TriggerSection({ form, change, locked, channels, onFailure }: Props) {
  // An event task matches none of the sections below, so it shows nothing but the select. As soon
  // as another type is chosen, the filter drops 'event' from the options and it can't be chosen
  // again here.
  const { trigger } = form
  // Held here and not in `Intent`, which is unmounted when another trigger is selected. Its memory
  // of earlier descriptions thus lasts as long as this section does.
  const formerOf = useFormerContent<string>()
  // Event tasks are made by the cloud only. Existing ones can be edited.
  const triggers = TASK_TRIGGER_TYPES.filter(([type]) => type !== 'event' || trigger === 'event')
  return (
    <section className="stack">
      <header>
        <h3>触发条件</h3>
        <p className="quiet">顾客发送的消息满足条件时触发</p>
      </header>
      <Field label="消息类型">
        <NativeSelect
          aria-label="触发消息类型"
          disabled={locked}
          value={trigger}
          onChange={event => change({ trigger: event.target.value as TaskForm['trigger'] })}
        >
          <Options options={triggers} />
        </NativeSelect>
      </Field>
      {trigger === 'keyword' && <TaskKeywords form={form} change={change} onFailure={onFailure} />}
      {trigger === 'intent' && <Intent form={form} change={change} locked={locked} formerOf={formerOf} />}
      {trigger === 'note_card' && (
        <TaskCardList
          value={form.note_cards}
          onChange={note_cards => change({ note_cards })}
          channels={channels}
          disabled={locked}
        />
      )}
      {trigger === 'image' && <Picture form={form} change={change} locked={locked} />}
    </section>
  )
}

type PartProps = Omit<TaskPartProps, 'channels'>

type IntentProps = PartProps & { formerOf: ReturnType<typeof useFormerContent<string>> }

/**
 * The description belongs to the selected type, so both are replaced together when the type
 * changes.
 */
function Intent({ form, change, locked, formerOf }: IntentProps) {
  function choose(id: string) {
    // Empty for an id that isn't in the list, such as a stored type that is no longer offered or
    // the blank first choice.
    const example = TASK_INTENT_TYPES.find(each => each.id === id)?.example ?? ''
    // Must run before `change`, while the form still holds the type being left and its text. Both
    // are handed over along with the id of the new type.
    const former = formerOf(form.intent_type, form.intent_description, id)
    // An earlier text wins over the example. Since `??` skips only null and undefined, an earlier
    // text that is empty would win as well, and the example wouldn't come back.
    change({ intent_type: id, intent_description: former ?? example })
  }
  return (
    <>
      <Field label="选择场景">
        <NativeSelect
          aria-label="选择意图场景"
          disabled={locked}
          value={form.intent_type}
          onChange={event => choose(event.target.value)}
        >
          <Options first="请选择意图类型" options={TASK_INTENT_TYPES.map(({ id, label }) => [id, label])} />
        </NativeSelect>
      </Field>
      <div className="field">
        <b>场景定义</b>
        <MarkdownLiteField
          label="场景定义"
          value={form.intent_description}
          onChange={intent_description => change({ intent_description })}
        />
        {!form.intent_description && <small>请输入问题举例</small>}
      </div>
    </>
  )
}

/**
 * Going back to all pictures hides the description without clearing it in the form. `taskDataFrom`
 * saves it as an empty text in that case, and `faultOf` checks it only while the scope is
 * 'description'.
 */
function Picture({ form, change, locked }: PartProps) {
  // May be missing where no usage view is provided. The link is then disabled, and the optional
  // call does nothing.
  const showUsage = useContext(UsageLinkContext)
  return (
    <>
      <div className="field">
        <b>图片范围</b>
        <Segments
          label="图片范围"
          value={form.image_scope}
          options={[
            { value: 'all', label: '所有图片', disabled: locked },
            { value: 'description', label: '描述图片特征', disabled: locked },
          ]}
          onChange={image_scope => change({ image_scope })}
        />
      </div>
      {form.image_scope === 'description' && (
        <div className="field">
          <b>图片特征描述</b>
          <MarkdownLiteField
            label="图片特征"
            value={form.image_description}
            onChange={image_description => change({ image_description })}
          />
          {!form.image_description && <small>请描述需要匹配的图片特征</small>}
          <small>
            图片识别需要消耗模型用量，请确保已配置支持视觉理解的客服模型。
            <Button variant="link" className="small" disabled={!showUsage || locked} onClick={() => showUsage?.()}>
              查看额度
            </Button>
          </small>
        </div>
      )}
    </>
  )
}

const importWords = {
  text: '每行输入一个选项',
  csv: ['仅读取CSV文件的第一列数据(忽略其他列)', '每一行视为一个选项值', '自动跳过空行', '仅支持 .csv 文件格式'],
  pick: '点击上传 CSV 文件',
}

/** Longer lists are collapsed. */
const MAX_UNCOLLAPSED = 10

type TaskKeywordsProps = {
  form: TaskForm
  /**
   * `add` passes the whole form through this, the other callers just one member.
   */
  change(part: Partial<TaskForm>): void
  /** Reports why a keyword couldn't be added. */
  onFailure(failure: string): void
}

/** The keywords that trigger the task. */
function TaskKeywords({ form, change, onFailure }: TaskKeywordsProps) {
  // `word` decides what stands below the table. Null shows the link that opens the input, '' shows
  // the input with its confirm button disabled, and a word with visible characters enables it.
  const { keywords, word } = form
  const [importing, setImporting] = useState(false)
  // Only ever set to true, so an expanded list stays expanded until this component is unmounted,
  // for example by selecting another trigger.
  const [whole, setWhole] = useState(false)
  // The end of the list stays visible. With 12 keywords this is 2: the table starts at index 2,
  // and its first remove button deletes index 2 + 0. After two deletions it reaches 0 and the row
  // that expands the list disappears.
  const hidden = whole ? 0 : Math.max(0, keywords.length - MAX_UNCOLLAPSED)

  // Shared by Enter and the confirm button. The button is disabled for a blank word but Enter
  // isn't, so it relies on `withWord` returning the form unchanged.
  function add() {
    try {
      // `withWord` acts only for the 'keyword' trigger, which holds here because this component is
      // rendered for no other. It throws when there are too many keywords, before the form is
      // touched, so the typed word can still be corrected.
      change(withWord(form))
    } catch (error) {
      // Shown by the editor as its failure message, which the next change to the form clears.
      onFailure(cleanBridgeError(error, '添加失败'))
    }
  }
  // Opens the input. If it is open already, its text is kept instead of being reset.
  const begin = () => change({ word: word ?? '' })
  return (
    <div className="stack">
      <header className="beside">
        <div>
          <b>关键词</b>
          <p className="small quiet">消息内容包含以下关键词</p>
        </div>
        <Button variant="outline" size="sm" className="push" onClick={() => setImporting(true)}>
          批量添加
        </Button>
      </header>
      <Table aria-label="关键词" className="task-words">
        <thead>
          <tr>
            <th scope="col">关键词</th>
            <th scope="col">操作</th>
          </tr>
        </thead>
        <tbody>
          {hidden > 0 && (
            <tr>
              <td colSpan={2}>
                <Button variant="link" onClick={() => setWhole(true)}>
                  显示前面的{hidden}个
                </Button>
              </td>
            </tr>
          )}
          {keywords.slice(hidden).map((keyword, place) => (
            <tr key={keyword}>
              <td>{keyword}</td>
              <td>
                <RemoveTool
                  label={`删除关键词${keyword}`}
                  onClick={() => change({ keywords: keywords.toSpliced(hidden + place, 1) })}
                >
                  <Trash2 className="icon" />
                </RemoveTool>
              </td>
            </tr>
          ))}
          {keywords.length === 0 && (
            <tr>
              <td colSpan={2} className="quiet">
                还没有关键词
                <br />
                你可以选择{' '}
                <Button variant="link" onClick={begin}>
                  添加一条
                </Button>{' '}
                或者{' '}
                <Button variant="link" onClick={() => setImporting(true)}>
                  批量添加
                </Button>
                的方式添加
              </td>
            </tr>
          )}
        </tbody>
      </Table>
      {word === null ? (
        <Button variant="link" className="start" onClick={begin}>
          <Plus className="icon" />
          添加一条
        </Button>
      ) : (
        <div className="beside">
          <Input
            ref={focusOnce}
            aria-label="输入关键词"
            placeholder="请输入关键词，回车确认"
            value={word}
            onChange={event => change({ word: event.target.value })}
            onKeyDown={onEnter(add)}
          />
          <Button variant="ghost" size="sm" onClick={() => change({ word: null })}>
            取消
          </Button>
          <Button variant="secondary" size="sm" disabled={!word.trim()} onClick={add}>
            确认
          </Button>
        </div>
      )}
      <KeywordImport
        open={importing}
        title="批量导入"
        description="选择导入方式添加多个选项"
        tooLarge="请选择不超过1MB的CSV文件"
        onlyCsv
        words={importWords}
        onClose={() => setImporting(false)}
        onImport={entries => {
          // Adds the imported entries to the present keywords in one change, leaving a word in the
          // input untouched.
          change({ keywords: mergeKeywords(keywords, entries) })
          // Reached only if the merge didn't throw.
          return true
        }}
      />
    </div>
  )
}

/**
 * Kept at module level for a stable identity. The input changes the form on each keystroke, and a
 * callback made anew in each render would be called, and would focus, every time.
 */
const focusOnce = (input: HTMLInputElement | null) => input?.focus()
