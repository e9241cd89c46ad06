// Builds what the business helper's child process runs: the agent runtime with its page, and the program's own plugins.
//
//   dist/harness-runtime/<platform>-<arch>/   manifest.json; vav/runtime.mjs; vav/documents.mjs, the process that reads
//                                             documents; vav/page/ (the chat page); vav/modules/ (page modules of
//                                             built-in packages); the engine, a link to this Node
//   dist/harness-host/                        host-entry.mjs, patches, defaults, page modules, one folder per plugin
import { createHash } from 'node:crypto'
import { copyFileSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { rolldown } from 'rolldown'
import { build } from 'vite'
import { keepMaps } from './maps.mjs'
import { dist, root } from './setup.mjs'

const runtimeFolder = join(dist, `harness-runtime/${process.platform}-${process.arch}`)
const hostFolder = join(dist, 'harness-host')
const hostSource = join(root, 'main/helper/host')

const read = path => readFileSync(path, 'utf8')
function write(path, content) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, typeof content === 'string' ? content : `${JSON.stringify(content, null, 2)}\n`)
}

async function bundle(input, output, options = {}) {
  const made = await rolldown({ cwd: root, input, platform: 'node', transform: { target: 'node20' }, ...options })
  try {
    return (await made.generate({ format: 'es', codeSplitting: false, ...output })).output
  } finally {
    await made.close()
  }
}

/** Bundles a module into a single file without imports, since plugins are copied into the accounts' folders. */
export async function selfContained(source, target) {
  const [{ code }] = await bundle(source)
  write(target, code)
}

/** Imports a TypeScript module of the source tree for use in the build. */
export async function load(source) {
  const [{ code }] = await bundle(source)
  return import(`data:text/javascript;base64,${Buffer.from(code).toString('base64')}`)
}

/** Lets modules use the page's own copies of React and of its controls. */
const fromThePage = primitives => ({
  name: 'from-the-page',
  // Before Vite's own resolver, with which each module would bundle another React.
  enforce: 'pre',
  resolveId(source) {
    if (/^react(-dom|\/jsx-runtime)?$/.test(source)) return { id: source, external: true }
    if (/\/primitives\.ts$/.test(source)) return { id: primitives, external: true }
  },
})

/** Ignores warnings about "use client" directives in libraries: there is no server-side rendering here. */
const onwarn = (warning, warn) => warning.code === 'MODULE_LEVEL_DIRECTIVE' || warn(warning)

/** The oldest browser that the chat page runs in. */
const transform = { target: 'es2020' }

/** Options for the chat page and its modules. Vite builds both, since it adapts styles to old browsers as well. */
const shared = { configFile: false, logLevel: 'warn', publicDir: false }
const warnings = { checks: { pluginTimings: false }, onwarn }

/** Rewrites what Vite leaves and older browsers can't read. */
const forOlderBrowsers = {
  name: 'for-older-browsers',
  enforce: 'pre',
  transform(code, id) {
    // Vite makes `not (min-width: 720px)` of `(width < 720px)`, which Chromium knows from 104 on.
    if (/\.css\b/.test(id))
      code = code.replace(/@media \((width|height) < (\w+)\)(?= \{)/g, '@media not all and (min-$1: $2)')
    // Safari before 16.4 reads no script with a lookbehind. At the beginning of an address `\b` does the same.
    if (id.includes('mdast-util-gfm-autolink-literal')) code = code.replace(/\(\?<!\[[^\]]+\](?:\|.*?:)?\)/g, '\\b')
    return { code, map: null }
  },
}

/** Builds a module of the chat page, with its styles as text. The page's loader registers it under `id`. */
async function pageModule(builtIn, id, source, target, sourcemap = false) {
  const { output } = await build({
    ...shared,
    root,
    plugins: [forOlderBrowsers, fromThePage(builtIn('vav-client-ui-primitives'))],
    build: {
      write: false,
      sourcemap,
      target: transform.target,
      rolldownOptions: {
        ...warnings,
        input: source,
        preserveEntrySignatures: 'strict',
        output: {
          format: 'cjs',
          exports: 'named',
          codeSplitting: false,
          postBanner: `__ModuleLoader__.load({ id: ${JSON.stringify(id)}, factory(require) {\nconst module = { exports: {} }, exports = module.exports;`,
          postFooter: 'return module.exports\n} });',
        },
      },
    },
  })
  const [{ code, map }] = output
  write(target, code)
  if (map) write(`${target}.map`, map.toString())
}

