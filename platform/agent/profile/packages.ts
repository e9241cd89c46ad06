import { join, resolve, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import { builtInName } from '#common/agent/names.ts'
import { isRecord, matches } from '#common/checks.ts'
import { readTextIfExists } from '#platform/node/index.ts'
import type { HostPlugin, PackageManifest } from '../contract.ts'

const isPackageName = matches(/^(@[a-z0-9-]+\/)?[a-z0-9][a-z0-9.-]*(\/[a-z0-9-]+)?$/)

/** Splits `@scope/name/part` into the package and its export. */
function split(name: string): { packageName: string; part: string } {
  if (!isPackageName(name)) throw new Error(`${name} is no package name`)
  const pieces = name.split('/')
  const length = name.startsWith('@') ? 2 : 1
  return { packageName: pieces.slice(0, length).join('/'), part: ['.', ...pieces.slice(length)].join('/') }
}

/** Resolves packages by name. A package in the profile's folder overrides the built-in one. */
export function createPackages({
  folder,
  builtIns,
  builtInModules,
}: {
  /** The folder of the profile's packages. */
  folder: string
  builtIns: Readonly<Record<string, HostPlugin>>
  /** The folder with the page modules of built-in packages. */
  builtInModules: string
}) {
  async function manifestOf(packageName: string): Promise<PackageManifest | null> {
    const text = await readTextIfExists(join(folder, packageName, 'plugin.json'))
    if (text === null) return null
    const manifest: unknown = JSON.parse(text)
    if (!isRecord(manifest) || !isRecord(manifest.exports)) throw new Error(`${packageName} has no sound plugin.json`)
    return manifest as unknown as PackageManifest
  }

  /** The path of a file that the manifest names. Fails for one outside the package. */
  function inside(packageName: string, file: string): string {
    const root = resolve(folder, packageName)
    const path = resolve(root, file)
    if (!path.startsWith(root + sep)) throw new Error(`${packageName} names ${file}, which lies outside`)
    return path
  }

  return {
    async load(name: string): Promise<HostPlugin> {
      const { packageName, part } = split(name)
      const manifest = await manifestOf(packageName)
      const file = manifest?.exports[part]
      if (file) return import(/* @vite-ignore */ pathToFileURL(inside(packageName, file)).href)
      const builtIn = builtIns[builtInName(name) ?? '']
      if (!builtIn) throw new Error(`There is no package ${name}`)
      return builtIn
    },

    /** The patch of a bundle as YAML; null when the package is missing or is no bundle. */
    async patch(packageName: string): Promise<string | null> {
      const file = (await manifestOf(split(packageName).packageName))?.vav?.bundle?.patch
      return file ? readTextIfExists(inside(packageName, file)) : null
    },

    /** The script that registers the package's page modules. */
    async client(name: string): Promise<string | null> {
      const { packageName } = split(name)
      const file = (await manifestOf(packageName))?.exports['./client']
      if (file) return readTextIfExists(inside(packageName, file))
      const short = builtInName(packageName)
      return short ? readTextIfExists(join(builtInModules, `${short}.js`)) : null
    },

    async texts(packageName: string): Promise<{ title: string; description: string }> {
      const text = await readTextIfExists(join(folder, split(packageName).packageName, 'locale/zh.json'))
      const value: unknown = text === null ? null : JSON.parse(text)
      const meta = isRecord(value) && isRecord(value.meta) ? value.meta : {}
      return { title: String(meta.title ?? packageName), description: String(meta.description ?? '') }
    },
  }
}

export type Packages = ReturnType<typeof createPackages>
