import { PictureInPicture2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, ConfirmDialog } from '#ui/kit/parts/index.ts'
import { AssetPreview, EffectChoiceCard, EffectSwitchRow } from '../../card/index.ts'
import { PipTimelineEditor } from './pip-timeline-editor.tsx'
import { savedConfig, usableConfig } from './timeline.ts'
import './pip.css'

const TITLE = '手动画中画'

/** The tab "手动画中画". Its editor stands beside both layouts: deleting the last bound material doesn't end the editing. */
export function PipCard({ disabled }: { disabled: boolean }) {
  const { state, read, update } = useWorkflow()
  const [asking, setAsking] = useState(false)
  const [editing, setEditing] = useState(false)
  const bindings = savedConfig(state)?.bindings ?? []
  const [first] = bindings
  const isWanted = state.pip && !disabled
  const lacksMaterial = isWanted && !first
  useEffect(() => {
    if (lacksMaterial && !usableConfig(read())) setEditing(true)
  }, [lacksMaterial, read])

  const toggle = (on: boolean) => (on && state.styleEnabled ? setAsking(true) : update({ pip: on }))
  const edit = () => setEditing(true)
  return (
    <>
      {first ? (
        <EffectChoiceCard
          title={TITLE}
          name={first.name || '已配置画中画'}
          description={`已绑定 ${bindings.length} 个素材，可进入弹窗调整时间轴与素材。`}
          note="显示当前绑定素材；最终位置与时长按已保存的时间轴配置生成。"
          cover={<AssetPreview id={first.asset_id} name={first.name} video />}
          enabled={state.pip}
          disabled={disabled}
          onToggle={toggle}
          onRemove={() => update({ pip: false, pipConfig: undefined })}
          chooseLabel="编辑画中画"
          onChoose={edit}
        />
      ) : (
        <section className="pip-empty" aria-label="手动画中画配置">
          <header className="beside">
            <div>
              <h2>{TITLE}</h2>
              <p className="quiet">选择补充素材，并绑定当前原片的时间轴。</p>
            </div>
            <EffectSwitchRow label={TITLE} checked={state.pip} disabled={disabled} onCheckedChange={toggle} />
          </header>
          <div className="face">
            <PictureInPicture2 className="icon" />
            <h3>尚未配置素材</h3>
            <p>使用现有素材与时间轴编辑器完成配置。</p>
            <Button variant="secondary" size="sm" disabled={disabled} onClick={isWanted ? edit : () => toggle(true)}>
              {isWanted ? '编辑画中画' : '配置画中画'}
            </Button>
          </div>
        </section>
      )}
      {editing && !disabled && <PipTimelineEditor onClose={() => setEditing(false)} />}
      <ConfirmDialog
        open={asking}
        title="切换画中画"
        text="风格包装和手动画中画只能选择一个，开启画中画会关闭风格包装，是否继续？"
        confirmLabel="继续"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          update({ pip: true, styleEnabled: false })
          setAsking(false)
        }}
      />
    </>
  )
}
