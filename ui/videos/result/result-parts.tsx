import { Download } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { FinishWithOriginalDialog } from '#ui/creation/pieces/index.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import type { Result } from './use-result.ts'

type VersionPlayerProps = Pick<Result, 'version' | 'media'> & {
  size: { width?: number; height?: number }
  children: ReactNode
}

/** The chosen version, as large as the page allows; the children are shown while there is nothing to play. */
export const VersionPlayer = ({ version, media, size, children }: VersionPlayerProps) =>
  version && media.url ? (
    <AspectFitFrame dimensions={size}>
      <VideoPlayer key={version.asset.id} times label="生成视频预览" src={media.url} recover={media.recover} />
    </AspectFitFrame>
  ) : (
    <div className="nothing">{children}</div>
  )

export const SaveButton = ({ saving, disabled, onSave }: { saving: boolean; disabled: boolean; onSave(): void }) => (
  <Button variant="outline" busy={saving} disabled={disabled} onClick={onSave}>
    <Download className="icon" />
    {saving ? '保存中…' : '下载视频'}
  </Button>
)

/** "不用包装与封面", with a confirmation. */
export function FinishButton({
  busy,
  disabled,
  onFinish,
}: {
  busy: boolean
  disabled: boolean
  /** Leads to another page; after a failure it can be tried again. */
  onFinish(): void
}) {
  const [asking, setAsking] = useState(false)
  return (
    <>
      <Button variant="outline" size="lg" disabled={disabled} onClick={() => setAsking(true)}>
        不用包装与封面
      </Button>
      <FinishWithOriginalDialog open={asking} onOpenChange={setAsking} busy={busy} onConfirm={onFinish} />
    </>
  )
}

/** What is known about the version, a line each. */
export const Facts = ({ rows }: { rows: readonly (readonly [name: string, value: ReactNode])[] }) => (
  <dl className="result-facts">
    {rows.map(([name, value]) => (
      <div key={name}>
        <dt className="quiet">{name}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
)
