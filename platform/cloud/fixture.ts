/*
 * Gives tests a local cloud of their own, reached over HTTP, together with sample files and upload
 * forms. cloudForEachTest registers the hooks that create and remove the cloud, so it has to be
 * called while tests are being collected, and its helpers work only while a test runs. The folder,
 * the clock and the list of messages live in its closure, shared by the hooks and the returned
 * helpers.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach } from 'vitest'
import { createLocalCloud, type LocalCloud, type Order } from './index.ts'

export const sampleBytes = (name: string) => readFileSync(fileURLToPath(new URL(`samples/${name}`, import.meta.url)))

/** An upload form as the client writes it. */
export function formOf(fields: Record<string, string>, files: Record<string, Uint8Array>) {
  // The boundary is fixed, so no field or file may contain it.
  const boundary = `morvia-${'0f'.repeat(16)}`
  const part = (head: string, content: string | Uint8Array) =>
    Buffer.concat([
      Buffer.from(`--${boundary}\r\nContent-Disposition: form-data; ${head}\r\n\r\n`),
      Buffer.from(content),
      Buffer.from('\r\n'),
    ])
  const body = Buffer.concat([
    ...Object.entries(fields).map(([name, value]) => part(`name="${name}"`, value)),
    ...Object.entries(files).map(([name, bytes]) =>
      part(`name="${name}"; filename="upload.bin"\r\nContent-Type: application/octet-stream`, bytes),
    ),
    Buffer.from(`--${boundary}--\r\n`),
  ])
  return { body, headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}` } }
}

type Sent = { token?: string; key?: string; body?: unknown; headers?: Record<string, string> }

/** Starts a cloud for each test, with a clock that only the test moves. */
export function cloudForEachTest() {
  const sms: [phone: string, code: string][] = []
  let folder: string
  let cloud: LocalCloud
  let now: number

  async function start() {
    const onSms = (...message: [string, string]) => void sms.push(message)
    // The clock reads now at each call, so pass takes effect without a restart.
    cloud = await createLocalCloud({ folder, clock: () => now, onSms, testLoginKey: 'k'.repeat(43) })
  }
  // Folder and time must be set before start, which hands them to the cloud. The message list is
  // emptied in place because tests hold a reference to this very array.
  beforeEach(async () => {
    folder = mkdtempSync(join(tmpdir(), 'cloud-'))
    now = 1_800_000_000_000
    sms.length = 0
    await start()
  })
  afterEach(async () => {
    // The cloud is closed before its folder is deleted from under it.
    await cloud.close()
    rmSync(folder, { recursive: true })
  })

  // Headers given by the caller are spread last, so a form replaces the JSON content type. Bytes
  // are sent as they are, everything else as JSON; an undefined body stays undefined, so a GET
  // sends none.
  async function ask(method: string, path: string, { token, key, body, headers }: Sent = {}) {
    const response = await fetch(cloud.origin + path, {
      method,
      headers: {
        'Content-Type': 'application/json',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(key && { 'Idempotency-Key': key }),
        ...headers,
      },
      body: body instanceof Uint8Array ? Buffer.from(body) : JSON.stringify(body),
    })
    // An empty answer can't be parsed as JSON, so it is read as text first and becomes null.
    const text = await response.text()
    // biome-ignore lint/suspicious/noExplicitAny: every test reads other members
    return { status: response.status, value: (text ? JSON.parse(text) : null) as any }
  }

  return {
    // A getter, because the cloud doesn't exist yet when this object is built and is replaced for
    // each test and restart. Copying it into a variable would keep an old one.
    get cloud() {
      return cloud
    },
    sms,
    ask,
    order: (order: Order) => cloud.order(order),
    pass(ms: number) {
      now += ms
    },
    signIn: (phone = '13800138000') => cloud.signIn(phone).access_token,
    /** Uploads a sample to the user's library and returns its id. */
    async upload(token: string, kind: string, sample: string): Promise<string> {
      const form = formOf({ kind, name: sample }, { file: sampleBytes(sample) })
      return (await ask('POST', '/v1/assets', { token, ...form })).value.id
    },
    // Folder, time and collected messages stay, so a test can check what survives in the folder.
    async restart() {
      await cloud.close()
      await start()
    },
  }
}
