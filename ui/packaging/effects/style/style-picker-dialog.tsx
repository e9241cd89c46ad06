/*
 * Lets the user choose a style from a grid of built-in and custom ones, or have a new one made. A
 * click changes only `draft`; the workflow is written on confirming. The upload tile swaps the
 * grid for the form, whose `submit` orders the style, writes it into the workflow and comes back
 * to the grid. The workflow change then flows into `draft`, so the new style appears as the
 * selected one.
 */
import { Plus } from 'lucide-react'
import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ChoiceDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Input,
  MediaCard,
  MediaGrid,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { StylePreviewVideo, StyleReferenceImage } from './previews.tsx'
import {
  createStyleOrders,
  STYLE_TEXT_LIMITS,
  type StyleTexts,
  styleFailureMessage,
  styleTextTrouble,
} from './style-orders.ts'
import {
  type CustomStyles,
  customStylesChanged,
  STYLE_PACKAGING_DESCRIPTIONS,
  STYLE_PACKAGING_PICKER_ORDER,
  styleChoice,
} from './styles.ts'
import './style.css'
import './style.css'

/** Chooses among the built-in styles and the account's own, or opens the form for a new one. */
export function StylePickerDialog({ items, status, onClose }: CustomStyles & { onClose(): void }) {
  const { state, update } = useWorkflow()
  const { effectStyle, customStyleId } = state
  // An `id` marks a custom style; a built-in one is held by its name alone. Picking a built-in
  // card replaces the whole draft, which also drops the `id` of a custom style picked before.
  const [draft, setDraft] = useState<{ name: string; id?: string }>({ name: effectStyle, id: customStyleId })
  // While true, the grid dialog is closed but this component stays mounted. Its `onClose` is held
  // back meanwhile, so opening the form does not end the picker, and cancelling the form returns
  // to the grid with the draft intact.
  const [creating, setCreating] = useState(false)
  // Follows the workflow when it changes underneath, above all after the form has stored a new
  // style. A draft that was not confirmed is overwritten then.
  useEffect(() => setDraft({ name: effectStyle, id: customStyleId }), [effectStyle, customStyleId])
  // Asks for a fresh list at each opening, so a style that was finished after its form stopped
  // waiting can turn up.
  useEffect(customStylesChanged, [])

  // The count is held back only while the first list loads; during a later reading the known items
  // still count. Confirming needs a name and, for a custom style, an `id` that the list contains.
  // A new style can therefore be selected already and yet not be confirmable until the list has
  // been read again.
  return (
    <>
      <ChoiceDialog
        open={!creating}
        topic="特效包装"
        title="选择风格包装"
        text="MG动画为内置风格，其他风格将通过自动画中画能力生成。"
        toolbar={
          <div className="beside style-count">
            <span className="quiet" role="status">
              {status === 'loading' && items.length === 0
                ? '正在加载自定义风格…'
                : `共 ${STYLE_PACKAGING_PICKER_ORDER.length + items.length} 种风格`}
            </span>
            {status === 'error' && (
              <Button variant="link" onClick={customStylesChanged}>
                自定义风格加载失败，重试
              </Button>
            )}
            <span className="push cut">
              已选择：<b>{draft.name || '无'}</b>
            </span>
          </div>
        }
        confirmLabel="确认选择"
        confirmDisabled={!draft.name || (Boolean(draft.id) && !items.some(({ id }) => id === draft.id))}
        onConfirm={() => {
          // For a built-in style `draft.id` is undefined, which is how `styleChoice` is told the
          // two kinds apart.
          update(styleChoice(state, draft.name, draft.id))
          onClose()
        }}
        onClose={() => !creating && onClose()}
      >
        <MediaGrid label="风格列表" least={200} className="style-grid">
          {STYLE_PACKAGING_PICKER_ORDER.map(name => (
            <MediaCard
              key={name}
              ratio="16 / 9"
              picture={<StylePreviewVideo name={name} active={false} />}
              title={name}
              text={STYLE_PACKAGING_DESCRIPTIONS.get(name)}
              chosen={!draft.id && draft.name === name}
              onClick={() => setDraft({ name })}
            />
          ))}
          {items.map(({ id, display_name: name, description, cover_asset_id }) => (
            <MediaCard
              key={id}
              ratio="16 / 9"
              picture={<StyleReferenceImage assetId={cover_asset_id} />}
              title={name}
              text={description}
              chosen={draft.id === id}
              onClick={() => setDraft({ name, id })}
            />
          ))}
          <button type="button" className="upload" onClick={() => setCreating(true)}>
            <Plus className="icon" />
            自定义风格
          </button>
        </MediaGrid>
      </ChoiceDialog>
      <CustomStyleDialog open={creating} onBack={() => setCreating(false)} />
    </>
  )
}

