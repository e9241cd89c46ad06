import {
  type ChildProcessWithoutNullStreams,
  type SpawnOptionsWithoutStdio,
  spawn as spawnProcess,
} from 'node:child_process'
import { win32 } from 'node:path'

export type Spawn = (
  program: string,
  args: string[],
  options: SpawnOptionsWithoutStdio,
) => ChildProcessWithoutNullStreams

/** The paths of Windows' built-in PowerShell. */
export function windowsPowerShell(windowsFolder: string) {
  const system = win32.join(windowsFolder, 'System32')
  const folder = win32.join(system, 'WindowsPowerShell', 'v1.0')
  return { system, folder, program: win32.join(folder, 'powershell.exe') }
}

type PowerShellRun = {
  program: string
  /** Fixed text without data: other processes can read the command line. */
  script: string
  input: Record<string, string>
  timeoutMs: number
  maxOutput: number
  /** Fails on any error output. It is never kept, since it could contain the input. */
  strict?: boolean
  env?: NodeJS.ProcessEnv
  spawn?: Spawn
}

/** Runs a script and returns its output. Input and output go through pipes, and their buffers are zeroed at the end. */
export function runPowerShell(run: PowerShellRun): Promise<string> {
  const { program, script, timeoutMs, maxOutput, strict = false, env, spawn = spawnProcess } = run
  const input = Buffer.from(asciiJSON(run.input))
  const chunks: Buffer[] = []
  let size = 0
  let over = false
  let timer: NodeJS.Timeout | undefined

  const ended = new Promise<string>((resolve, reject) => {
    const child = spawn(program, scriptArguments(script), {
      windowsHide: true,
      shell: false,
      stdio: 'pipe',
      ...(env && { env }),
    })
    const fail = (message: string) => {
      reject(new Error(message))
      child.kill()
    }
    timer = setTimeout(() => fail('The script took too long'), timeoutMs)
    child.on('error', () => fail('The script could not be started'))
    for (const pipe of [child.stdin, child.stdout, child.stderr]) pipe.on('error', () => fail('A pipe broke'))
    child.stdout.on('data', (chunk: Buffer) => {
      if (over) return void chunk.fill(0)
      size += chunk.length
      chunks.push(chunk)
      if (size > maxOutput) fail('The script wrote too much')
    })
    child.stderr.on('data', (chunk: Buffer) => {
      chunk.fill(0)
      if (strict) fail('The script wrote an error')
    })
    child.on('close', code => {
      if (code === 0) resolve(chunks.map(chunk => chunk.toString('latin1')).join(''))
      else fail('The script failed')
    })
    child.stdin.end(input)
  })
  return ended.finally(() => {
    over = true
    clearTimeout(timer)
    for (const bytes of [input, ...chunks]) bytes.fill(0)
  })
}

/** PowerShell's arguments for a fixed script; its data goes through standard input. */
export const scriptArguments = (script: string) => [
  ...['-NoLogo', '-NoProfile', '-NonInteractive', '-EncodedCommand'],
  Buffer.from(script, 'utf16le').toString('base64'),
]

/** JSON with escaped non-ASCII characters, readable under every console code page. */
export const asciiJSON = (value: unknown) =>
  JSON.stringify(value).replace(/[^\x00-\x7f]/g, unit => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** The first lines of every script: nothing but its answer may reach the pipes. */
export const silence = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$WarningPreference = 'SilentlyContinue'
$InformationPreference = 'SilentlyContinue'
`

/** Reads standard input into $text. PowerShell may already have consumed it into $input. */
export const readText = `
  $text = -join @($input)
  if ($text.Length -eq 0) {
    $reader = [IO.StreamReader]::new([Console]::OpenStandardInput(), [Text.UTF8Encoding]::new($false))
    $text = $reader.ReadToEnd()
  }
`

/** Writes $answer as UTF-8 bytes: the console's writer could add a byte order mark or a line break. */
export const writeAnswer = `
  $bytes = [Text.UTF8Encoding]::new($false).GetBytes($answer)
  $output = [Console]::OpenStandardOutput()
  $output.Write($bytes, 0, $bytes.Length)
  $output.Flush()
`
