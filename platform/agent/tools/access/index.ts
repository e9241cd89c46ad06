import { realpath } from 'node:fs/promises'
import { join, relative, resolve, sep } from 'node:path'
import { addressesIn, pageOf, readIn, sourcesIn } from '#common/agent/addresses.ts'
import type { LogEvent, PermissionPreset } from '#common/agent/events.ts'
import { Failure } from '#common/failure.ts'
import { shownFileName } from '#common/file-names.ts'
import type { Execution, HostContext, Session } from '../../contract.ts'
import { ownSkillsOf } from '../../skills/file-provider.ts'
import { isShippedScript } from './commands.ts'
import { fullPath, isStandingInstruction, judgePath, type Places, realPathOf, workspacePath } from './paths.ts'

/** Control and bidirectional characters: with them a command could look like another one. */
const DECEPTIVE = /[\0-\x08\x0b-\x1f\x7f\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/
/** Invisible characters, which the model would read and the user can't see. Two of them are allowed within emoji. */
const HIDDEN = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]|(?!(?<=\p{Emoji}\ufe0f?)[\u200d\ufe0f])\p{DI}/u

/** Without repeated empty lines, which could push the text below them out of sight. */
const withoutGaps = (text: string) =>
  text
    .split('\n')
    .filter((line, at, lines) => line.trim() || lines[at - 1]?.trim())
    .join('\n')

export type Access = {
  /** Resolves a path for reading. Asks the user when the permission preset requires it. */
  toRead(path: string, exec: Execution): Promise<string>
  /** The same for writing. The question shows `text` when it would become a standing instruction. */
  toWrite(path: string, exec: Execution, text: string): Promise<string>
  /** Whether a file counts only under its name, as later conversations obey it. */
  isStandingInstruction(path: string, exec: Execution): Promise<boolean>
  /** A check for real paths that the file tools may open under no permission preset. */
  closedPaths(exec: Execution): Promise<(path: string) => boolean>
  toRun(command: string, purpose: string, exec: Execution): Promise<void>
  /** Allows a web URL. Asks the user about one that the model may have made up to carry away what it knows. */
  toOpen(url: string, exec: Execution): Promise<void>
}

/** The files and addresses that the user has allowed in a conversation. Commands are asked for every time. */
const opened = new WeakMap<Session, Set<string>>()

/** Whether one of the program's tools has granted this file to the conversation: it is readable without a question. */
async function isGranted({ workspace, snapshotEvents }: Session, real: string): Promise<boolean> {
  for (const event of snapshotEvents()) {
    if (event.type !== 'file/granted') continue
    if ((await realpath(resolve(workspace, event.data.path)).catch(() => null)) === real) return true
  }
  return false
}

/** The texts that the user himself has typed: not the choices that the model has offered him. */
const typedIn = (events: readonly LogEvent[]): string[] =>
  events.flatMap(({ type, data }) => {
    if (type === 'user/message') return data.content.flatMap(part => (part.type === 'text' ? [part.text] : []))
    return type === 'interaction/answered' && data.answer.kind === 'question' ? (data.answer.text ?? []) : []
  })

/**
 * Whether a page's URL comes from the user or from the sources of a search, or was read before. One that stands in a
 * file, on a page or in a tool's answer doesn't count: the model may have had it written there, and a stranger may offer
 * one for every letter.
 */
const isGiven = (page: string, events: readonly LogEvent[], typed: readonly string[]): boolean =>
  [readIn(events), sourcesIn(events), ...typed.map(addressesIn)].some(known => known.has(page))

/** A URL's Chinese letters and signs, none of them invisible. */
const CODED = /%(?:E[4-9]%[89AB][\dA-F]|EF%BC)%[89AB][\dA-F]/g
/** A URL for the user, who must see which of his words it would carry away. */
const shownPage = (page: string) => page.replace(CODED, code => decodeURIComponent(code))

/** Adds the folders that the skills of one package share. */
const withShared = ({ skills, ...rest }: Places): Places => ({
  ...rest,
  skills: [...skills, ...skills.map(folder => join(folder, '../../references'))],
})