/**
 * Kept at module level because each opening mounts a new `StyleForm`. Inside the component, the
 * record of open orders would be lost with the form, and repeating the same texts would place and
 * charge a second order.
 */
const makeStyle = createStyleOrders(cloudApi)

const advice = [
  '• 描述画面风格：色调、光影、元素与节奏',
  '• 写明适用场景：产品介绍、数据分析、人物故事',
  '• 名称简短好记，方便后续快速选择',
  '• 描述越具体，生成的风格越贴合预期',
]

/** Has the cloud create a style from a description. The form is empty at every opening. */
const CustomStyleDialog = ({ open, onBack }: { open: boolean; onBack(): void }) => open && <StyleForm onBack={onBack} />

/**
 * Mounted only while the form is open, so closing it discards texts, messages and the running
 * state together.
 */
function StyleForm({ onBack }: { onBack(): void }) {
  const { update } = useWorkflow()
  const { user, generation } = useSession()
  const [texts, setTexts] = useState<StyleTexts>({ name: '', description: '' })
  const [troubles, setTroubles] = useState<Partial<StyleTexts>>({})
  const [running, setRunning] = useState(false)
  // Read by the cleanup and set by `submit`; changing it needs no new render.
  const waiting = useRef<AbortController>(undefined)
  // The inner arrow reads `current` at unmounting, not at mounting, when it is still undefined.
  // Aborting stops the polling and the messages here, while the order goes on in the cloud.
  useEffect(() => () => waiting.current?.abort(), [])
  const name = texts.name.trim()
  const description = texts.description.trim()

  // Stores the message, or undefined to clear it, and returns whether the field is valid. The
  // functional update matters in `submit`, where two checks run in a row: each builds on the
  // other's result instead of overwriting it.
  function check(field: keyof StyleTexts, value = texts[field]): boolean {
    const trouble = styleTextTrouble(field, value)
    setTroubles(now => ({ ...now, [field]: trouble }))
    return !trouble
  }
  // `maxLength` limits the raw text, while `check` measures it trimmed. Typing 500 characters of
  // which 10 are spaces at the end fills the description field, though `check` counts 490.
  const control = (field: keyof StyleTexts) => ({
    value: texts[field],
    maxLength: STYLE_TEXT_LIMITS[field],
    disabled: running,
    onChange({ target: { value } }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setTexts(now => ({ ...now, [field]: value }))
      // The new text is handed over because `texts` is still the old one in this render. A field
      // without a message is left alone until it loses focus.
      if (troubles[field]) check(field, value)
    },
    onBlur: () => void check(field),
  })

  async function submit() {
    // The array evaluates both checks first, so each field shows its own message. `running` stops
    // a second submit while one is under way.
    if ([check('name'), check('description')].includes(false) || running) return
    waiting.current = new AbortController()
    const { signal } = waiting.current
    // A change of account remounts the page, which aborts `signal`.
    const snapshot = () => ({ user: signal.aborted ? null : user, generation, reason: 'login' as const })
    setRunning(true)
    try {
      // The trimmed texts identify the order, so extra spaces at the ends do not lead to a second
      // one.
      const { id, display_name } = await makeStyle({ name, description }, snapshot, signal)
      // `customStyleName` keeps what the user typed, while `effectStyle` takes the name that the
      // cloud returned and that the picker displays.
      update({ customStyleName: name, customStylePrompt: description, customStyleId: id, effectStyle: display_name })
      // The open picker has to learn of the new style, since confirming depends on its `id` being
      // in the list.
      customStylesChanged()
      toast.success('风格已生成')
      onBack()
    } catch (error) {
      // An aborted wait also rejects, but then the form is gone and its message would appear out
      // of context.
      if (!signal.aborted) toast.error(styleFailureMessage(error))
    }
    // Reached after failures too, since the `catch` does not throw again; it unlocks the fields
    // for another try.
    setRunning(false)
  }

  // Mounting stands for opening, so `open` is fixed and closing goes through `onBack`. That is
  // refused while an order runs, and a click outside is ignored so that typed text is not lost by
  // accident.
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
