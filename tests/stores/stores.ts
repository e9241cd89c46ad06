/*
 * Wraps the stores of the program so that a test can write a number and read it back, whatever
 * each one really holds. A row's `open` builds a store over a folder, and its other fields state
 * what a damaged, missing or newer file must lead to. Many rows hide the number at the end of a
 * name, id or path, and `numberIn` gets it out again. Where a store needs an account, a shell or a
 * network call, a small stub with just enough behaviour is passed.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { createJournal } from '#main/articles/platform/journal.ts'
import { createGrowthStore, ownerFolder } from '#main/articles/store/index.ts'
import { openHostIndex } from '#main/helper/host/growth/host-index.ts'
import { openMentorIndex } from '#main/helper/host/mentor-index.ts'
import { createCompanionStore } from '#main/helper/host/plugins/ip-mentor/store.ts'
import { plans } from '#main/helper/media/plans/records.ts'
import { flowLedger } from '#main/helper/workflows/flow.ts'
import { openLedger } from '#main/media/downloads-ledger.ts'
import { createReceipts } from '#main/phone/launcher/receipts.ts'
import { createPlanBindings } from '#main/posters/plan-bindings.ts'
import type { Scope } from '#main/posters/scope.ts'
import { createWorkspaceFile } from '#main/posters/workspace-file.ts'
import { createSettings } from '#main/saving/settings.ts'
import { createWorkflowDrafts } from '#main/workflow-drafts.ts'
import { createCredentials, createSettings as createHostSettings } from '#platform/agent/profile/settings.ts'
import { createPageMemory } from '#platform/agent/sessions/page-memory.ts'
import { createWorkspaces } from '#platform/agent/sessions/workspaces.ts'

/** A uniform interface to the program's stores, with numbers as values. */
export type Store = {
  write(n: number): Promise<unknown>
  /** Resolves to null when nothing is stored. */
  read(): Promise<number | null>
}

type Row = {
  /** Opens the store like a new run of the program. */
  open(folder: string): Store | Promise<Store>
  /** What survives a damaged file: all writes, all but the last one, or nothing. */
  left: 'all' | 'previous' | 'nothing'
  /** The name of the file's version field. */
  version?: string
  /** A file that can't be read is reported once, and the program works without it. */
  isSpared?: boolean
}

const owner = 'a'.repeat(32)
/**
 * Reads the digits at the end: `talk12` gives 12, and a value that is no string gives null. A
 * string without such digits gives NaN, so it has to be ruled out before the call.
 */
const numberIn = (text: unknown) => (typeof text === 'string' ? Number(/\d+$/.exec(text)?.[0]) : null)
/**
 * `nth(2)` is 31 zeros and a 2; `numberIn` reads that as 2 again.
 */
const nth = (n: number) => String(n).padStart(32, '0')
const context = (home: string) => ({
  owner,
  home,
  workspace: home,
  sessionId: 'talk',
  signal: AbortSignal.timeout(9e5),
})

/** Plans and flows have one file each: a new value changes the same one. */
const entries =
  (ledger: typeof plans | typeof flowLedger, more: object): Row['open'] =>
  home => ({
    // `more` carries the one part in which the two kinds of record differ here: a list of `tasks`
    // or of `steps`.
    write: n => ledger.save(context(home), { id: owner, owner, session_id: 'talk', n, ...more } as never),
    read: async () => ((await ledger.load(context(home), owner)) as never as { n: number }).n,
  })

