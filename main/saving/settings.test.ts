/*
 * Checks the download folder setting against real folders and a real settings file, with a fake
 * shell for the dialog and the system folders. A folder has to come from the dialog or from the
 * stored file before it can be saved, so the tests first choose one or write the file themselves.
 * Results are read back through the settings functions and from the disk.
 */
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createSettings } from './settings.ts'

async function setUp() {
  // The system's temporary folder may itself be a link. Without resolving it, the comparisons with
  // resolved paths further down would fail.
  const root = await realpath(await mkdtemp(join(tmpdir(), 'settings-')))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const userData = join(root, 'user-data')
  const videos = join(root, 'videos')
  await mkdir(videos)
  // Held in an object so that a test can change the answer after the shell has been built.
  const dialog = { answer: [videos] }
  const shell = {
    folders: { appData: root, downloads: '/system/downloads', home: root, temp: root, userData },
    openDialog: async () => dialog.answer,
    // The answer false stands for a folder that couldn't be opened, which one test expects to
    // become an error.
    openFolder: async () => false,
  }
  const settings = createSettings({ shell, window: () => null, userData })
  return { root, userData, videos, dialog, settings }
}

test('only a folder from the dialog is taken, links resolved; null gives the system folder back', async () => {
  const { root, userData, videos, dialog, settings } = await setUp()
  const refused = '请使用选择文件夹按钮'
  await expect(settings.saveSettings({ downloadDirectory: videos })).rejects.toThrow(refused)
  await symlink(videos, join(root, 'link'))
  dialog.answer = [join(root, 'link')]
  expect(await settings.chooseDirectory()).toBe(videos)
  await settings.saveSettings({ downloadDirectory: videos })
  expect(await settings.downloadDirectory()).toBe(videos)
  // Accepting the folder must leave no file behind in it.
  expect(await readdir(videos)).toEqual([])

  // A missing key leaves the stored folder as it is, whereas null below removes the choice.
  await settings.saveSettings({})
  expect(JSON.parse(await readFile(join(userData, 'dovrel-settings.json'), 'utf8'))).toEqual({
    downloadDirectory: videos,
  })
  await settings.saveSettings({ downloadDirectory: null })
  expect(await settings.downloadDirectory()).toBe('/system/downloads')
})

test('the folder of an earlier run may be kept, but must still be there', async () => {
  const { userData, videos, settings } = await setUp()
  await mkdir(userData)
  await writeFile(join(userData, 'dovrel-settings.json'), JSON.stringify({ downloadDirectory: videos, other: 1 }))
  await settings.saveSettings({ downloadDirectory: videos })
  await expect(settings.openDownloadDirectory()).rejects.toThrow('无法打开下载目录，请检查目录权限')
  await rm(videos, { recursive: true })
  await expect(settings.saveSettings({ downloadDirectory: videos })).rejects.toThrow('目录不存在')
  await expect(settings.openDownloadDirectory()).rejects.toThrow('下载文件夹已移动或不存在，请修改目录')
  expect(await settings.readSettings()).toEqual({ downloadDirectory: videos })
})

test('what can’t be read for a moment keeps no result from being saved', async () => {
  const { userData, videos, settings } = await setUp()
  const file = join(userData, 'dovrel-settings.json')
  // A folder in the file's place makes reading fail with something other than "not found".
  // Downloads fall back to the system folder, but saving settings is refused.
  await mkdir(file, { recursive: true })
  expect(await settings.downloadDirectory()).toBe('/system/downloads')
  await expect(settings.saveSettings({})).rejects.toThrow('下载设置暂时无法读取')
  await rm(file, { recursive: true })
  await writeFile(file, JSON.stringify({ downloadDirectory: videos }))
  // The earlier failure must not be remembered: the file is read anew.
  expect(await settings.downloadDirectory()).toBe(videos)
})

// The last value shows that one unknown key is enough for a refusal, since null alone is accepted
// for the folder.
test.each([null, [], 'x', { other: 1 }, { downloadDirectory: null, other: 1 }])('%j is no settings', async value => {
  const { settings } = await setUp()
  await expect(settings.saveSettings(value)).rejects.toThrow('设置无效')
})

test.each(['{"downloadDirectory":"videos"}', '{"downloadDirectory":7}', 'null', '{'])(
  'a file with %s counts as empty',
  async text => {
    const { userData, settings } = await setUp()
    await mkdir(userData)
    await writeFile(join(userData, 'dovrel-settings.json'), text)
    expect(await settings.readSettings()).toEqual({})
  },
)

test('changes at the same moment are applied one after the other', async () => {
  const { userData, videos, settings } = await setUp()
  await settings.chooseDirectory()
  // All three start before any has finished. Applied in order they give null, then the folder,
  // then no change. If the last one worked from the empty state at the start, the folder could be
  // lost.
  await Promise.all([
    settings.saveSettings({ downloadDirectory: null }),
    settings.saveSettings({ downloadDirectory: videos }),
    settings.saveSettings({}),
  ])
  expect(await settings.readSettings()).toEqual({ downloadDirectory: videos })
  expect(await readdir(userData)).toEqual(['dovrel-settings.json'])
})

test.runIf(process.platform === 'linux')('a folder that takes no files is refused', async () => {
  const { dialog, settings } = await setUp()
  // On Linux this is a folder in which even root can't create files.
  dialog.answer = ['/proc']
  const downloadDirectory = await settings.chooseDirectory()
  await expect(settings.saveSettings({ downloadDirectory })).rejects.toThrow('这个文件夹无法写入，请选择其他下载位置')
})
