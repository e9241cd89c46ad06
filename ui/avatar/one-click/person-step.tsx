/*
 * Picks the person who speaks in the video, from a library of either photos or films. The kind,
 * the chosen person and the trimming of pauses are all kept in the shared workflow.
 */
import { FolderOpen } from 'lucide-react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { LabelledSwitch, SegmentedButtons } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button } from '#ui/kit/parts/index.ts'
import { AssetSelect, Step } from './pieces.tsx'

/**
 * Translates the button labels into the stored modes.
 */
const kinds = { 图片: 'image', 视频: 'video' } as const

/** Who is seen speaking. `onManage` opens the place where people of the chosen kind are uploaded. */
export function PersonStep({ onManage }: { onManage(): void }) {
  const { state, update } = useWorkflow()
  const { avatarMode, avatarId, trimPauses } = state
  const isFilm = avatarMode === 'video'
  // The library follows the kind, so an id from one isn't carried into the other: changing the
  // kind clears avatarId in the same update. Pressing the current kind again changes nothing and
  // keeps the person.
  const library = useCloudAssets(isFilm ? 'avatar' : 'photo')
  return (
    <Step number="02" name="数字人">
      <SegmentedButtons
        label="数字人类型"
        items={['图片', '视频']}
        value={isFilm ? '视频' : '图片'}
        onChange={kind => kinds[kind] !== avatarMode && update({ avatarMode: kinds[kind], avatarId: '' })}
      />
      <AssetSelect
        library={library}
        what="数字人形象"
        reloadLabel="刷新数字人列表"
        whenEmpty="还没有形象，点击“后台”上传。"
        value={avatarId}
        onChange={id => update({ avatarId: id })}
      >
        <Button variant="outline" onClick={onManage}>
          <FolderOpen className="icon" />
          后台
        </Button>
      </AssetSelect>
      <LabelledSwitch label="剪辑气口" checked={trimPauses} onCheckedChange={on => update({ trimPauses: on })} />
    </Step>
  )
}
