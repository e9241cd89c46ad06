/*
 * Bundles a folder with Vite in memory and answers a fresh browser page's requests from the
 * result, so neither a web server nor an output folder is needed. The page comes back before any
 * navigation: the caller still has to load trialAddress.
 */
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'

const types = new Map([
  ['js', 'text/javascript'],
  ['css', 'text/css'],
  ['html', 'text/html'],
])

export const launchBrowser = () => chromium.launch({ executablePath: findChromium() })

/** Builds the page in this folder, which shows a single part of the interface, and opens it in a new browser. */
export async function openTrial(folder: string, viewport = { width: 900, height: 700 }): Promise<Page> {
  const [built, browser] = await Promise.all([
    build({
      configFile: false,
      logLevel: 'error',
      publicDir: false,
      base: './',
      root: folder,
      build: { write: false, target: 'es2023', modulePreload: { polyfill: false } },
    }),
    launchBrowser(),
  ])
  if (!('output' in built)) throw new Error('The build has no output')
  const files = new Map(
    built.output.map(file => [file.fileName, file.type === 'chunk' ? file.code : String(file.source)]),
  )
  const page = await browser.newPage({ viewport })
  page.setDefaultTimeout(120_000)
  // Answers every request, whatever its host: "/index.html" looks up "index.html". An unknown path
  // gets an empty body with status 200, so a missing file doesn't show as a failed request.
  await page.route('**/*', route => {
    const name = new URL(route.request().url()).pathname.slice(1)
    return route.fulfill({ body: files.get(name) ?? '', contentType: types.get(name.split('.').pop() ?? '') })
  })
  return page
}

export const trialAddress = 'http://trial.test/index.html'