/** The permission rules of the built-in tools. */
export function createAccess(ctx: HostContext): Access {
  async function places({ agent }: Execution): Promise<Places> {
    const skills = await ctx.use('skills').list(agent.options.preset)
    const folders = skills.map(({ folder }) => folder).filter(folder => folder !== undefined)
    const real = await Promise.all(folders.map(folder => realpath(folder).catch(() => null)))
    const { home } = ctx.use('environment')
    return {
      home: await realpath(home),
      workspace: await workspacePath(agent.session),
      skills: real.filter(folder => folder !== null),
      ownSkills: await realPathOf(ownSkillsOf(home)).catch(() => ownSkillsOf(home)),
    }
  }

  /** The preset that counts. */
  function presetOf(session: Session): PermissionPreset {
    const permissions = ctx.use('permissionPresets')
    return permissions.isListed(session) ? permissions.current(session) : 'read-only'
  }

  async function ask(purpose: string, detail: string, exec: Execution) {
    const { session } = exec.agent
    if (ctx.use('permissionPresets').policy(session) === 'never')
      throw new Failure('这一步需要用户同意，但这段对话设置为不询问，所以没有执行。请换一种不需要同意的做法')
    const answer = await ctx.use('interactions').ask(exec, { kind: 'approval', purpose, detail })
    exec.signal.throwIfAborted()
    if (answer.kind !== 'approval' || !answer.allow)
      throw new Failure('用户没有同意，这一步没有执行。不要换个写法再试，先问用户想怎么做')
  }

  async function askOnce(purpose: string, what: string, exec: Execution) {
    const { session } = exec.agent
    const known = opened.get(session) ?? new Set()
    const key = `${presetOf(session)} ${purpose} ${what}`
    if (known.has(key)) return
    await ask(purpose, shownFileName(what), exec)
    opened.set(session, known.add(key))
  }

  async function toPath(mode: 'read' | 'write', path: string, exec: Execution, text = '') {
    const { session } = exec.agent
    const place = withShared(await places(exec))
    const real = await realPathOf(fullPath(session.workspace, path))
    const verdict = judgePath(place, presetOf(session), mode, real)
    if (verdict === 'closed') throw new Failure('这里存放着账号的对话和设置，生意帮手不能打开')
    if (verdict === 'yes' || (mode === 'read' && (await isGranted(session, real)))) return real
    // Standing instructions affect every later conversation, and may be a prompt injection: each text is asked for.
    if (mode === 'write' && isStandingInstruction(place, real)) {
      if (HIDDEN.test(text)) throw new Failure('内容里有看不见的字符，用户无法核对，请去掉后重试')
      const detail = `${shownPath(place.workspace, real)}\n\n${withoutGaps(text)}`
      await ask('写入长期要求，以后每次对话都会照着做。不是你要的就不要允许', detail, exec)
    } else await askOnce(mode === 'read' ? '读取这个文件' : '写入这个文件', real, exec)
    return real
  }

  return {
    toRead: (path, exec) => toPath('read', path, exec),
    toWrite: (path, exec, text) => toPath('write', path, exec, text),
    isStandingInstruction: async (path, exec) => isStandingInstruction(await places(exec), path),
    async closedPaths(exec) {
      const place = withShared(await places(exec))
      return path => judgePath(place, 'full-access', 'read', path) === 'closed'
    },
    async toRun(command, purpose, exec) {
      if (!/\p{Script=Han}/u.test(purpose)) throw new Failure('purpose 要用一句中文告诉用户这条命令做什么')
      if (DECEPTIVE.test(command + purpose)) throw new Failure('命令里有看不见的字符，请去掉后重试')
      await workspacePath(exec.agent.session)
      const preset = presetOf(exec.agent.session)
      if (preset === 'full-access') return
      if (preset === 'auto') {
        if (await isShippedScript(command, await places(exec))) return
      }
      await ask(purpose, command, exec)
    },
    async toOpen(url, exec) {
      const { session, options } = exec.agent
      // A restricted preset's own guard has judged the URL before, more strictly, and its agents can't ask.
      if (ctx.use('tools').limited(options.preset)) return
      if (presetOf(session) === 'full-access') return
      const events = session.snapshotEvents()
      // The questions of an unlisted conversation are written by a screen, often from strangers' texts.
      const typed = ctx.use('permissionPresets').isListed(session) ? typedIn(events) : []
      const page = pageOf(url)
      // What is no URL can't be opened, either.
      if (page === null || isGiven(page, events, typed)) return
      await askOnce('打开这个网址。它可能带着文件或对话里的内容，不认识就不要允许', shownPage(page), exec)
    },
  }
}

/** A path for the user: relative within the workspace, absolute elsewhere. */
export function shownPath(workspace: string, path: string): string {
  const way = relative(workspace, path)
  return way.startsWith('..') ? path : way.split(sep).join('/') || '工作文件夹'
}
