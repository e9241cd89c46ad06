/*
 * Tests how bundles, settings and presets behave, mostly by starting a host on made-up files and
 * calling it as a page would. `packageFiles` and `profile` build the map from path to content that
 * `startTestHost` takes. A test that gets a running host pushes its `stop` to `ends`, and the hook
 * after each test runs what is there.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { builtIn } from '#common/agent/names.ts'
import { startTestHost } from '../testing/host.ts'
import { patched } from './loader.ts'

const ends: (() => unknown)[] = []
afterEach(async () => {
  // `splice(0)` empties the list, so the next test doesn't stop the same host again. The ends run
  // one after another, the newest first.
  for (const end of ends.splice(0).reverse()) await end()
})

/** The files of a package with a host module, a page module and a bundle patch. */
function packageFiles(name: string, module: string, client = '') {
  const folder = `profiles/test/packages/${name}`
  const exports = { '.': './index.mjs', './client': './client.js' }
  return {
    [`${folder}/plugin.json`]: JSON.stringify({ name, exports, vav: { bundle: { patch: './bundle.yml' } } }),
    [`${folder}/index.mjs`]: module,
    [`${folder}/client.js`]: client,
    [`${folder}/bundle.yml`]: `- insert: [{ id: greeter, name: '${name}' }]`,
    [`${folder}/locale/zh.json`]: '{"meta": {"title": "问候", "description": "打招呼"}}',
  }
}
/**
 * `say` reads `config.words` at each call instead of copying it in `apply`; the settings test
 * depends on that. `times` is there only for the check of a number field.
 */
const greeter = `
export const inject = ['typert']
export const Config = { words: { type: 'text', default: '你好' }, times: { type: 'number', default: 1 } }
export const apply = (ctx, config) => void ctx.get('typert').expose('greeter', { say: () => config.words })
`
/**
 * With an empty list the package is a dependency but switched off, so it is listed with `enabled:
 * false`.
 */
const profile = (bundles: string[]) => ({
  'profiles/test/profile.json': JSON.stringify({
    kept: 1,
    dependencies: { '@shop/greeter': '' },
    vav: { profile: { bundles } },
  }),
})

test('patches insert, switch and set entries; an unknown id is passed over', () => {
  const base = [{ options: { id: 'a', name: 'x', config: { one: 1, two: 2 } }, disabled: false }]
  // The insert lands behind `a`. The second row merges its config, so `one` stays 1 and `two` goes
  // from 2 to 3. The third matches nothing and changes nothing.
  const rows = [{ insert: [{ id: 'b', name: 'y' }] }, { id: 'a', disabled: true, config: { two: 3 } }, { id: 'gone' }]
  expect(patched(base, rows, 'test')).toEqual([
    { options: { id: 'a', name: 'x', config: { one: 1, two: 3 } }, disabled: true },
    { options: { id: 'b', name: 'y', config: undefined }, disabled: false },
  ])
  expect(() => patched(base, [{ insert: [{ id: 'a', name: 'y' }] }], 'test')).toThrow('a second time')
})

test('a bundle is switched on and off while the host runs, and its settings are read at every use', async () => {
  const files = { ...packageFiles('@shop/greeter', greeter, '/* greeter page */'), ...profile([]) }
  const host = await startTestHost({ modelUrl: 'http://127.0.0.1:9', files })
  ends.push(host.stop)
  // Gives undefined when the result has no `value`, which is how the test sees that the method
  // isn't exposed.
  const say = async () => {
    const body = JSON.stringify({ payload: { args: {} } })
    const response = await fetch(`${host.origin}/api/greeter/say`, { method: 'POST', headers: host.headers, body })
    return ((await response.json()) as { result: { value?: string } }).result.value
  }
  let known = ''
  /** Fetches the page modules with the last ETag; empty when they haven't changed. */
  const modules = async () => {
    const response = await fetch(`${host.origin}/modules.js`, { headers: { ...host.headers, 'If-None-Match': known } })
    // The server sends the ETag with a 304 too, so the tag survives an unchanged answer.
    known = response.headers.get('etag') ?? ''
    return response.text()
  }
  // The title and description come from the `locale/zh.json` that `packageFiles` writes.
  const entry = { moduleName: '@shop/greeter', meta: { title: '问候', description: '打招呼' } }

  expect(await say()).toBeUndefined()
  expect(await modules()).not.toContain('greeter page')
  expect((await host.call('plugin/list', {})).entries).toEqual([{ ...entry, enabled: false }])
  await host.call('plugin/enable', { moduleName: '@shop/greeter', enabled: true })
  expect(await say()).toBe('你好')
  expect(await modules()).toContain('greeter page')
  // The call before stored the tag of this same content, so the answer is a 304 without a body.
  expect(await modules()).toBe('')

  // No restart is needed: the update is assigned into the very record that the plugin holds as its
  // config.
  await host.call('settings/update', { ns: 'greeter', value: { words: '欢迎' } })
  expect(await say()).toBe('欢迎')
  // A string doesn't fit a number field. The whole patch is checked before anything is written.
  await expect(host.call('settings/update', { ns: 'greeter', value: { times: '三' } })).rejects.toThrow('设置的值无效')

  await host.call('plugin/enable', { moduleName: '@shop/greeter', enabled: false })
  expect(await say()).toBeUndefined()
  expect((await host.call('plugin/list', {})).entries).toEqual([{ ...entry, enabled: false }])
})

