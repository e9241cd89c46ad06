import { spawn } from 'node:child_process'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { cloudFolder, shellOptions } from './settings.ts'

/** Starts the program with a local cloud, which keeps its accounts and works for the next start. */
const here = dirname(fileURLToPath(import.meta.url))
const cloud = await createLocalCloud({
  folder: cloudFolder(process.env),
  samples: join(here, '../platform/cloud/samples'),
  visitors: true,
  onSms: (phone, code) => console.log(`短信验证码 ${code}（${phone}）`),
})
console.log(`本地云服务 ${cloud.origin}`)
console.log(`手机页面 ${cloud.origin}/~phone（用同一个手机号登录）`)
console.log(
  shellOptions(process.env).headless
    ? '没有显示器，程序在后台运行（无窗口）。'
    : '窗口打开后请选择“验证码登录”，输入任意手机号；验证码会显示在这里。',
)
console.log('按 Ctrl+C 退出程序。')

const program = spawn(process.execPath, [join(here, 'program.cjs')], {
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  env: { ...process.env, DOVREL_DEVELOPMENT: '1', DOVREL_API_ORIGIN: cloud.origin },
})
// The program is asked by a message to end: on Windows a signal would kill it. The cloud must outlive it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
  process.on(signal, () => program.connected && program.send('end'))
program.on('exit', async code => {
  await cloud.close()
  process.exit(code ?? 0)
})
