// The program as it is installed: one executable with everything else in folders beside it.
//
//   Morvia AI/Morvia AI.exe                              Morvia AI.app/Contents/MacOS/Morvia AI
//   Morvia AI/resources/                                 Morvia AI.app/Contents/Resources/
//       app/            package.json, start.cjs; dist/ holds the built program
//       harness/        the agent runtime with its engine
//       harness-host/   what the business helper's process runs
//       licences.txt    of the packages that are built in
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { selfContained } from './agent.mjs'
import { programs } from './build.mjs'
import { dist, root } from './setup.mjs'

const read = name => JSON.parse(readFileSync(join(root, name), 'utf8'))
function write(file, content) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : `${JSON.stringify(content, null, 2)}\n`)
}

/** The start script inside the executable. Plain Node would reject the program's own command-line options. */
const START = `const { existsSync } = require('node:fs')
const { createRequire } = require('node:module')
const { dirname, join } = require('node:path')
const places = ['resources/app', '../Resources/app'].map(place => join(dirname(process.execPath), place))
createRequire(process.execPath)(places.find(existsSync))
`
/** The marker by which Node recognises an embedded script. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2'

/** Changes the subsystem in the executable's header, so that Windows opens no console window. */
function withoutConsole(file) {
  const bytes = readFileSync(file)
  const header = bytes.readUInt32LE(0x3c) + 24
  const [console, windows] = [3, 2]
  if (bytes.readUInt16LE(header + 68) !== console) throw new Error(`${file} is no console program`)
  bytes.writeUInt16LE(windows, header + 68)
  writeFileSync(file, bytes)
}

/** Makes the program's executable: this Node with an embedded start script. */
export async function makeExecutable(file) {
  const { inject } = await import('postject')
  const work = mkdtempSync(join(tmpdir(), 'morvia-executable-'))
  try {
    const [main, output, config] = ['start.cjs', 'start.blob', 'config.json'].map(name => join(work, name))
    write(main, START)
    write(config, { main, output, disableExperimentalSEAWarning: true })
    execFileSync(process.execPath, ['--experimental-sea-config', config], { stdio: 'pipe' })
    mkdirSync(dirname(file), { recursive: true })
    copyFileSync(process.execPath, file)
    if (process.platform === 'win32') withoutConsole(file)
    const isMac = process.platform === 'darwin'
    // The injection would invalidate the signature; the whole bundle is signed later.
    if (isMac) execFileSync('codesign', ['--remove-signature', file])
    const segment = isMac ? { machoSegmentName: 'NODE_SEA' } : {}
    await inject(file, 'NODE_SEA_BLOB', readFileSync(output), { sentinelFuse: FUSE, ...segment })
  } finally {
    rmSync(work, { recursive: true, force: true })
  }
}

/** `LSUIElement` hides the program's dock icon, which would bounce for ever: its windows belong to the browser. */
const infoPlist = ({ productName, applicationId, version }) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>CFBundleExecutable</key><string>${productName}</string>
  <key>CFBundleIdentifier</key><string>${applicationId}</string>
  <key>CFBundleName</key><string>${productName}</string>
  <key>CFBundlePackageType</key><string>APPL</string>
  <key>CFBundleShortVersionString</key><string>${version}</string>
  <key>CFBundleVersion</key><string>${version}</string>
  <key>LSUIElement</key><true/>
</dict>
</plist>
`

/** The licences of Node and of all packages that may be built in, most of which ask to be handed on with them. */
function licences() {
  const shipped = Object.entries(read('package-lock.json').packages).filter(([path, { dev }]) => path && !dev)
  const texts = shipped.map(([path, { version, license }]) => {
    const files = readdirSync(join(root, path)).filter(name => /^(licen[cs]e|copying|notice)/i.test(name))
    const text = files.map(name => readFileSync(join(root, path, name), 'utf8').trim()).join('\n\n')
    return `${path.split('node_modules/').at(-1)} ${version}\n\n${text || license}`
  })
  const node = `Node.js ${process.version}\n\nhttps://github.com/nodejs/node/blob/${process.version}/LICENSE`
  return [node, ...texts].join(`\n\n${'-'.repeat(80)}\n\n`)
}

/**
 * Installs the built program in `folder`, with the layout of `platform` and the given executable. Returns the root of
 * the installation and the path of its executable.
 */
export async function layOut({
  folder,
  platform,
  executable,
  program = 'start/program.ts',
  helper = 'main/updater/helper/main.ts',
}) {
  const { name, productName, version, type, testLoginPackage } = read('package.json')
  const { applicationId } = read('main/updater/release-config.json')
  const isMac = platform === 'darwin'
  const installed = join(folder, isMac ? `${productName}.app` : productName)
  const resources = join(installed, isMac ? 'Contents/Resources' : 'resources')
  const app = join(resources, 'app')
  const built = join(app, 'dist')
  rmSync(installed, { recursive: true, force: true })

  const copy = (from, to) => cp(from, to, { recursive: true, dereference: true })
  const shipped = ['ui', 'bridge.js', 'web-worker.js', 'web-resource-builtin.json', 'web-resource-config.json']
  for (const part of [...shipped, 'release-config.json']) await copy(join(dist, part), join(built, part))
  await copy(join(dist, `harness-runtime/${process.platform}-${process.arch}`), join(resources, 'harness'))
  await copy(join(dist, 'harness-host'), join(resources, 'harness-host'))
  await copy(join(root, 'icons'), join(app, 'icons'))
  write(join(resources, 'licences.txt'), licences())
  write(join(app, 'package.json'), { name, productName, version, type, testLoginPackage, main: 'start.cjs' })
  write(join(app, 'start.cjs'), "require('./dist/program.cjs')\n")
  if (isMac) write(join(installed, 'Contents/Info.plist'), infoPlist({ productName, applicationId, version }))

  const target = join(
    installed,
    isMac ? 'Contents/MacOS' : '',
    platform === 'win32' ? `${productName}.exe` : productName,
  )
  mkdirSync(dirname(target), { recursive: true })
  copyFileSync(executable, target)
  // Built again for this folder, since dist/ also contains the local cloud and the tools.
  await programs({ program }, built, 'cjs')
  await selfContained(join(root, helper), join(built, 'updater/helper.mjs'))
  // macOS requires a signature. This ad-hoc one is replaced when a publisher signs with a certificate.
  if (process.platform === 'darwin') execFileSync('codesign', ['--force', '--deep', '--sign', '-', installed])
  return { root: installed, executable: target }
}
