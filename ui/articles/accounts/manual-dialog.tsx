import { type ComponentProps, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Field, Input, Textarea } from '#ui/kit/parts/index.ts'
import { useTextsBeyondSession } from '#ui/kit/session/left-texts.ts'
import { type ManualForm, manualForms, todaysForm } from '../page/accounts.ts'
import { useAct, useCurrentAccount, useGrowthPage } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { requestWechatGrowth } from '../request.ts'

type FieldRow = { field: Exclude<keyof ManualForm, 'id'>; label: string; type: 'text' | 'date' | 'number' | 'lines' }

const rows: readonly FieldRow[] = [
  { field: 'title', label: '文章标题', type: 'text' },
  { field: 'publishedAt', label: '发布日期 *', type: 'date' },
  { field: 'reads', label: '阅读量 *', type: 'number' },
  { field: 'summary', label: '摘要（选填）', type: 'lines' },
  { field: 'author', label: '作者（选填）', type: 'text' },
  { field: 'watching', label: '在看数（选填）', type: 'number' },
  { field: 'likes', label: '点赞数（选填）', type: 'number' },
  { field: 'comments', label: '评论数（选填）', type: 'number' },
  { field: 'url', label: '原文链接（选填）', type: 'text' },
]

/** "手动录入文章": articles that the account published earlier, with their figures. */
export function ManualDialog() {
  const page = useGrowthPage()
  const present = useCurrentAccount()
  /** Fixed while the dialog is open: saving replaces the account's whole list, so another account must not slip in. */
  const [account] = useState(present)
  const [recorded] = useState(() => manualForms(account).map(keyed))
  const [entries, setEntries] = useState(recorded)
  const close = () => page.set({ dialog: null })
  const change = (key: string, patch: Partial<ManualForm>) =>
    setEntries(entries.map(entry => (entry.key === key ? { ...entry, form: { ...entry.form, ...patch } } : entry)))

  const [save, busy] = useAct(async () => {
    await requestWechatGrowth('manual', { accountId: account?.accountId, entries: entries.map(({ form }) => form) })
    close()
    toast.success('已保存')
    await page.reload()
  })

  useTextsBeyondSession(entries.map(textOf), recorded.map(textOf), busy)

  return (
    <GrowthModal
      wide
      title="手动录入文章"
      holdsWork={entries !== recorded}
      busy={busy}
      onClose={close}
      footer={
        <>
          <div className="note">
            <Button variant="link" onClick={() => setEntries([...entries, keyed(todaysForm())])}>
              添加一篇
            </Button>
          </div>
          <Button variant="outline" disabled={busy} onClick={close}>
            取消
          </Button>
          <Button busy={busy} onClick={save}>
            保存
          </Button>
        </>
      }
    >
      <div className="manual-entries">
        {entries.map(({ key, form }, index) => (
          <section key={key} aria-label={`文章 ${index + 1}`}>
            <header className="beside">
              <h3>文章 {index + 1}</h3>
              {entries.length > 1 && (
                <Button
                  variant="link"
                  className="push"
                  onClick={() => setEntries(entries.filter(entry => entry.key !== key))}
                >
                  移除
                </Button>
              )}
            </header>
            {rows.map(({ field, label, type }) => (
              <Field key={field} label={label} className={field}>
                <Control type={type} value={form[field]} onValue={value => change(key, { [field]: value })} />
              </Field>
            ))}
          </section>
        ))}
      </div>
    </GrowthModal>
  )
}

/** Gives each form a stable React key, since rows can be removed from the middle of the list. */
const keyed = (form: ManualForm) => ({ key: crypto.randomUUID(), form })

const textOf = ({ form: { id, ...texts } }: ReturnType<typeof keyed>) => Object.values(texts).filter(Boolean).join('\n')

function Control({ type, value, onValue }: { type: FieldRow['type']; value: string; onValue(value: string): void }) {
  const common = { value, onChange: (event: { target: { value: string } }) => onValue(event.target.value) }
  if (type === 'lines') return <Textarea rows={2} {...common} />
  const number: ComponentProps<'input'> = { type: 'number', min: 0, inputMode: 'numeric' }
  return <Input {...(type === 'number' ? number : { type })} {...common} />
}
