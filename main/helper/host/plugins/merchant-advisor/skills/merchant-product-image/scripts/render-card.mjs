// Has the desktop program draw a card: node scripts/render-card.mjs <absolute path of request.json>
import { spawn } from 'node:child_process'
import { isAbsolute } from 'node:path'

const LONGEST_MS = 35_000

/**
 * Only sets the exit code and doesn't stop the script, so callers have to return.
 */
function fail(sentence) {
  console.error(sentence)
  process.exitCode = 1
}

function render(request) {
  // Takes both variables out of the environment that the child gets.
  const { MORVIA_DESKTOP_EXECUTABLE: program = '', MORVIA_DESKTOP_APP_ENTRY: entry, ...environment } = process.env
  if (!request || !isAbsolute(request)) return fail('请提供工作区 JSON 任务的绝对路径')
  if (!isAbsolute(program)) return fail('本地 PNG 导出只在Morvia AI 桌面生意帮手中可用')
  // Options meant for this Node process would otherwise reach the desktop program.
  delete environment.NODE_OPTIONS

  const words = [...(entry ? [entry] : []), '--morvia-render-card', request]
  const child = spawn(program, words, { env: environment, stdio: ['ignore', 'pipe', 'pipe'] })
  let output = ''
  let trouble = ''
  child.stdout.setEncoding('utf8').on('data', text => {
    // Keeps the tail, because the result is looked for from the end.
    output = (output + text).slice(-8000)
  })
  child.stderr.setEncoding('utf8').on('data', text => {
    trouble = (trouble + text).slice(-3000)
  })
  // A killed child closes with the code null, so the time limit is reported by the close handler.
  const limit = setTimeout(() => child.kill('SIGKILL'), LONGEST_MS)
  child.on('error', error => {
    clearTimeout(limit)
    fail(error.message)
  })
  child.on('close', code => {
    clearTimeout(limit)
    if (code !== 0) return fail(trouble.trim() || '本地出图失败')
    // Other lines may surround the result; the last one that starts with a brace counts.
    const result = output
      .trim()
      .split('\n')
      .findLast(line => line.startsWith('{'))
    if (result) console.log(result)
    else fail('本地导出未返回文件')
  })
}

render(process.argv[2])
