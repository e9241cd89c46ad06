import type { PathQuestion, System } from './contract.ts'

/** A JXA script that prints the value of an expression on `asked`, its argument, or nothing when the user cancels. */
const script = (expression: string) => `function run([text]) {
  const asked = JSON.parse(text)
  const system = Application.currentApplication()
  system.includeStandardAdditions = true
  system.activate()
  const start = asked.folder ? { defaultLocation: Path(asked.folder) } : {}
  try {
    return String(${expression})
  } catch (error) {
    if (error.errorNumber === -128) return ''
    throw error
  }
}`

const ask = (expression: string, asked: object) => ({
  program: '/usr/bin/osascript',
  args: ['-l', 'JavaScript', '-e', script(expression), JSON.stringify(asked)],
})

const questionOf = ({ title = '', folder, name = '' }: PathQuestion) => ({ title, folder, name })

const open = (target: string) => ({ program: '/usr/bin/open', args: [target] })

export const macos: System = {
  openAddress: open,
  openFolder: open,
  reveal: path => ({ program: '/usr/bin/open', args: ['-R', path] }),
  saveDialog: question =>
    ask(
      'system.chooseFileName({ withPrompt: asked.title, defaultName: asked.name, ...start })',
      questionOf({ title: '保存到', ...question }),
    ),
  folderDialog: question =>
    ask('system.chooseFolder({ withPrompt: asked.title, ...start })', questionOf({ title: '选择文件夹', ...question })),
  tell: (title, message) =>
    ask("system.displayAlert(asked.title, { message: asked.message }) && ''", { title, message }),
  noDialog: '系统的对话框未能打开，请重试',
}
