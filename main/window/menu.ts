import type { DesktopShell, Menu, MenuItem, Window } from '#platform/shell/index.ts'
import { displayVersion } from '../updater/release-policy.ts'
import type { WebLoader } from '../web-loader/loader.ts'

export type MenuOptions = {
  shell: Pick<DesktopShell, 'setMenu' | 'openDialog' | 'message'>
  platform: NodeJS.Platform
  productName: string
  version: string
  window(): Window | null
  /** Null when remote interface resources are off. */
  loader: Pick<WebLoader, 'queueRestore'> | null
  /** Starts a manual check. */
  checkForUpdate(): Promise<unknown>
}

/** Installs the application menu. */
export function buildMenu(options: MenuOptions): void {
  const { shell, platform, productName, version, window, loader, checkForUpdate } = options
  const isMac = platform === 'darwin'

  const item = (label: string, role: string): MenuItem => ({ label, role })
  /** Reports a failed menu action in a message box. */
  const action = (label: string, work: () => Promise<unknown>, key?: string): MenuItem => ({
    label,
    key,
    async click() {
      try {
        await work()
      } catch (error) {
        console.warn(`${label}：操作未完成`, error)
        await shell.message(window(), { message: '操作未完成，请稍后重试' })
      }
    },
  })

  async function openProject() {
    const files = await shell.openDialog(window(), { filters: [{ name: '项目文件', extensions: ['json'] }] })
    if (files.length === 0) return
    await shell.message(window(), { message: '暂不支持导入此项目文件', detail: '请在工作台中编辑内容。' })
  }
  const about = async () =>
    shell.message(window(), {
      title: productName,
      message: productName,
      detail: `${productName} 桌面客户端\n版本：${displayVersion(version)}`,
      buttons: ['好'],
    })

  const program: Menu = {
    label: productName,
    items: [
      item(`关于${productName}`, 'about'),
      'separator',
      item('服务', 'services'),
      item(`隐藏${productName}`, 'hide'),
      item('隐藏其他', 'hideOthers'),
      item('显示全部', 'unhide'),
      'separator',
      item('退出', 'quit'),
    ],
  }
  const windows: Menu = isMac
    ? { label: '窗口', role: 'windowMenu', items: [] }
    : {
        label: '窗口',
        items: [
          item('最小化', 'minimize'),
          item('关闭', 'close'),
          { label: '全部关闭', click: () => window()?.close() },
        ],
      }

  shell.setMenu([
    ...(isMac ? [program] : []),
    {
      label: '文件',
      items: [
        { label: '新建项目', key: 'CmdOrCtrl+N', disabled: true },
        action('打开项目', openProject, 'CmdOrCtrl+O'),
        item('退出', 'quit'),
      ],
    },
    {
      label: '编辑',
      items: [
        item('撤销', 'undo'),
        item('重做', 'redo'),
        'separator',
        item('剪切', 'cut'),
        item('复制', 'copy'),
        item('粘贴', 'paste'),
        item('全选', 'selectAll'),
      ],
    },
    {
      label: '视图',
      items: [
        item('重新加载', 'reload'),
        item('强制重新加载', 'forceReload'),
        item('切换开发者工具', 'toggleDevTools'),
        item('切换全屏', 'togglefullscreen'),
      ],
    },
    windows,
    {
      label: '帮助',
      items: [
        action('检查更新…', checkForUpdate),
        ...(loader ? [action('恢复内置界面', () => loader.queueRestore())] : []),
        action('关于', about),
      ],
    },
  ])
}