/** Modules of the chat page that load on demand: the renderer of answers and the reader of workbooks. */
const laterParts = { markdown: 'markdown/markdown.tsx', workbooks: 'files/workbooks.ts' }

/**
 * Builds the chat page, which the runtime's server serves: as one script with its styles, since a phone's relay is
 * slow.
 */
async function chatPage(builtIn) {
  const outDir = join(runtimeFolder, 'vav/page')
  const source = join(root, 'ui/helper/chat')
  const [[first]] = await Promise.all([
    bundle(join(source, 'first.ts'), { format: 'iife', minify: true }, { platform: 'browser', transform }),
    ...Object.entries(laterParts).map(([name, file]) =>
      pageModule(builtIn, name, join(source, file), join(outDir, `page-${name}.js`), 'hidden'),
    ),
    build({
      ...shared,
      plugins: [forOlderBrowsers],
      root: source,
      base: './',
      build: {
        outDir,
        emptyOutDir: false,
        sourcemap: 'hidden',
        target: transform.target,
        assetsInlineLimit: 1_000_000,
        reportCompressedSize: false,
        chunkSizeWarningLimit: 2000,
        rolldownOptions: {
          ...warnings,
          input: join(source, 'index.html'),
          output: { format: 'iife', entryFileNames: 'page.js' },
        },
      },
    }),
  ])
  keepMaps(outDir)
  packPage(outDir, first.code.trim())
}

