import { Copy, Eye, EyeOff } from 'lucide-react'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Tool } from '#ui/kit/parts/index.ts'

type CopyToolProps = {
  label: string
  text: string
  /** What is said once the text lies in the clipboard, and where it couldn't get there. */
  done: string
  failed: string
}

export const CopyTool = ({ label, text, done, failed }: CopyToolProps) => (
  <Tool
    label={label}
    onClick={() =>
      void copyText(text).then(
        () => toast.success(done),
        () => toast.error(failed),
      )
    }
  >
    <Copy className="icon" />
  </Tool>
)

const MASK = '•'.repeat(24)

type SecretValueProps = Omit<CopyToolProps, 'label' | 'text'> & {
  name: string
  /** Null while it is hidden. Its owner forgets it with the page or dialog. */
  secret: string | null
  disabled?: boolean
  /** Shows or hides it. Absent where it is only shown after a question of its own. */
  onToggle?(): void
}

/** A secret that stays hidden until somebody asks for it, and can only be copied while it is seen. */
export const SecretValue = ({ name, secret, disabled, onToggle, ...copy }: SecretValueProps) => (
  <span className="secret-value">
    <code>{secret ?? MASK}</code>
    {onToggle && (
      <Tool label={`${secret === null ? '显示' : '隐藏'}${name}`} disabled={disabled} onClick={onToggle}>
        {secret === null ? <Eye className="icon" /> : <EyeOff className="icon" />}
      </Tool>
    )}
    {secret !== null && <CopyTool {...copy} label={`复制${name}`} text={secret} />}
  </span>
)
