/*
 * Lets the user plan a video shot by shot, with a length and a request for each. The list belongs
 * to the parent: an edit, removal or addition builds a new shots array and sends it through
 * update. Every row shows the same reference pictures, because they belong to the form and not to
 * a shot.
 */
import { Plus, Trash2 } from 'lucide-react'
import { memo } from 'react'
import type { CreationForm, FormShot, Material } from '#ui/creation/model/form/form.ts'
import { Button, EditableScriptCell, ReferenceThumbs, ScriptTable, Tool } from '#ui/kit/parts/index.ts'

/**
 * At this count the add button is disabled. Longer lists that come in from the form are still
 * shown in full.
 */
const MOST_SHOTS = 6

/**
 * The order must match the cells of each row below, and the widths add up to 100%.
 */
const columns = [
  { title: '镜头', width: '7%' },
  { title: '时长', width: '12%' },
  { title: '参考图', width: '16%' },
  { title: '生成要求', width: '57%' },
  { title: '操作', width: '8%' },
]

type ShotsTableProps = {
  shots: readonly FormShot[]
  refs: readonly Material[]
  /** Of the whole video, in seconds. */
  duration: number
  /**
   * Locks the two editable cells of each row.
   */
  disabled: boolean
  update(change: Partial<CreationForm>): void
}

/** The table of the shots that the user plans without the AI. */
export const ShotsTable = memo(function ShotsTable({ shots, refs, duration, disabled, update }: ShotsTableProps) {
  // The index in the id keeps entries distinct when the same picture is referenced twice: '0:a'
  // and '1:a'. Labels count from 1.
  const pictures = refs.map(({ id, url }, index) => ({ id: `${index}:${id}`, url, label: `图片 ${index + 1}` }))
  // Matches by id, not position, and copies only the matching shot; the others keep their identity
  // and order.
  const change = (id: string, fields: Partial<FormShot>) =>
    update({ shots: shots.map(shot => (shot.id === id ? { ...shot, ...fields } : shot)) })
  // Sums of fractions can carry noise, so the header rounds: 0.1 + 0.2 gives 0.30000000000000004,
  // toFixed makes '0.30', and Number drops the trailing zero to show 0.3.
  const total = shots.reduce((sum, shot) => sum + shot.duration, 0)
  return (
    <section className="form-part shots">
      <header>
        <h2>自定义分镜</h2>
        <span className="quiet push">
          合计 {Number(total.toFixed(2))} 秒 / {duration} 秒
        </span>
      </header>
      <ScriptTable label="自定义分镜编排" columns={columns} minWidth={620}>
        {shots.map((shot, index) => (
          <tr key={shot.id}>
            <td>{String(index + 1).padStart(2, '0')}</td>
            <td>
              <EditableScriptCell
                label={`镜头 ${index + 1} 时长`}
                numeric
                suffix="秒"
                value={String(shot.duration)}
                disabled={disabled}
                onChange={next => change(shot.id, { duration: Number(next) })}
              />
            </td>
            <td>
              <ReferenceThumbs items={pictures} />
            </td>
            <td>
              <EditableScriptCell
                label={`镜头 ${index + 1}`}
                value={shot.prompt}
                disabled={disabled}
                onChange={prompt => change(shot.id, { prompt })}
              />
            </td>
            <td>
              <Tool
                label={`删除镜头 ${index + 1}`}
                onClick={() => update({ shots: shots.filter(({ id }) => id !== shot.id) })}
              >
                <Trash2 className="icon" />
              </Tool>
            </td>
          </tr>
        ))}
      </ScriptTable>
      <div className="beside">
        <Button
          size="sm"
          variant="outline"
          disabled={shots.length >= MOST_SHOTS}
          onClick={() => update({ shots: [...shots, { id: crypto.randomUUID(), prompt: '', duration: 1 }] })}
        >
          <Plus className="icon" />
          添加镜头
        </Button>
        <span className="small quiet">智能与自定义分镜均生成一条完整视频，所有镜头包含在同一任务内。</span>
      </div>
    </section>
  )
})
