import { Failure } from '#ui/kit/parts/index.ts'
import './orders.css'

type ProgressBarProps = {
  label: string
  percent: number | undefined
  text: string
  /** The text says why nothing is known just now. */
  unreachable?: boolean
}

/** How far an order is, as a large figure and as a bar. */
export const ProgressBar = ({ label, percent, text, unreachable }: ProgressBarProps) => (
  <>
    {unreachable ? (
      <Failure
        title="暂时无法获取进度"
        cause={
          <>
            {text}
            <br />
            恢复后会自动继续，无需重新生成。
          </>
        }
      />
    ) : percent === undefined ? (
      <p className="order-figure">
        处理中<span className="dots">…</span>
      </p>
    ) : (
      <p className="order-figure counted">{percent}%</p>
    )}
    <progress
      className="progress"
      max={100}
      value={percent}
      aria-label={label}
      aria-valuetext={percent === undefined ? text : `${percent}%，${text}`}
    />
  </>
)
