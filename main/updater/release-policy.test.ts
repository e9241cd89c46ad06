/*
 * Checks versions, file names and download addresses against the shipped configuration. `nameOf`
 * and `own` start from valid input, so each refused case differs from it in one respect.
 */
import { expect, test } from 'vitest'
import config from './release-config.json' with { type: 'json' }
import { artifactName, displayVersion, downloadUrl, releasePlan } from './release-policy.ts'

// Only one ".0" at the very end is dropped: "2.0.0" keeps its middle zero, and "2.0.10" ends in
// "10" and stays whole.
test.each([
  ['2.4.0', 'V2.4'],
  ['2.0.0', 'V2.0'],
  ['2.4.1', 'V2.4.1'],
  ['2.0.10', 'V2.0.10'],
  ['1.4.0-rc.1', 'V1.4.0-rc.1'],
])('%s is shown as %s', (version, shown) => {
  expect(displayVersion(version)).toBe(shown)
})

// Among them a leading zero, an empty suffix and a trailing space.
test.each(['2.4', 'v2.4.0', '2.04.0', '2.4.0-', '2.4.0 '])('%j is no version', version => {
  expect(() => displayVersion(version)).toThrow('客户端版本号无效')
})

const windows = { version: '1.2.0', platform: 'win32', arch: 'x64', format: 'exe' }
const nameOf = (change: object) => artifactName({ ...windows, ...change }, config)
const own = { productName: config.productName, name: config.packageName, version: '1.2.0' }

test('only proper packages of this product get a public address', () => {
  expect(downloadUrl(nameOf({}), config)).toBe('https://morvia.example/downloads/morvia-v1.2.0-win-x64.exe')
  const test = nameOf({ testLoginPackage: true })
  expect(test).toBe('morvia-v1.2.0-test-win-x64.exe')
  // The refusals are functions, so that each throws inside its own `expect` and not while the list
  // is built.
  for (const [refused, message] of [
    [() => downloadUrl(test, config), '公开下载仅允许正式包的固定文件名'],
    [() => downloadUrl(nameOf({}), config, 'https://other.example/'), '下载入口必须使用已配置的 HTTPS 官网域名'],
    [() => nameOf({ arch: 'arm64' }), '发行平台限 Windows x64、Mac Apple Silicon 和 Mac Intel'],
    [() => nameOf({ platform: 'darwin' }), '文件格式与发行平台不匹配'],
    [() => releasePlan({ ...own, name: 'other' }, config), '桌面名称已固定为Morvia AI，包标识为 morvia-agent'],
    [() => releasePlan({ ...own, version: '1.2' }, config), '客户端版本必须采用明确的三段版本号'],
  ] as const)
    expect(refused).toThrow(message)
})
