import { mkdirSync } from 'node:fs'
import { startProgram } from '../support/program.ts'
import { savePicture, sizes, takePictures } from './pictures.ts'

const folder = 'docs/pictures'
const [, small] = sizes
const ip = {
  name: '小满',
  background: '做了十二年面包，从街边小店做到和睦路上的老字号。',
  description: '说话实在，爱讲面团背后的故事，不用夸张的词。',
}

/** Takes the README's pictures of the main screens. */
mkdirSync(folder, { recursive: true })
const program = await startProgram()
const take = (name: string, route: string) =>
  takePictures(program, route, (picture, width) => {
    if (width === small.width) savePicture(`${folder}/${name}.png`, picture)
  })
try {
  await program.page.getByRole('button', { name: '我已知晓，继续' }).click()
  await program.page.getByAltText('微信登录二维码').waitFor()
  await take('sign-in', '/')
  await program.signIn()
  await program.call('saveMyContextCategory', 'ip', ip)
  await take('workbench', '/')
  await take('my-context', '/my-context')
  await take('live-acquisition', '/live-acquisition')
  await take('account', '/account')
} finally {
  await program.stop()
}
process.exit(0)
