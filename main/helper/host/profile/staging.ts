import { cp, lstat, mkdir, readFile, realpath, rm, unlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { StartupPhase } from '#common/agent/channel.ts'
import { builtIn } from '#common/agent/names.ts'
import { ifExists } from '#platform/node/index.ts'
import { type PackageRow, packages } from './packages.ts'

export type Places = {
  /** The shipped files: the folder of the host entry. */
  host: string
  runtime: string
  /** The account's home, which contains its profile. */
  home: string
  profile: string
}

const extensionOf = ({ home }: Places, folder: string) => join(home, 'extensions', folder)
const packageOf = ({ profile }: Places, name: string) => join(profile, 'packages', name)

async function stageExtension(places: Places, folder: string): Promise<void> {
  const staged = extensionOf(places, folder)
  await mkdir(dirname(staged), { recursive: true })
  await cp(join(places.host, folder), staged, { recursive: true })
}

async function fillPackage(places: Places, folder: string, name: string): Promise<void> {
  const staged = extensionOf(places, folder)
  const target = packageOf(places, name)
  await mkdir(target, { recursive: true })
  // A package that links to its source has its files already.
  if ((await realpath(staged)) !== (await realpath(target))) await cp(staged, target, { recursive: true })
}

/** Replaces a built-in package by a copy, so that the runtime's own files stay unchanged. */
async function replacePackage(places: Places, folder: string, name: string): Promise<void> {
  const target = packageOf(places, name)
  const there = await ifExists(lstat(target))
  if (there?.isSymbolicLink()) await unlink(target)
  else if (there) await rm(target, { recursive: true })
  await fillPackage(places, folder, name)
}

/** Packages with labels for their skills; for the same skill the later package wins. */
const labelled = [
  'ip-mentor',
  'merchant-advisor',
  'independent-skills',
  'video-skills',
  'browser-skills',
  'productivity-skills',
  'multimodal',
]

const pictures = {
  __MORVIA_MARK_DATA_URI__: 'mark.png',
  __MORVIA_AGENT_DATA_URI__: 'ai-corvane-20261003.png',
  __MORVIA_MENTOR_DATA_URI__: 'kessa-mentor.png',
}

const outsideModules = {
  'vav-client-ui-skill': 'skill',
  'vav-client-ui-settings-models': 'Models',
  'vav-client-ui-settings-plugin-inventory': 'inventory',
}
const ownModules = ['mobile-entry-client', 'mobile-export-client', 'mentor-entry-client']

const read = (path: string) => readFile(path, 'utf8')
/** A function as the replacement, because `$&` and the like have a special meaning in a string. */
const fill = (text: string, values: Record<string, string>) =>
  Object.entries(values).reduce((filled, [marker, value]) => filled.replaceAll(marker, () => value), text)

/** Fills the placeholders of the brand's page module, and prepends the modules whose views it replaces. */
async function assembleClient(places: Places): Promise<void> {
  const { host, runtime } = places
  const brand = extensionOf(places, 'brand')
  const client = join(brand, 'client.js')
  const dataUrls = Object.entries(pictures).map(async ([marker, file]) => {
    const bytes = await readFile(join(brand, file))
    return [marker, `data:image/png;base64,${bytes.toString('base64')}`]
  })
  const labels = await Promise.all(
    labelled.map(async folder => JSON.parse(await read(join(host, folder, 'skill-labels.json')))),
  )
  const filled = fill(await read(client), {
    ...Object.fromEntries(await Promise.all(dataUrls)),
    __MORVIA_SKILL_LABELS_JSON__: JSON.stringify(Object.assign({}, ...labels)),
    __MORVIA_APPEARANCES_JSON__: await read(join(brand, 'appearances.json')),
  })
  const outside = Object.entries(outsideModules).map(async ([name, title]) => {
    const text = await read(join(runtime, 'vav/modules', `${name}.js`))
    if (!text.includes(`id: "${builtIn(name)}"`)) throw new Error(`Upstream ${title} browser factory contract changed`)
    return text
  })
  const own = ownModules.map(name => read(join(host, `${name}.js`)))
  await writeFile(client, [...(await Promise.all([...outside, ...own])), filled].join('\n'))
}

async function stage(places: Places, { folder, name, replaces }: PackageRow): Promise<void> {
  await stageExtension(places, folder)
  if (folder === 'brand') await assembleClient(places)
  if (name !== replaces) await fillPackage(places, folder, name)
  if (replaces) await replacePackage(places, folder, replaces)
}

/** Updates the account's copies of all plugin packages in parallel; reports their phases in order. */
export async function stagePackages(places: Places, report: (phase: StartupPhase) => void): Promise<void> {
  const staged = packages.map(row => stage(places, row))
  // The first failure fails the boot; later ones must not end the process as unhandled rejections before it is
  // reported.
  for (const one of staged) one.catch(() => {})
  for (const [at, { phases = [] }] of packages.entries()) {
    await staged[at]
    for (const phase of phases) report(phase)
  }
}
