// PowerShell's part in sealing the session: it comes back as it was.
import { json } from 'node:stream/consumers'

const { data } = await json(process.stdin)
process.stdout.write(data)
