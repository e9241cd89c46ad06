import { startTestHost } from './host.ts'
import { scriptedModel } from './scripted-model.ts'

/** Serves the runtime with the scripted model until the process is stopped. */
const model = await scriptedModel(10)
const host = await startTestHost({
  modelUrl: model.url,
  home: process.argv[2],
  runtimeRoot: process.env.MORVIA_HARNESS_RUNTIME,
})
console.log(host.address)
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => {
    model.close()
    host.stop()
  })