test('a bundle that is switched on or off stays at its place in the list', async () => {
  const names = ['@shop/cashier', '@shop/greeter']
  // There is no `vav` section, so switching on must also work without a list of bundles.
  const manifest = { dependencies: Object.fromEntries(names.map(name => [name, ''])) }
  const packages = names.map(name => packageFiles(name, 'export const apply = () => {}'))
  const files = Object.assign({ 'profiles/test/profile.json': JSON.stringify(manifest) }, ...packages)
  const host = await startTestHost({ modelUrl: 'http://127.0.0.1:9', files })
  ends.push(host.stop)
  // The second package is the one switched: a list with the enabled ones first would move it up in
  // the first round.
  for (const enabled of [true, false]) {
    await host.call('plugin/enable', { moduleName: '@shop/greeter', enabled })
    const { entries } = await host.call('plugin/list', {})
    expect(entries.map(entry => [entry.moduleName, entry.enabled])).toEqual([
      ['@shop/cashier', false],
      ['@shop/greeter', enabled],
    ])
  }
})

test('a bundle whose preset does not start is not kept: the next start would fail', async () => {
  const preset = { id: 'clerk', name: '店员', order: 1, description: '', plugins: [{ id: 'a', name: '@shop/none' }] }
  const module = `export const apply = ctx => void ctx.get('agentPresets').register(${JSON.stringify(preset)})`
  const files = { ...packageFiles('@shop/greeter', module), ...profile([]) }
  const host = await startTestHost({ modelUrl: 'http://127.0.0.1:9', files })
  ends.push(host.stop)
  const enabled = host.call('plugin/enable', { moduleName: '@shop/greeter', enabled: true })
  await expect(enabled).rejects.toThrow('仍保持原来的状态')
  // This is the compact JSON that `profile` wrote. An indented rewrite would have a space after
  // the colon and not match, even with an empty list.
  expect(await readFile(join(host.home, 'profiles/test/profile.json'), 'utf8')).toContain('"bundles":[]')
  expect((await host.call('preset/list', {})).items.map(({ id }) => id)).toEqual(['standard'])
})

test('an agent of any plugin can look up what runs scripts: on Windows each is told to', async () => {
  const host = await startTestHost({ modelUrl: 'http://127.0.0.1:9', files: profile([]) })
  ends.push(host.stop)
  // The profile registers no preset `clerk`, so the tool has to be there whatever the preset.
  const tools = host.ctx.use('tools').list('clerk')
  expect(tools.map(({ name }) => name)).toContain('load_workspace_dependencies')
})

test('a copy in the profile takes the place of a built-in package, and what does not start is named', async () => {
  const name = builtIn('vav-web-search-deepseek')
  const files = packageFiles(name, `export const apply = () => { throw new Error('no licence') }`)
  // The start itself rejects, so there is no host to push to `ends`. The message has the id of the
  // entry, not the package's name.
  await expect(startTestHost({ modelUrl: 'http://127.0.0.1:9', files })).rejects.toThrow(
    'The plugin web-search did not start: no licence',
  )
})
