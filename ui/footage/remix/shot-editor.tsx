/*
 * Lets the user rearrange the pictures of a finished video in a side sheet, one table row per
 * shot. The planned shots are copied into local state, where each row replaces its own shot, and
 * nothing reaches the shared state before saving. Saving either orders a new version or, if an
 * earlier order is still unanswered, looks that one up; the sheet closes only on success. The
 * range rules come from the job model, and the same scene is used for the rows and for the check
 * before saving.
 */
import { useState } from 'react'
import type { RemixCandidate, RemixShot } from '#common/creation/remix.ts'
import { askFirst } from '#ui/creation/cloud/ask-first.tsx'
import {
  Button,
  Checkbox,
  Failure,
  Input,
  NativeSelect,
  ScriptTable,
  SideSheet,
  SideSheetContent,
  SideSheetDescription,
  SideSheetFooter,
  SideSheetHeader,
  SideSheetTitle,
} from '#ui/kit/parts/index.ts'
import {
  isOutOfRange,
  isTooShort,
  latestStart,
  lengthOf,
  type ShotScene,
  shotSceneOf,
  showing,
  startingAt,
} from './model/job.ts'
import type { RemixView } from './use-remix.ts'

/**
 * The order must match the cells of `ShotRow`, which are written out by hand. The widths add up to
 * 100%.
 */
const columns = [
  { title: '镜头', width: '6%' },
  { title: '时长', width: '10%' },
  { title: '画面素材', width: '23%' },
  { title: '原台词', width: '34%' },
  { title: '源起点（秒）', width: '15%' },
  { title: '锁定', width: '12%' },
]

type ShotEditorProps = RemixView & { candidate: RemixCandidate; onClose(): void }

/** Edits the shots of one video. Saving them orders a new version; the old video stays. */
export function ShotEditor({ remix, state, candidate, onClose }: ShotEditorProps) {
  const { draft, job, working, status, troubled } = state
  // A candidate without a plan gives an empty table.
  const planned = candidate.plan?.shots ?? []
  // The plan is only the initial value. If the candidate changes while the sheet stays mounted,
  // the edited shots are kept, so another candidate needs a new mount.
  const [shots, setShots] = useState(planned)
  // Has to stay below `useState`, because hooks must run in the same order on each render, with or
  // without a job.
  if (!job) return null
  const scene = shotSceneOf(draft, job)
  // One bad shot is enough to block saving. The block does not apply while `isOpen` holds, since
  // the button then only looks up the earlier request.
  const isBroken = shots.some(shot => isOutOfRange(shot, scene))
  const busy = working !== null
  /** The answer to these shots was lost: they are locked until the request was looked up. */
  const isOpen = draft.derivedIntent !== undefined
  // Compares contents, so an edit that is undone by hand counts as unchanged again. A cleared
  // start is NaN, which JSON writes as `null`, so it differs from a number such as 2 and counts as
  // a change.
  const changed = JSON.stringify(shots) !== JSON.stringify(planned)

  // Cancelling and closing the sheet both end up here. Nothing happens while work is going on, and
  // the question is put only if there are changes; a refusal keeps the sheet and its edits.
  async function leave() {
    if (busy) return
    const question = { title: '放弃尚未保存的镜头修改？', confirmLabel: '放弃修改', destructive: true }
    if (!changed || (await askFirst(question))) onClose()
  }
  async function save() {
    // The parentheses make `await` cover whichever call was chosen. A falsy result leaves the
    // sheet open with the shots as edited, so the user can try again.
    if (await (isOpen ? remix.queryChange() : remix.adjust(candidate.id, shots))) onClose()
  }

  return (
    <SideSheet open onOpenChange={() => void leave()}>
      <SideSheetContent className="remix-shots" closeDisabled={busy} unsaved={changed && !isOpen}>
        <SideSheetHeader>
          <SideSheetTitle className="paper-title">调整镜头</SideSheetTitle>
          <SideSheetDescription className="quiet">只修改画面安排，保留已确认声音；原视频保留。</SideSheetDescription>
        </SideSheetHeader>
        <ScriptTable label="混剪镜头编排" columns={columns} minWidth={810}>
          {shots.map((shot, index) => (
            <ShotRow
              key={shot.start}
              shot={shot}
              scene={scene}
              disabled={busy || isOpen}
              place={index + 1}
              onChange={next => setShots(shots.map((each, at) => (at === index ? next : each)))}
            />
          ))}
        </ScriptTable>
        {isBroken && <Failure title="有镜头超出素材范围或素材已过期，请检查后保存" />}
        {troubled && status && <Failure title="新版预览未能生成" cause={status} />}
        <SideSheetFooter>
          <Button variant="outline" disabled={busy} onClick={() => void leave()}>
            取消
          </Button>
          <Button busy={working === 'version'} disabled={(isBroken && !isOpen) || busy} onClick={() => void save()}>
            {isOpen ? '查询原修改请求' : '保存并生成新版预览'}
          </Button>
        </SideSheetFooter>
      </SideSheetContent>
    </SideSheet>
  )
}

type ShotRowProps = {
  shot: RemixShot
  /**
   * Counts from 1 and is used for display and labels only: 3 is shown as "03".
   */
  place: number
  scene: ShotScene
  disabled: boolean
  /**
   * Takes the whole new shot, not a partial change, as the parent puts it in place of the old one.
   */
  onChange(shot: RemixShot): void
}

function ShotRow({ shot, place, scene, disabled, onChange }: ShotRowProps) {
  // The shot's own `locked` freezes its asset and its start, but not the checkbox, or it could
  // never be unlocked. An `asset_id` that is no longer in the scene gets an extra option, so the
  // select can still show it as removed.
  const { asset_id, source_start, text, locked } = shot
  // The upper limit for the start field. If it is `undefined` there is no valid range and the
  // field is disabled. An emptied field passes NaN on to `startingAt`, and a start that is not
  // finite is shown as blank.
  const latest = latestStart(shot, scene)
  return (
    <tr>
      <td>{String(place).padStart(2, '0')}</td>
      <td>{Number(lengthOf(shot).toFixed(2))}秒</td>
      <td>
        <NativeSelect
          aria-label={`镜头 ${place} 素材`}
          value={asset_id}
          disabled={locked || disabled}
          onChange={event => onChange(showing(shot, event.target.value, scene))}
        >
          {!scene.assets.some(({ id }) => id === asset_id) && <option value={asset_id}>素材已移除</option>}
          {scene.assets.map(asset => (
            <option key={asset.id} value={asset.id} disabled={isTooShort(asset, shot)}>
              {asset.name}
            </option>
          ))}
        </NativeSelect>
      </td>
      <td>{text}</td>
      <td>
        <Input
          type="number"
          aria-label={`镜头 ${place} 源起点`}
          min={0}
          step={0.1}
          max={latest}
          value={Number.isFinite(source_start) ? source_start : ''}
          disabled={locked || disabled || latest === undefined}
          onChange={event => onChange(startingAt(shot, event.target.valueAsNumber))}
        />
      </td>
      <td>
        <Checkbox
          label="锁定"
          aria-label={`锁定镜头 ${place}`}
          checked={locked}
          disabled={disabled}
          onChange={next => onChange({ ...shot, locked: next })}
        />
      </td>
    </tr>
  )
}