/** All stores with a file of their own. A new store needs a row here. */
export const stores: Record<string, Row> = {
  'download folder': {
    left: 'nothing',
    open(userData) {
      let chosen = ''
      const shell = { folders: { downloads: '/' }, openDialog: async () => [chosen], openFolder: async () => true }
      const settings = createSettings({ shell: shell as never, window: () => null, userData })
      return {
        async write(n) {
          // The dialog returns what `chosen` holds at that moment, so it is set before
          // `chooseDirectory`. The folder exists, and lies beside `userData`, which keeps it out
          // of the files that belong to the store.
          chosen = join(userData, '..', `folder-${n}`)
          mkdirSync(chosen, { recursive: true })
          await settings.saveSettings({ downloadDirectory: await settings.chooseDirectory() })
        },
        read: async () => numberIn((await settings.readSettings()).downloadDirectory),
      }
    },
  },
  'drafts without a project': {
    left: 'previous',
    open(folder) {
      const drafts = createWorkflowDrafts(folder)
      // Without a draft `n` is undefined, `Number` makes that NaN, and `||` turns it into null.
      // Zero would become null as well, so values start at 1.
      return { write: n => drafts.write(owner, { n }), read: async () => Number((await drafts.read(owner))?.n) || null }
    },
  },
  'downloads of the user': {
    left: 'all',
    open(folder) {
      const ledger = openLedger(join(folder, 'generated-downloads.json'), 'own')
      // The callback changes the rows in place; `void` keeps it from returning the object that
      // `Object.assign` gives.
      const write = (n: number) => ledger.update(rows => void Object.assign(rows, { n }))
      return { write, read: async () => Number((await ledger.read()).n) || null }
    },
  },
  'media of projects': {
    left: 'nothing',
    open(folder) {
      const ledger = openLedger(join(folder, 'project-media.json'), 'managed')
      const write = (n: number) => ledger.update(rows => void Object.assign(rows, { n }))
      return { write, read: async () => Number((await ledger.read()).n) || null }
    },
  },
  'poster workspace': {
    left: 'previous',
    open(folder) {
      const file = createWorkspaceFile(() => folder)
      const scope = {
        account: { ownerId: owner },
        check() {},
        during: (work: () => unknown) => work(),
      } as never as Scope
      return {
        write: n => file.save(scope, { n }),
        read: async () => ((await file.load(scope)) as { n: number } | null)?.n ?? null,
      }
    },
  },
  'posters that were planned': {
    left: 'all',
    open(folder) {
      const bindings = createPlanBindings(() => folder)
      let asked = ''
      const scope = {
        account: { ownerId: owner },
        context: { sessionId: 'talk' },
        during: (work: () => unknown) => work(),
        async call(_method: string, path: string) {
          // The bindings aren't read directly: `check` asks for the bound plan by its path, and
          // the number is taken from the end of that path. The answer describes a finished plan
          // with one item.
          asked = path
          return { status: 'succeeded', result: { plan: { items: [{}] } } }
        },
      } as never as Scope
      return {
        write: n => bindings.bind(scope, owner, `plan-${nth(n)}`),
        read: () => bindings.check(scope, owner).then(() => numberIn(asked)),
      }
    },
  },
  articles: {
    left: 'previous',
    version: 'schemaVersion',
    open(root) {
      const store = createGrowthStore(root, owner)
      return {
        // Replaces the first account, or adds it when the list is empty, so there is one at most.
        write: n => store.update(({ accounts }) => void accounts.splice(0, 1, { accountId: `wx${n}` } as never)),
        read: async () => numberIn((await store.read()).accounts[0]?.accountId),
      }
    },
  },
  'articles sent to WeChat': {
    left: 'all',
    open(root) {
      // The folder of the owner is made beforehand; with `recursive` it is no error if it exists
      // from an earlier opening.
      mkdirSync(ownerFolder(root, owner), { recursive: true })
      const journal = createJournal(root)
      const scope = { ownerId: owner, check() {} }
      return {
        write: n => journal.change(scope, ({ jobs }) => void jobs.splice(0, 1, { id: `job${n}` } as never)),
        read: async () => numberIn((await journal.read(scope)).jobs[0]?.id),
      }
    },
  },
  'media plans of the helper': { left: 'all', open: entries(plans, { tasks: [{}] }) },
  'video flows of the helper': { left: 'all', open: entries(flowLedger, { steps: [{}] }) },
  'tasks from the phone': {
    left: 'all',
    version: 'schema',
    async open(root) {
      const receipts = createReceipts(root)
      return {
        async write(n) {
          // The entries are changed in memory between `load` and `save`; without the first, a
          // newly opened store would start from none of the stored ones.
          await receipts.load()
          receipts.shared.set('helper', { sessionId: `talk${n}`, initialized: true })
          await receipts.save()
        },
        async read() {
          await receipts.load()
          return numberIn(receipts.shared.get('helper')?.sessionId)
        },
      }
    },
  },
  'content calendar': {
    left: 'previous',
    version: 'schema',
    open(home) {
      const { execute } = createCompanionStore(home)
      return {
        async write(n) {
          // The topic keeps its id, so later writes change it, and each passes on the version it
          // has just read. On the first write there is no topic and `version` is undefined.
          const version = (await execute('read')).topics[0]?.version
          const topic = { id: 'a', title: `选题${n}`, date: '2026-12-28', targets: ['copy'], version }
          await execute('save_topic', { topic })
        },
        read: async () => numberIn((await execute('read')).topics[0]?.title),
      }
    },
  },
  'questions to the mentor': {
    left: 'all',
    version: 'version',
    open: home => ({
      // The index is opened for each call, and this row holds on to no object between `write` and
      // `read`. The fixed key `asked` is what connects the two.
      write: async n => (await openMentorIndex(home)).addQuestion('asked', { id: `talk${n}` } as never),
      read: async () => numberIn((await openMentorIndex(home)).question('asked')?.id),
    }),
  },
  'stages of articles': {
    left: 'all',
    version: 'version',
    open: home => ({
      write: async n => (await openHostIndex(home)).addRequest({ key: 'asked', sessionId: `talk${n}` } as never),
      read: async () => numberIn((await openHostIndex(home)).request('asked')?.sessionId),
    }),
  },
  'API keys of the user': {
    left: 'all',
    open(folder) {
      const keys = createCredentials(join(folder, 'credentials.json'))
      return { write: n => keys.set('model', nth(n)), read: async () => numberIn(await keys.resolve('model')) }
    },
  },
  'settings of the helper': {
    left: 'all',
    async open(folder) {
      const path = join(folder, 'settings.json')
      const opened = async () => {
        const settings = await createHostSettings(path)
        // `row` is declared with a single number field before `update` addresses it by the same
        // name, so `opened` serves both directions.
        return { settings, row: settings.open('row', { n: { type: 'number', label: '' } }, undefined) }
      }
      return {
        write: async n => (await opened()).settings.service(null as never).update('row', { n }),
        read: async () => Number((await opened()).row.n) || null,
      }
    },
  },
  'pinned conversations': {
    left: 'all',
    open(folder) {
      const open = () => createWorkspaces({ path: join(folder, 'list.json'), folder })
      return {
        write: async n => (await open()).setPinned(`talk${n}`, true),
        // Pins add up: after two writes `talk1` and `talk2` are both pinned, and the last one in
        // the list counts.
        read: async () => numberIn((await open()).pinned.at(-1)),
      }
    },
  },
  'unsent words to the helper': {
    left: 'previous',
    isSpared: true,
    open(folder) {
      const open = () => createPageMemory(join(folder, 'page.json'))
      return {
        write: async n => (await open()).setDraft('talk', `第${n}`),
        // An empty draft would make `numberIn` return NaN, so it becomes null first.
        read: async () => numberIn((await open()).draft('talk') || null),
      }
    },
  },
}