/** Adds compressed copies of the scripts. The page's first script runs them inline, which its CSP allows by hash. */
function packPage(folder, first) {
  const scripts = readdirSync(folder).filter(name => name.endsWith('.js'))
  const inline = scripts.map(name => {
    // `sourceURL` names the script in stack traces.
    const text = `${read(join(folder, name)).trimEnd()}\n//# sourceURL=${name}\n`
    write(join(folder, name), text)
    writeFileSync(join(folder, `${name}.gz`), gzipSync(text, { level: 9 }))
    return text
  })
  const hashes = [first, ...inline].map(text => `'sha256-${createHash('sha256').update(text).digest('base64')}'`)
  const page = read(join(folder, 'index.html'))
    .replace("default-src 'self';", `$& script-src 'self' ${hashes.join(' ')};`)
    .replace(/<script[^>]*page\.js"><\/script>/, () => `<script>${first}</script>`)
  write(join(folder, 'index.html'), page)
}

/** Provides the runtime's engine: the Node that runs this build. */
function engine() {
  const windows = process.platform === 'win32'
  const folder = join(runtimeFolder, 'runtime/primary-runtime/dependencies/node/bin')
  mkdirSync(folder, { recursive: true })
  if (windows) copyFileSync(process.execPath, join(folder, 'node.exe'))
  else symlinkSync(process.execPath, join(folder, 'node'))
}

/** Builds the runtime. Libraries that only a few tools need are split off, so that the helper starts faster. */
async function runtimeModule() {
  const parts = await bundle(join(root, 'platform/agent/runtime.ts'), {
    codeSplitting: true,
    entryFileNames: 'runtime.mjs',
    chunkFileNames: 'parts/[name]-[hash].mjs',
  })
  for (const { fileName, code } of parts) write(join(runtimeFolder, 'vav', fileName), code)
}

const builtInModules = [
  'vav-client-ui-skill',
  'vav-client-ui-settings-models',
  'vav-client-ui-settings-plugin-inventory',
]

async function runtime(lock, builtIn) {
  const { version, sourceSha, hostProtocolVersion } = lock
  const { platform, arch } = process
  write(join(runtimeFolder, 'manifest.json'), {
    version,
    upstreamSourceSha: sourceSha,
    hostProtocolVersion,
    platform,
    arch,
  })
  engine()
  await Promise.all([
    runtimeModule(),
    selfContained(join(root, 'platform/agent/tools/files/reader.ts'), join(runtimeFolder, 'vav/documents.mjs')),
    chatPage(builtIn),
    ...builtInModules.map(name =>
      pageModule(
        builtIn,
        builtIn(name),
        join(root, `ui/helper/chat/modules/${name}.tsx`),
        join(runtimeFolder, `vav/modules/${name}.js`),
      ),
    ),
  ])
}

const modulesSource = join(root, 'ui/helper/modules')
const ownModules = {
  'mentor-entry-client': '@morvia/vav-mentor-entry',
  'mobile-entry-client': '@morvia/vav-mobile-entry',
  'mobile-export-client': '@morvia/vav-mobile-export',
}

/** Builds a plugin's folder: bundles its modules and copies the other files. */
async function plugin(row, files) {
  const source = join(hostSource, 'plugins', row.folder)
  const target = join(hostFolder, row.folder)
  // Created first: a page module may be written into it at the same time, and `cp` fails if the folder appears
  // meanwhile.
  mkdirSync(target, { recursive: true })
  await cp(source, target, { recursive: true, filter: path => !/\.tsx?$/.test(path) })
  for (const [name, content] of Object.entries(files)) write(join(target, name), content)
  await Promise.all(
    ['index', ...(row.modules ?? [])].map(name =>
      selfContained(join(source, `${name}.ts`), join(target, `${name}.mjs`)),
    ),
  )
}

async function host(lock, builtIn, { packages, packageFiles }) {
  mkdirSync(hostFolder, { recursive: true })
  for (const name of readdirSync(hostSource)) {
    if (/\.(yml|json)$/.test(name)) copyFileSync(join(hostSource, name), join(hostFolder, name))
  }
  await Promise.all([
    selfContained(join(hostSource, 'host-entry.ts'), join(hostFolder, 'host-entry.mjs')),
    pageModule(
      builtIn,
      '@morvia/vav-brand',
      join(modulesSource, 'brand/index.tsx'),
      join(hostFolder, 'brand/client.js'),
    ),
    ...Object.entries(ownModules).map(([file, id]) =>
      pageModule(builtIn, id, join(modulesSource, `${file}.tsx`), join(hostFolder, `${file}.js`)),
    ),
    ...packages.map(row => plugin(row, packageFiles(row, lock.version))),
  ])
}

/** Builds a plain script that defines its exports in a global variable. */
async function plainScript(source, name, target, after = '') {
  const [{ code }] = await bundle(
    source,
    { format: 'iife', name },
    { platform: 'browser', transform: { target: 'es2023' } },
  )
  write(target, `${code}${after}`)
}

/** Builds what the program injects into the helper's page: its bridge, its theme and the tour's tip. */
async function viewParts() {
  const tour = join(root, 'ui/helper/tour')
  const shade = join(root, 'ui/kit/parts/over/shade.css')
  write(join(hostFolder, 'theme.css'), read(join(root, 'main/helper/view/theme.css')))
  write(join(hostFolder, 'onboarding.css'), `${read(shade)}${read(join(tour, 'onboarding.css'))}`)
  await Promise.all([
    plainScript(join(root, 'main/helper/view/page/bridge.ts'), 'bridge', join(hostFolder, 'view-bridge.js')),
    plainScript(
      join(tour, 'overlay.ts'),
      'overlay',
      join(hostFolder, 'onboarding-overlay.js'),
      'const { createOnboardingOverlay } = overlay\n',
    ),
  ])
}

export async function buildAgent() {
  const lock = JSON.parse(read(join(root, 'main/helper/harness-lock.json')))
  const [{ builtIn }, table] = await Promise.all([
    load(join(root, 'common/agent/names.ts')),
    load(join(hostSource, 'profile/packages.ts')),
  ])
  await Promise.all([runtime(lock, builtIn), host(lock, builtIn, table), viewParts()])
}
