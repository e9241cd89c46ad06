/*
 * Plays both sides of one running shell: `setting.shell` makes the program's calls, and `user`,
 * connected through the debug socket, answers dialogs, clicks menus and reads the log. The tests
 * share the shell, its window and the log, so each has to leave no held dialog or unused answer
 * behind. For the same reason they look only at the log's last entries.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Window } from '../../index.ts'
import { bounds, html, startShell } from '../fixture.ts'
import { connectToShell } from '../testing.ts'

let setting: Awaited<ReturnType<typeof startShell>>
let user: Awaited<ReturnType<typeof connectToShell>>
let window: Window

beforeAll(async () => {
  // The process id keeps the socket names of parallel runs apart.
  const socket = `desktop-${process.pid}`
  setting = await startShell({ debug: { socket } })
  user = await connectToShell(socket)
  const { shell } = setting
  // The textarea is there for the menu test, which selects its text.
  shell.partition().serve('app', async () => html('<title>x</title><textarea></textarea>'))
  window = await shell.createWindow({ bounds })
  await window.page.load('app://ui/')
})
afterAll(async () => {
  user.close()
  await setting.end()
})

test('dialogs take the prepared answer, stay open where they are held, and are cancelled otherwise', async () => {
  const { shell } = setting
  // An answer is kept by kind and used once, so the order of these two doesn't matter.
  await user.answer('save', '/tmp/海报.png')
  await user.answer('message', '留下')
  expect(await shell.saveDialog(window, { path: '/tmp/a.png' })).toBe('/tmp/海报.png')
  // "留下" is the second button, so its index 1 comes back.
  expect(await shell.message(window, { message: '离开吗', buttons: ['离开', '留下'] })).toBe(1)
  expect(await shell.openDialog(window, { multiple: true })).toEqual([])
  // The prepared answer is used up. The box counts as cancelled, which is its last button: index 2
  // of three.
  expect(await shell.message(window, { message: '离开吗', buttons: ['离开', '留下', '取消'] })).toBe(2)

  await user.hold()
  // Not awaited, because the dialog stays open until the answer below.
  const answer = shell.openDialog(window, { title: '打开' })
  expect((await user.log()).at(-1)).toEqual({ dialog: 'open', options: { title: '打开' }, answered: false })
  await user.answer('open', ['/tmp/a.json'])
  expect(await answer).toEqual(['/tmp/a.json'])
  // Otherwise the next test's second confirm would wait for an answer without end.
  await user.hold(false)
})

test("the page's own boxes are the program's", async () => {
  setting.shell.describe({ name: '工作台' })
  await user.answer('message', '确定')
  // The single answer serves the first confirm. The second finds none and is cancelled, so it
  // gives false; alert returns undefined, which arrives as null inside the list.
  expect(await window.page.run("[confirm('删除?'), confirm('删除?'), alert('好了')]")).toEqual([true, false, null])
  expect((await user.log()).at(-1)).toMatchObject({ options: { title: '工作台', message: '好了' } })
})

test('the menu works by path, by key and by standard role', async () => {
  const open = vi.fn()
  setting.shell.setMenu([
    {
      label: '文件',
      items: [
        { label: '新建', key: 'CmdOrCtrl+N', disabled: true },
        'separator',
        { label: '打开', key: 'CmdOrCtrl+O', click: open },
      ],
    },
    { label: '编辑', items: [{ label: '全选', role: 'selectAll' }] },
  ])
  await user.clickMenu('文件/打开')
  expect(open).toHaveBeenCalledOnce()
  await expect(user.clickMenu('文件/新建')).rejects.toThrow('disabled')
  // A race: the key may reach the page before the new menu does.
  const pressed = async () => {
    await window.page.run("dispatchEvent(new KeyboardEvent('keydown', { key: 'o', ctrlKey: true })); 0")
    return open.mock.calls.length
  }
  // The click above already counted one call, so only a second one proves the key. Polling may
  // press it several times, hence no exact number.
  await expect.poll(pressed).toBeGreaterThan(1)

  // The editing command acts on the focused field. The braces keep `area` out of the page's global
  // scope.
  await window.page.run("{ const area = document.querySelector('textarea'); area.value = '全部'; area.focus() }")
  await user.clickMenu('编辑/全选')
  // The menu sends the command without waiting for its effect, so the selection is polled.
  await expect.poll(() => window.page.run('getSelection().toString()')).toBe('全部')
})

test('the clipboard keeps text and HTML as they are', async () => {
  const content = { text: '标题', html: '<p style="color: red">标题</p>' }
  await setting.shell.copy(content)
  // Reading the clipboard from a page needs this permission; the copy above doesn't go through
  // this page.
  setting.shell.partition().allow(({ name }) => name === 'clipboard-read')
  await window.page.load('app://ui/reader')
  const read = `navigator.clipboard.read().then(([item]) =>
    Promise.all(['text/plain', 'text/html'].map(async type => (await item.getType(type)).text())))`
  expect(await window.page.run(read)).toEqual([content.text, content.html])
})

test('pictures are fitted, resized and encoded; anything else is none', async () => {
  const { shell } = setting
  const picture = await window.page.capture()
  if (!picture) throw new Error('no picture')
  const small = await shell.recode(picture, { fit: 90, type: 'png' })
  // The picture's sides are 3 to 2, so a width of 90 gives a height of 60, and 450 below gives
  // 300.
  expect(small).toMatchObject({ width: 90, height: 60 })
  // `fit` is only an upper limit: a picture 90 wide isn't enlarged to 320.
  expect(await shell.recode(small?.bytes ?? picture, { fit: 320, type: 'png' })).toMatchObject({ width: 90 })
  const jpeg = await shell.recode(picture, { width: 450, type: 'jpeg', quality: 0.85 })
  expect(jpeg).toMatchObject({ width: 450, height: 300 })
  // Every JPEG file starts with these three bytes.
  expect([...(jpeg?.bytes.subarray(0, 3) ?? [])]).toEqual([0xff, 0xd8, 0xff])
  // Three letters of text are no picture that can be decoded; the result is null, not an error.
  expect(await shell.recode(new TextEncoder().encode('GIF'), { fit: 1, type: 'png' })).toBeNull()
})

test('what the desktop would open is written down', async () => {
  const { shell, folder } = setting
  await shell.openAddress('https://example.com/')
  await shell.reveal(folder)
  // A missing folder is turned down before anything is logged, so the last two entries are still
  // the address and the revealed folder.
  expect(await shell.openFolder(`${folder}/nowhere`)).toBe(false)
  expect((await user.log()).slice(-2)).toEqual([{ opened: 'https://example.com/' }, { revealed: folder }])
})
