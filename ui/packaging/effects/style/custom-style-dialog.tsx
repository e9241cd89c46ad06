/*
 * Collects a name and a description, has a style made from them and puts the finished style into
 * the workflow. Typed text goes through `control` into `texts`, `check` keeps one message per
 * field in `troubles`, and `submit` hands the trimmed texts to `makeStyle`. On success the
 * workflow is updated before the style lists are told to read again and the form goes back. On
 * failure the form stays open with its texts, so that pressing again can resume the same order.
 */
import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Input,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { customStylesChanged } from './custom-styles.ts'
import {
  createStyleOrders,
  STYLE_TEXT_LIMITS,
  type StyleTexts,
  styleFailureMessage,
  styleTextTrouble,
} from './style-orders.ts'
import './style.css'

/**
 * Created once for the module, not per form: it remembers open orders, and that memory has to
 * outlive a form that is closed and mounted again.
 */
const makeStyle = createStyleOrders(cloudApi)

const advice = [
  '• 描述画面风格：色调、光影、元素与节奏',
  '• 写明适用场景：产品介绍、数据分析、人物故事',
  '• 名称简短好记，方便后续快速选择',
  '• 描述越具体，生成的风格越贴合预期',
]

/** Has the cloud make a style from a description. It begins empty each time. */
export const CustomStyleDialog = ({ open, onBack }: { open: boolean; onBack(): void }) =>
  open && <StyleForm onBack={onBack} />

function StyleForm({ onBack }: { onBack(): void }) {
  const { update } = useWorkflow()
  const { user, generation } = useSession()
  const [texts, setTexts] = useState<StyleTexts>({ name: '', description: '' })
  const [troubles, setTroubles] = useState<Partial<StyleTexts>>({})
  const [running, setRunning] = useState(false)
  // The controller of the latest submit. A ref, because the cleanup below runs with the closure of
  // the first render and still has to reach the current controller.
  const waiting = useRef<AbortController>(undefined)
  useEffect(() => () => waiting.current?.abort(), [])
  const name = texts.name.trim()
  const description = texts.description.trim()

  // `onChange` passes `value` itself, since `texts` still holds the text from before the keystroke
  // at that moment.
  function check(field: keyof StyleTexts, value = texts[field]): boolean {
    const trouble = styleTextTrouble(field, value)
    setTroubles(now => ({ ...now, [field]: trouble }))
    return !trouble
  }
  const control = (field: keyof StyleTexts) => ({
    value: texts[field],
    maxLength: STYLE_TEXT_LIMITS[field],
    disabled: running,
    onChange({ target: { value } }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setTexts(now => ({ ...now, [field]: value }))
      // Checks during typing only once the field shows a message, so the message goes as soon as
      // the text is valid, and a first entry is not interrupted.
      if (troubles[field]) check(field, value)
    },
    onBlur: () => void check(field),
  })

  async function submit() {
    // Both checks run before `includes` looks at the results, so two empty fields get their
    // messages together; joining them with `&&` would stop at the first.
    if ([check('name'), check('description')].includes(false) || running) return
    waiting.current = new AbortController()
    const { signal } = waiting.current
    // Another account mounts the page anew, which ends this dialog.
    const snapshot = () => ({ user: signal.aborted ? null : user, generation, reason: 'login' as const })
    setRunning(true)
    try {
      const { id, display_name } = await makeStyle({ name, description }, snapshot, signal)
      update({ customStyleName: name, customStylePrompt: description, customStyleId: id, effectStyle: display_name })
      customStylesChanged()
      toast.success('风格已生成')
      onBack()
    } catch (error) {
      // After unmounting, the abort itself ends up here as an error, and there is no form left
      // that it would concern.
      if (!signal.aborted) toast.error(styleFailureMessage(error))
    }
    setRunning(false)
  }

  return (
    <Dialog open onOpenChange={() => !running && onBack()}>
      <DialogContent
        className="custom-style"
        aria-describedby={undefined}
        closeDisabled={running}
        onPointerDownOutside={event => event.preventDefault()}
      >
        <DialogHeader className="beside">
          <DialogTitle>创建自定义风格</DialogTitle>
          <span className="badge">自定义风格</span>
        </DialogHeader>
        <DialogBody>
          <div className="stack">
            <Field label="风格包装描述 / 提示词" error={troubles.description}>
              <div className="counted">
                <Textarea
                  {...control('description')}
                  rows={7}
                  placeholder="描述你希望生成的动画表现，例如：蓝色科技感、节奏明快、适合产品介绍"
                />
                <span className="small quiet">{texts.description.length} / 500</span>
              </div>
            </Field>
            <Field label="风格名称" error={troubles.name}>
              <Input {...control('name')} placeholder="例如：我的科技风" />
            </Field>
          </div>
          <aside className="stack">
            <h3>内容建议</h3>
            {advice.map(line => (
              <p key={line} className="quiet">
                {line}
              </p>
            ))}
          </aside>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={running} onClick={onBack}>
            取消
          </Button>
          <Button disabled={!name || !description} busy={running} onClick={() => void submit()}>
            {running ? '正在生成风格…' : '生成风格'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
