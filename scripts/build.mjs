// Builds the program into dist/: the page, the bridge script, the main process and the tools around it.
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { buildAgent, load, selfContained } from './agent.mjs'
import { keepMaps } from './maps.mjs'
import { dist, giveUp, root } from './setup.mjs'

const shared = { configFile: false, logLevel: 'warn', publicDir: false }

/** What the pages share: relative addresses, since they are served below their revision's folder. */
const pageBuild = {
  target: 'es2023',
  modulePreload: { polyfill: false },
  assetsInlineLimit: 0,
  // Their scripts don't mention them, since they aren't shipped.
  sourcemap: 'hidden',
  reportCompressedSize: false,
  // Pages are read from the disk; `npm run bench` says what the first bundle weighs.
  chunkSizeWarningLimit: 1000,
}

const page = () =>
  build({
    ...shared,
    root: join(root, 'ui'),
    base: './',
    build: {
      ...pageBuild,
      outDir: join(dist, 'ui'),
      emptyOutDir: false,
      rollupOptions: {
        checks: { pluginTimings: false },
        output: {
          codeSplitting: {
            groups: [
              { name: 'index', tags: ['$initial'], priority: 1 },
              // In one file, although a screen needs a part of it: a request costs more than code that isn't run.
              { name: 'shared', minShareCount: 2 },
            ],
          },
        },
        // The kit's parts and drawings come through one index each, and a screen loads only those that it uses.
        treeshake: {
          moduleSideEffects: [{ test: /ui[\\/]kit[\\/](parts|drawings)[\\/].*\.tsx?$/, sideEffects: false }],
        },
        // Libraries mark their files for servers that render pages; there is none here.
        onwarn: (warning, warn) => warning.code === 'MODULE_LEVEL_DIRECTIVE' || warn(warning),
      },
    },
  })

/** The poster page, which the main window's page shows in a frame. */
const posterPage = () =>
  build({
    ...shared,
    root: join(root, 'poster'),
    base: './',
    build: {
      ...pageBuild,
      outDir: join(dist, 'ui/poster'),
      emptyOutDir: false,
      rollupOptions: { input: join(root, 'poster/workspace.html'), checks: { pluginTimings: false } },
    },
  })

/** One file that leaves its function in the variable `bridge`. */
const bridge = () =>
  build({
    ...shared,
    root,
    build: {
      outDir: dist,
      emptyOutDir: false,
      minify: false,
      target: 'es2023',
      lib: {
        entry: join(root, 'main/window/bridge.ts'),
        formats: ['iife'],
        name: 'bridge',
        fileName: () => 'bridge.js',
      },
    },
  })

/**
 * Built by itself, as it is installed: what it shares with the tools would become files of their own, which every start
 * has to read one by one.
 */
const program = { program: 'start/program.ts' }
const tools = {
  develop: 'start/develop.ts',
  portrait: 'platform/portrait/main.ts',
  shot: 'tests/tools/shot.ts',
  bench: 'tests/tools/bench.ts',
  soak: 'tests/tools/soak.ts',
  pictures: 'tests/tools/readme.ts',
  wine: 'tests/tools/wine/run.ts',
  'wine-steps': 'tests/tools/wine/steps.ts',
}

/** Bundles programs of this process's engine into `outDir`. Their files are given by the names of what is made of them. */
export const programs = (files, outDir) =>
  build({
    ...shared,
    root,
    ssr: {
      noExternal: true,
      external: ['vite', 'playwright-core', 'axe-core', '@napi-rs/canvas', '@ffmpeg-installer/ffmpeg'],
    },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: false,
      target: 'node20',
      minify: false,
      rollupOptions: {
        checks: { pluginTimings: false },
        input: Object.fromEntries(Object.entries(files).map(([name, file]) => [name, join(root, file)])),
        // Its pieces come through one index, and a program's start reads only those that it uses.
        treeshake: { moduleSideEffects: [{ test: /platform[\\/]node[\\/].*\.ts$/, sideEffects: false }] },
        output: { format: 'es', entryFileNames: '[name].js', chunkFileNames: 'parts/[name]-[hash].js' },
      },
    },
  })

/** Describes the built interface, so that the program accepts nothing else in its place, and says where others come from. */
async function describeInterface() {
  keepMaps(join(dist, 'ui'))
  const { builtinManifest, encodeManifest, webSettings } = await load(join(root, 'main/web-loader/shipped.ts'))
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const manifest = await builtinManifest(join(dist, 'ui'), version)
  writeFileSync(join(dist, 'web-resource-builtin.json'), encodeManifest(manifest))
  writeFileSync(join(dist, 'web-resource-config.json'), `${JSON.stringify(webSettings, null, 2)}\n`)
}

/** Lays the portrait runtime out as the program looks for it, under the name of the interpreter that it stands for. */
function portraitRuntime() {
  if (process.platform === 'win32') return
  const folder = join(dist, `portrait-runtime/${process.platform}-${process.arch}`)
  mkdirSync(join(folder, 'mediapipe'), { recursive: true })
  const script = `#!/bin/sh\nexec "${process.execPath}" "$(dirname "$0")/../../portrait.js" "$@"\n`
  writeFileSync(join(folder, 'morvia-python3'), script, { mode: 0o755 })
}

export async function buildAll() {
  try {
    rmSync(dist, { recursive: true, force: true })
    mkdirSync(dist, { recursive: true })
  } catch ({ message }) {
    // Left by a run as root, as a rule.
    giveUp(`无法重新生成文件夹 ${dist}，请检查它的权限和磁盘空间。\n${message}`)
  }
  await Promise.all([
    Promise.all([page(), posterPage()]).then(describeInterface),
    bridge(),
    programs(program, dist),
    programs(tools, dist),
    selfContained(join(root, 'main/web-loader/worker.ts'), join(dist, 'web-worker.js')),
    selfContained(join(root, 'main/updater/helper/main.ts'), join(dist, 'updater/helper.mjs')),
    buildAgent(),
  ])
  copyFileSync(join(root, 'main/updater/release-config.json'), join(dist, 'release-config.json'))
  portraitRuntime()
}
