// Replaces the systems' dialog programs in tests: the dialog is accepted, cancelled, or fails to open.
import { text } from 'node:stream/consumers'
import { runInNewContext } from 'node:vm'

const [, , system, user, ...args] = process.argv

const programs = {
  linux() {
    if (user === 'cancels') process.exit(Number(process.env.ZENITY_CANCEL ?? 1))
    console.log(args.find(arg => arg.startsWith('--filename='))?.slice('--filename='.length))
  },

  /** Runs the real script on a minimal mock of macOS' application object. */
  darwin() {
    const [, language, , script, ...given] = args
    const choose = ({ defaultLocation, defaultName = '' }) => {
      if (user === 'cancels') throw { errorNumber: -128 }
      return { toString: () => `${defaultLocation}/${defaultName}` }
    }
    const application = { activate() {}, chooseFileName: choose, chooseFolder: choose }
    const world = { Application: { currentApplication: () => application }, Path: path => path, given }
    if (language === 'JavaScript') console.log(runInNewContext(`${script}\nrun(given)`, world))
  },

  async win32() {
    const input = await text(process.stdin)
    // Non-ASCII characters would be garbled by the console's code page.
    if (/[^\x00-\x7f]/.test(input)) process.exit(1)
    const { folder, name = '' } = JSON.parse(input)
    if (user !== 'cancels') process.stdout.write(`${folder}/${name}`)
  },
}

if (user === 'sees nothing') process.exit(1)
await programs[system]()
