// Builds the program into dist/: the page, the bridge script, the main process and the tools around it.
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { buildAgent, load, selfContained } from './agent.mjs'
import { keepMaps } from './maps.mjs'
import { dist, giveUp, root } from './setup.mjs'

const shared = { configFile: false, logLevel: 'warn', publicDir: false }

/** Options for both pages. */
const pageBuild = {
  target: 'es2023',
  modulePreload: { polyfill: false },
  assetsInlineLimit: 0,
  // The scripts don't refer to their source maps, which aren't shipped.
  sourcemap: 'hidden',
  reportCompressedSize: false,
  // Pages load from the disk. `npm run bench` measures the size of the first bundle.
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
              { name: 'index', tags: ['$initial'], priority: 2 },
              // The sign-in screen's pictures don't wait for all the shared code.
              { name: 'drawings', test: /ui[\\/]kit[\\/]drawings[\\/]/, minShareCount: 2, priority: 1 },
              // One file for all shared code: another request would cost more than loading code that a screen doesn't
              // use.
              { name: 'shared', minShareCount: 2 },
            ],
          },
        },
        // The kit's parts and drawings have an index file each; this drops what a screen doesn't import from it.
        treeshake: {
          moduleSideEffects: [{ test: /ui[\\/]kit[\\/](parts|drawings)[\\/].*\.tsx?$/, sideEffects: false }],
        },
        // Ignores "use client" directives in libraries: there is no server-side rendering here.
        onwarn: (warning, warn) => warning.code === 'MODULE_LEVEL_DIRECTIVE' || warn(warning),
      },
    },
  })

/** Builds the poster page, which the main window's page shows in a frame. */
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

/** Builds the bridge script: one file that defines its function in the variable `bridge`. */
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
 * Built separately from the tools: code that they share would be split into extra files, which every start would have
 * to read.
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

/**
 * Bundles programs for Node into `outDir`. `files` maps the names of the results to their entry modules. With the ending
 * "cjs" a program starts sooner, since Node's older module system needs less preparation.
 */
export const programs = (files, outDir, ending = 'js') =>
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
        // platform/node has one index file; this drops the modules that a program doesn't import from it.
        treeshake: { moduleSideEffects: [{ test: /platform[\\/]node[\\/].*\.ts$/, sideEffects: false }] },
        output: {
          format: ending === 'cjs' ? 'cjs' : 'es',
          entryFileNames: `[name].${ending}`,
          chunkFileNames: `parts/[name]-[hash].${ending}`,
        },
      },
    },
  })

/** Writes the manifest of the built interface, which the program verifies, and the configuration of its updates. */
async function describeInterface() {
  keepMaps(join(dist, 'ui'))
  const { builtinManifest, encodeManifest, webSettings } = await load(join(root, 'main/web-loader/shipped.ts'))
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const manifest = await builtinManifest(join(dist, 'ui'), version)
  writeFileSync(join(dist, 'web-resource-builtin.json'), encodeManifest(manifest))
  writeFileSync(join(dist, 'web-resource-config.json'), `${JSON.stringify(webSettings, null, 2)}\n`)
}

/**
 * Installs the portrait runtime where the program expects it, under the name of the Python interpreter that it
 * replaces.
 */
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
    // Usually the folder was created by a run as root.
    giveUp(`无法重新生成文件夹 ${dist}，请检查它的权限和磁盘空间。\n${message}`)
  }
  await Promise.all([
    Promise.all([page(), posterPage()]).then(describeInterface),
    bridge(),
    programs(program, dist, 'cjs'),
    programs(tools, dist),
    selfContained(join(root, 'main/web-loader/worker.ts'), join(dist, 'web-worker.js')),
    selfContained(join(root, 'main/updater/helper/main.ts'), join(dist, 'updater/helper.mjs')),
    buildAgent(),
  ])
  copyFileSync(join(root, 'main/updater/release-config.json'), join(dist, 'release-config.json'))
  portraitRuntime()
}
