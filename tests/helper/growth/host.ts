/*
 * Starts an agent runtime with the article plugin in a given home, together with the service that
 * asks its agents. The plugin is bundled from its sources once and then written into each home.
 * The other helpers build matching requests, articles and model replies, so that a test states
 * only what differs.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import type { GrowthHostAsk, GrowthHostReceipt, GrowthResultSpec } from '#common/agent/article-request.ts'
import { createGrowthHostService } from '#main/helper/host/growth/service.ts'
import { packageFiles, packages } from '#main/helper/host/profile/packages.ts'
import { startTestHost } from '#platform/agent/testing/host.ts'

const packageName = '@morvia/vav-wechat-growth'

async function bundled(name: string): Promise<string> {
  const input = `main/helper/host/plugins/wechat-growth/${name}.ts`
  const bundle = await rolldown({ input, cwd: process.cwd(), platform: 'node' })
  // Without code splitting the first output holds the whole module, so one file per name is
  // enough.
  const { output } = await bundle.generate({ format: 'es', codeSplitting: false })
  return output[0].code
}

/** The plugin's files as the build puts them into an account's home. */
async function pluginFiles(): Promise<Record<string, string>> {
  const row = packages.find(({ name }) => name === packageName)
  if (!row) throw new Error(`${packageName} is no package`)
  const files: Record<string, string> = {}
  const add = (name: string, content: string) => {
    files[`profiles/test/packages/${packageName}/${name}`] = content
  }
  for (const [name, content] of Object.entries(packageFiles(row, '1'))) add(name, JSON.stringify(content))
  // Written beside the JSON files under the names that the package's row lists, plus `index`.
  for (const name of ['index', ...(row.modules ?? [])]) add(`${name}.mjs`, await bundled(name))
  return files
}
/**
 * Holds the promise and not its result, so hosts that start at the same time share one bundling.
 */
let plugin: ReturnType<typeof pluginFiles> | undefined

export const newHome = () => mkdtemp(join(tmpdir(), 'growth-host-'))
export const removeHome = (home: string) => rm(home, { recursive: true, force: true })

/** The agent runtime with the articles' agents, unless they are switched off, and the service that asks them. */
export async function startGrowthHost(home: string, modelUrl: string, { disabled = false } = {}) {
  plugin ??= pluginFiles()
  // A switched-off plugin is still installed and listed, only marked as disabled.
  const patch = [{ insert: [{ id: 'morvia-wechat-growth', name: packageName, disabled }] }]
  const host = await startTestHost({ home, modelUrl, files: await plugin, patch })
  const { execute } = createGrowthHostService(host.ctx, home)

  /** Polls a request until it has ended. */
  async function ended(key: string): Promise<GrowthHostReceipt> {
    for (;;) {
      const receipt = await execute({ operation: 'request', key })
      // Anything but pending counts as ended, including unknown and not_found. There is no limit
      // here, so a request that stays pending shows up as the test's timeout.
      if (receipt.status !== 'pending') return receipt
      await new Promise(resolve => setTimeout(resolve, 5))
    }
  }
  return { host, execute, ended }
}

/**
 * 36 characters, the length of a UUID. `askFor(1)` has a key ending in 0001 and a session ending
 * in 1001, so the two differ.
 */
export const keyOf = (number: number) => String(number).padStart(36, '0')

/**
 * `askFor` lays changes over this one level deep: given `constraints` replace the whole object and
 * aren't merged with these.
 */
const spec: GrowthResultSpec = {
  phase: 'compose',
  workflow: 'write',
  constraints: {
    allowSearch: false,
    factsPolicy: 'provided_and_cited_only',
    editScope: 'full',
    imagePolicy: 'off',
  },
  method: null,
  qualityRequired: false,
  presentation: {},
  sourceUrls: [],
  article: { title: '', blocks: [] },
  requestUrls: [],
}

/** A request for a stage, by default one that writes a new article. */
export const askFor = (
  number: number,
  {
    resultSpec,
    ...change
  }: Partial<Omit<GrowthHostAsk, 'resultSpec'>> & { resultSpec?: Partial<GrowthResultSpec> } = {},
): GrowthHostAsk => ({
  operation: 'ask',
  key: keyOf(number),
  sessionId: keyOf(1000 + number),
  instruction: '写一篇关于桂花拿铁的文章',
  context: '店名：半日咖啡',
  allowSearch: false,
  referenceUrl: '',
  ...change,
  resultSpec: { ...spec, ...resultSpec },
})

export const paragraph = (text: string) => ({ tag: 'p' as const, children: [{ text }] })
/**
 * The line break is escaped when the article is submitted, so an equal answer also shows that it
 * came back intact.
 */
export const article = {
  title: '桂花开了',
  blocks: ['巷口的“桂花”开了。', '拿铁\n换了新配方。', '周六见。'].map(paragraph),
  sources: [],
}
/**
 * `submit_content` takes its result as a JSON string, while another tool gets the value itself.
 */
export const submit = (result: unknown, name = 'submit_content') => ({
  calls: [{ name, input: { result: name === 'submit_content' ? JSON.stringify(result) : result } }],
})
