/*
 * Renders what floats above a page: dialogs, a side sheet, a menu, toasts and a confirmation. The
 * dialogs, the side sheet and the menu are opened by their own trigger elements and need no state
 * here. The confirmation has no trigger: one state value decides whether it is open, busy or
 * showing an error, and its buttons move that value on. Toasts aren't part of the rendered tree
 * here; event handlers raise them by calling the toast module.
 */
import { Copy, Ellipsis, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { toast } from '../../notices/toasts.ts'
import {
  Button,
  Checkbox,
  ConfirmDialog,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  Field,
  Input,
  Menu,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuTrigger,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  SideSheet,
  SideSheetContent,
  SideSheetHeader,
  SideSheetTitle,
  SideSheetTrigger,
  Tool,
} from '../index.ts'
import { Sheet } from './sheet.tsx'

/**
 * The long dialog gets 40 generated paragraphs, numbered from 1 because the index starts at 0. The
 * index is good enough as key, since that list never changes its order or length. The error toast
 * carries an action of its own, whose run raises a second toast when it is pressed.
 */
export function Over() {
  // One value instead of several booleans, so the confirmation can't be busy and failed at once.
  // The dialog is open for everything but 'no', which keeps it on screen while the work runs and
  // after it has failed. Cancelling sets 'no'.
  const [asked, setAsked] = useState<'no' | 'open' | 'busy' | 'failed'>('no')
  // Simulates a deletion that fails: nothing is removed. Pressing confirm goes from 'open' to
  // 'busy', and after the delay to 'failed', which shows the error inside the still open dialog.
  // Confirming again returns to 'busy', which takes the error away until the next timeout.
  const remove = () => {
    setAsked('busy')
    // The delay of 1500 ms keeps the busy state visible for a second and a half; without it
    // 'failed' would replace 'busy' at once.
    setTimeout(() => setAsked('failed'), 1500)
  }
  return (
    <Sheet title="浮在上面的">
      <div className="beside" style={{ flexWrap: 'wrap' }}>
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">弹窗</Button>
          </DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>添加声音</DialogTitle>
              <DialogDescription>录一段话，或上传一段录音。</DialogDescription>
            </DialogHeader>
            <Field label="名称">
              <Input />
            </Field>
            <Field label="场景">
              <Select>
                <SelectTrigger>
                  <SelectValue placeholder="请选择" />
                </SelectTrigger>
                <SelectContent>
                  <SelectItem value="a">口播</SelectItem>
                  <SelectItem value="b">直播</SelectItem>
                </SelectContent>
              </Select>
            </Field>
            <DialogFooter>
              <DialogClose asChild>
                <Button variant="outline">取消</Button>
              </DialogClose>
              <Button onClick={() => toast.success('声音已添加')}>保存</Button>
            </DialogFooter>
          </DialogContent>
        </Dialog>
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">很长的弹窗</Button>
          </DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>用户协议</DialogTitle>
            </DialogHeader>
            {Array.from({ length: 40 }, (_, line) => (
              <p key={String(line)}>第 {line + 1} 条：请在使用前仔细阅读每一条内容。</p>
            ))}
          </DialogContent>
        </Dialog>
        <SideSheet>
          <SideSheetTrigger asChild>
            <Button variant="outline">侧边栏</Button>
          </SideSheetTrigger>
          <SideSheetContent>
            <SideSheetHeader>
              <SideSheetTitle>顾客标签</SideSheetTitle>
            </SideSheetHeader>
            <Checkbox label="老顾客" checked onChange={() => {}} />
          </SideSheetContent>
        </SideSheet>
        <Button variant="outline" onClick={() => setAsked('open')}>
          确认
        </Button>
        <Menu>
          <MenuTrigger asChild>
            <Tool label="更多">
              <Ellipsis className="icon" />
            </Tool>
          </MenuTrigger>
          <MenuContent align="start">
            <MenuLabel>作品</MenuLabel>
            <MenuItem>
              <Pencil className="icon" />
              重命名
            </MenuItem>
            <MenuItem disabled>
              <Copy className="icon" />
              复制
            </MenuItem>
            <MenuSeparator />
            <MenuItem destructive>
              <Trash2 className="icon" />
              删除
            </MenuItem>
          </MenuContent>
        </Menu>
      </div>
      <div className="beside" style={{ flexWrap: 'wrap' }}>
        <Button variant="ghost" onClick={() => toast.info('请在桌面客户端检查更新')}>
          info
        </Button>
        <Button variant="ghost" onClick={() => toast.success('作品已删除')}>
          success
        </Button>
        <Button variant="ghost" onClick={() => toast.warning('素材较大，上传可能需要几分钟')}>
          warning
        </Button>
        <Button
          variant="ghost"
          onClick={() =>
            toast.error('退出失败，请检查网络后重试', {
              description: '账号仍保持登录，没有内容丢失。',
              action: { label: '重试', run: () => toast.success('已退出') },
            })
          }
        >
          error
        </Button>
      </div>
      <ConfirmDialog
        open={asked !== 'no'}
        title="删除此作品？"
        text="将删除「早安小满，第二只半价」的本机工程、云端工程和项目文件，无法恢复。已下载到下载目录的文件会保留。"
        confirmLabel="确认删除"
        destructive
        busy={asked === 'busy'}
        error={asked === 'failed' && '删除失败，请检查网络后重试'}
        onConfirm={remove}
        onCancel={() => setAsked('no')}
      />
    </Sheet>
  )
}
