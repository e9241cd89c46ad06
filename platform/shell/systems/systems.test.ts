import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { describe, expect, onTestFinished, test } from 'vitest'
import { findBrowser } from './browsers.js'
import type { Command } from './contract.ts'
import { createSystemDialogs, systems } from './index.ts'

const standIn = fileURLToPath(new URL('stand-in.mjs', import.meta.url))

describe.each(Object.entries(systems))('the dialogs of %s', (name, system) => {
  const dialogsFor = (user: string) => {
    const act = (command: Command) => ({
      ...command,
      program: process.execPath,
      args: [standIn, name, user, ...command.args],
    })
    return createSystemDialogs({
      ...system,
      saveDialog: question => act(system.saveDialog(question)),
      folderDialog: question => act(system.folderDialog(question)),
    })
  }

  test('names arrive and come back as they are, whatever a shell or script would make of them', async () => {
    const folder = mkdtempSync(join(tmpdir(), '我的 "作品" $(id) %PATH% & \'-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    const path = join(folder, '海报 `1`; "$HOME" 😀.png')
    const dialogs = dialogsFor('accepts')
    const filters = [{ name: '图片', extensions: ['png'] }]
    expect(await dialogs.save({ path, filters })).toBe(path)
    expect(await dialogs.folder({ path: folder })).toBe(`${folder}/`)
  })

  test('one that can’t open says so; only the user cancels', async () => {
    expect(await dialogsFor('cancels').save({ path: '海报.png' })).toBeNull()
    expect(await dialogsFor('cancels').folder({})).toBeNull()
    await expect(dialogsFor('sees nothing').folder({})).rejects.toThrow('对话框未能打开')
    const missing = { ...system, saveDialog: () => ({ program: '/no/such/program', args: [] }) }
    await expect(createSystemDialogs(missing).save({})).rejects.toThrow('对话框未能打开')
  })
})

test('whoever has only Edge gets Edge, and a browser that was named comes first', () => {
  const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'
  const environment = { 'ProgramFiles(x86)': 'C:\\Program Files (x86)' }
  const find = (more: object) =>
    findBrowser({ platform: 'win32', exists: path => [edge, 'D:\\b.exe'].includes(path), ...more })
  expect(find({ environment })).toBe(edge)
  expect(find({ environment: { ...environment, SHELL_CHROMIUM: 'D:\\b.exe' } })).toBe('D:\\b.exe')
  expect(find({ environment: {} })).toBeUndefined()
})
