import { savePicture, startDemo, takePictures } from './pictures.ts'

/** npm run shot -- /route [out.png]: takes pictures of a screen at both window sizes, and prints its faults. */
const [route = '/', out = 'shot.png'] = process.argv.slice(2)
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
process.exit(0)
