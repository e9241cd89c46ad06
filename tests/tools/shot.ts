import { startOnScreen } from '../support/screen.ts'
import { savePicture, settled, startDemo, takePictures } from './pictures.ts'

/**
 * npm run shot -- /route [out.png]: takes pictures of a screen at both window sizes, and prints its faults.
 * npm run shot -- /route out.png 1366x768 150: takes one of a real window of this size, zoomed to 150 %.
 */
const [route = '/', out = 'shot.png', size, zoom = '100'] = process.argv.slice(2)
if (size) await takeWindow(size.split('x').map(Number))
else await takeSizes()
process.exit(0)

async function takeSizes() {
  const program = await startDemo()
  try {
    await takePictures(program, route, (picture, width, faults) => {
      const path = out.replace(/(\.png)?$/, `-${width}.png`)
      savePicture(path, picture)
      console.log([path, ...faults.map(fault => `  ${fault}`)].join('\n'))
    })
  } finally {
    await program.stop()
  }
}

async function takeWindow([width = 1366, height = 768]: number[]) {
  const started = await startOnScreen()
  if (typeof started === 'string') throw new Error(started)
  const { program } = started
  try {
    await program.signIn()
    await started.resize(width, height)
    await started.zoom(Number(zoom))
    await program.page.evaluate(to => location.assign(to), `#${route}`)
    await settled(program.page)
    savePicture(out, await started.picture())
    console.log(out)
  } finally {
    await started.stop()
  }
}
