// Replaces the PowerShell script that encrypts the session: returns the data unchanged.
import { json } from 'node:stream/consumers'

const { data } = await json(process.stdin)
process.stdout.write(data)
