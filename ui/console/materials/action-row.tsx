/*
 * Renders the cancel and save buttons of a material editor; after an unclear save, a notice
 * appears and the same save button offers to query the earlier result, unless a request is
 * running.
 */
import { Button } from '#ui/kit/parts/index.ts'
import type { MaterialEditor } from './use-material-editor.ts'

export const ActionRow = ({ editor, confirm }: { editor: MaterialEditor; confirm: string }) => (
  <footer className="actions">
    {editor.unclear && (
      <p className="note small" role="status">
        回执未确认，请重试原保存请求。
      </p>
    )}
    <Button variant="outline" disabled={editor.locked} onClick={editor.cancel}>
      取消
    </Button>
    <Button busy={editor.busy} disabled={!editor.canSave} onClick={() => void editor.save()}>
      {editor.busy ? '提交中…' : editor.unclear ? '查询原保存结果' : confirm}
    </Button>
  </footer>
)
