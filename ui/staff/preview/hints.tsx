/*
 * Explains the limits of the preview and the mutual-follow event, both through one shared info
 * icon with a tooltip.
 */
import { Info } from 'lucide-react'
import { Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'

/** An info icon with a tooltip. */
const Hint = ({ label, lines }: { label: string; lines: readonly string[] }) => (
  <Tooltip delayDuration={100}>
    <TooltipTrigger className="preview-hint" aria-label={label}>
      <Info className="icon" />
    </TooltipTrigger>
    <TooltipContent>
      {lines.map(line => (
        <p key={line}>{line}</p>
      ))}
    </TooltipContent>
  </Tooltip>
)

/**
 * Each line is also the React key of its paragraph, so the lines of one hint must differ from each
 * other.
 */
export const PreviewScopeHint = () => (
  <Hint
    label="预览范围说明"
    lines={[
      '预览功能主要用于预览AI效果、调整配置；',
      '当前仅支持单个AI员工效果预览，不支持团队切换；',
      '不支持预览以下功能：延迟回复、回复内容检查、沉默追问、工作范围和暂停接待',
    ]}
  />
)

export const MutualFollowHint = () => (
  <Hint
    label="互相关注事件说明"
    lines={['包含 3 类事件：', '我们已相互关注，开始聊天吧', '你们已相互关注', '也关注了你噢']}
  />
)
