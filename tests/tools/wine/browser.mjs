// Replaces the browser for programs under Wine: forwards its two pipes to the real browser outside.
import { createReadStream, writeSync } from 'node:fs'
import { connect } from 'node:net'

const outside = connect(Number(process.env.WINE_BROWSER_PORT), '127.0.0.1')
outside.write(`${JSON.stringify(process.argv.slice(2))}\n`)
createReadStream('', { fd: 3 })
  .on('error', () => {})
  .pipe(outside)
outside.on('data', data => {
  for (let sent = 0; sent < data.length; ) sent += writeSync(4, data, sent)
})
outside.on('error', () => {})
outside.on('close', () => process.exit(0))
