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

/** Where Windows keeps its own PowerShell. */
export function windowsPowerShell(windowsFolder: string) {
  const system = win32.join(windowsFolder, 'System32')
  const folder = win32.join(system, 'WindowsPowerShell', 'v1.0')
  return { system, folder, program: win32.join(folder, 'powershell.exe') }
}

export type PowerShellRun = {
  program: string
  /** Fixed text: it is all that the command line ever shows. */
  script: string
  input: Record<string, string>
  timeoutMs: number
  maxOutput: number
  /** Any byte on the error output fails the run; else it is thrown away unseen, since it could hold input. */
  strict?: boolean
  env?: NodeJS.ProcessEnv
  spawn?: Spawn
}

/** Runs a fixed script and answers what it wrote. Input and output go through pipes and are wiped at the end. */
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

/** A fixed script as PowerShell's arguments. What changes from call to call goes through the standard input. */
export const scriptArguments = (script: string) => [
  ...['-NoLogo', '-NoProfile', '-NonInteractive', '-EncodedCommand'],
  Buffer.from(script, 'utf16le').toString('base64'),
]

/** Readable under every code page that Windows may give a new console. */
export const asciiJSON = (value: unknown) =>
  JSON.stringify(value).replace(/[^\x00-\x7f]/g, unit => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** How a script begins: nothing but its answer may reach the pipes. */
export const silence = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$WarningPreference = 'SilentlyContinue'
$InformationPreference = 'SilentlyContinue'
`

/** Leaves the whole standard input in $text. PowerShell may have read it for $input before the script began. */
export const readText = `
  $text = -join @($input)
  if ($text.Length -eq 0) {
    $reader = [IO.StreamReader]::new([Console]::OpenStandardInput(), [Text.UTF8Encoding]::new($false))
    $text = $reader.ReadToEnd()
  }
`

/** Writes $answer as bare bytes: the console's own writer could add a byte order mark or a line end. */
export const writeAnswer = `
  $bytes = [Text.UTF8Encoding]::new($false).GetBytes($answer)
  $output = [Console]::OpenStandardOutput()
  $output.Write($bytes, 0, $bytes.Length)
  $output.Flush()
`
