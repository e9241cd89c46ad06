/*
 * Drives a locally served cloud over HTTP and checks both its answers and its own counters and
 * request log. A typical test signs in, uploads sample bytes, sends a request under a key, and
 * then repeats or disturbs it. Orders steer the cloud from outside: they lose or replace answers,
 * expire things, cut bodies or confirm a sign-in, and must be given before the request they
 * concern. Time moves by calls to `pass`, in milliseconds, so expiry and job progress need no real
 * waiting.
 */
import { describe, expect, test } from 'vitest'
import { pictureType } from '#common/pictures.ts'
import { checkWecomServiceLink } from '#common/support-link.ts'
import { cloudForEachTest, formOf, sampleBytes } from './fixture.ts'

/**
 * The running cloud is read as `local.cloud` at each use instead of being destructured below, so
 * the tests follow whichever instance the fixture holds at that moment, also after `restart`.
 */
const local = cloudForEachTest()
const { ask, order, pass, signIn, sms, upload } = local

describe('accounts', () => {
  test('a code works once, and every refresh token once', async () => {
    const phone = '13912345678'
    const { value: challenge } = await ask('POST', '/v1/auth/sms/send', { body: { phone } })
    // The code comes from the first message the fixture caught, as the second element of its
    // entry.
    const login = { phone, challenge_id: challenge.challenge_id, code: sms[0]?.[1] }
    const { value: receipt } = await ask('POST', '/v1/auth/sms/login', { body: login })
    // The mask keeps the first three and the last four digits.
    expect(receipt.user.phone_masked).toBe('139****5678')
    // The identical login is refused the second time, because the first one used up the challenge.
    expect(await ask('POST', '/v1/auth/sms/login', { body: login })).toMatchObject({ status: 400 })

    const refresh = (refresh_token: string) => ask('POST', '/v1/auth/refresh', { body: { refresh_token } })
    const { value: next } = await refresh(receipt.refresh_token)
    expect(await refresh(receipt.refresh_token)).toEqual({ status: 401, value: { detail: '登录已失效，请重新登录' } })
    // Refresh was called twice by now, but the refused call does not count.
    expect(local.cloud.counts.refreshes).toBe(1)
    // The request log must not keep refresh tokens in readable form, although they arrive in the
    // body.
    expect(JSON.stringify(local.cloud.requests)).not.toContain(receipt.refresh_token)

    expect(await ask('GET', '/v1/me', { token: next.access_token })).toEqual({ status: 200, value: receipt.user })
    // `expires_in` is in seconds and `pass` takes milliseconds. At exactly that moment the access
    // token is already refused, while the refresh token issued with it still works.
    pass(next.expires_in * 1000)
    expect(await ask('GET', '/v1/me', { token: next.access_token })).toMatchObject({ status: 401 })
    expect(await refresh(next.refresh_token)).toMatchObject({ status: 200 })
  })

  test('only the test key signs in without a code', async () => {
    const login = (key: string) =>
      ask('POST', '/v1/auth/test-login', { body: { phone: '13800138000' }, headers: { 'X-Morvia-Test-Key': key } })
    // Both keys have 43 characters, so the second is refused for its content and not for its
    // length.
    expect(await login('k'.repeat(43))).toMatchObject({ status: 200 })
    expect(await login('x'.repeat(43))).toMatchObject({ status: 403 })
  })

  test('the phone confirms a scanned code', async () => {
    const { value: scan } = await ask('POST', '/v1/auth/scan/start', { body: { device: 'linux' } })
    const body = { id: scan.id, polling_token: scan.polling_token }
    // The address in the QR code carries the id alone; the polling token stays with the device
    // that started the scan.
    expect(new URL(scan.qr_url).search).toBe(`?login=${scan.id}`)
    // Finishing goes through three states: 409 before the phone confirms, a receipt once after it,
    // and 404 from then on.
    expect(await ask('POST', '/v1/auth/scan/finish', { body })).toMatchObject({ status: 409 })
    // The order plays the part of the phone and decides who signs in, which is why the masked
    // number below ends in 0001.
    order({ do: 'sign-in', status: 'confirmed', phone: '13700000001' })
    expect(await ask('POST', '/v1/auth/scan/status', { body })).toMatchObject({ value: { status: 'confirmed' } })
    expect((await ask('POST', '/v1/auth/scan/finish', { body })).value.user.phone_masked).toBe('137****0001')
    expect(await ask('POST', '/v1/auth/scan/finish', { body })).toMatchObject({ status: 404 })
  })

  test('a WeChat sign-in asks for a phone number; a lost receipt is replaced by another', async () => {
    // The client picks the id and the proof itself and sends both with each step, so it can ask
    // again even if it never saw an answer.
    const attempt = { id: 'a'.repeat(32), proof: 'p'.repeat(43) }
    const wechat = (step: string, more = {}) =>
      ask('POST', `/v1/public/wechat-login/${step}`, { body: { ...attempt, ...more } })
    const { value: state } = await wechat('start')
    expect(state).toMatchObject({
      status: 'waiting',
      image: expect.stringMatching(/^data:image\/png;base64,[\w+/]+=*$/),
    })
    order({ do: 'sign-in', status: 'needs_phone' })
    // Until a phone number is bound there is no account to hand out, so the exchange answers 409
    // and the attempt stays open.
    expect(await wechat('exchange')).toMatchObject({ status: 409 })

    const phone = '13912345678'
    const { value: challenge } = await ask('POST', '/v1/auth/sms/send', { body: { phone } })
    const binding = { phone, challenge_id: challenge.challenge_id, code: sms[0]?.[1] }
    // This receipt stands for one that never reached the client. The exchange below issues a
    // second for the same user, and the access token of the first stops working.
    const { value: lost } = await wechat('bind', binding)
    const { value: kept } = await wechat('exchange')
    expect(await ask('GET', '/v1/me', { token: lost.access_token })).toMatchObject({ status: 401 })
    expect(await ask('GET', '/v1/me', { token: kept.access_token })).toMatchObject({ value: lost.user })
    // Acknowledging ends the attempt. Before it an exchange may be repeated, afterwards it finds
    // nothing.
    await wechat('ack')
    expect(await wechat('exchange')).toMatchObject({ status: 404 })
  })
})

describe('the request ledger', () => {
  test('a key has one effect, whatever happens to the answer', async () => {
    const token = signIn()
    // The upload happens once, outside `send`, so that repeated sends refer to the same asset and
    // differ only in what `more` changes.
    const body = { kind: 'avatar', reference_id: await upload(token, 'avatar', 'talk.mp4'), expected_version: 1 }
    const send = (more = {}) => ask('POST', '/v1/jobs', { token, key: 'order-0001', body: { ...body, ...more } })
    const find = async () => (await ask('GET', '/v1/jobs/by-key/order-0001', { token })).value
    // Lost before: the request has no effect, so its key is still unknown. Lost after: the job
    // exists and only the answer is missing. The client sees the same failure in both cases and
    // can tell them apart only by asking for the key.
    order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/jobs' })
    await expect(send()).rejects.toThrow()
    expect(await find()).toEqual({ status: 'unknown' })
    order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
    await expect(send()).rejects.toThrow()
    const found = await find()
    // A different `expected_version` still counts as the same request, so both sends get the job
    // that was already made.
    const [again, newer] = await Promise.all([send(), send({ expected_version: 2 })])
    expect([again.value.id, newer.value.id]).toEqual([found.id, found.id])
    // A changed option is another request under a used key. It gets a conflict, not the old job
    // and not a new one.
    expect(await send({ trim_pauses: true })).toMatchObject({ status: 409 })
    // Five sends went out under this key: two lost, two repeated and one refused. Together they
    // made one job and one charge.
    expect(local.cloud.counts).toMatchObject({ jobs: 1, charges: 1, chargesByKind: { avatar: 1 } })
  })

  test('a refusal leaves the key free, and another user has keys of their own', async () => {
    const token = signIn()
    const send = async (kind: string, by: string, sample = 'voice.wav') => {
      const body = { kind, reference_id: await upload(by, 'voice', sample) }
      return ask('POST', '/v1/jobs', { token: by, key: 'order-0001', body })
    }
    // The 422 must not occupy the key, or the valid order sent next under the same key would be
    // refused as a conflict.
    expect(await send('nonsense', token)).toMatchObject({ status: 422 })
    const { value: mine } = await send('voice', token)
    const { value: theirs } = await send('voice', signIn('13900000000'))
    expect(theirs.id).not.toBe(mine.id)
    // Another user's job answers 404, as if it did not exist, so ids reveal nothing across
    // accounts.
    expect(await ask('GET', `/v1/jobs/${theirs.id}`, { token })).toMatchObject({ status: 404 })
  })

  test('of two equal requests at once the second waits for the first', async () => {
    const token = signIn()
    const film = formOf({ kind: 'avatar', name: '出镜' }, { file: sampleBytes('talk.mp4') })
    const sent = { token, key: 'upload-0001', ...film }
    // Both requests are under way before either is answered. The second must get the first one's
    // result instead of storing the film again.
    const [one, two] = await Promise.all([ask('POST', '/v1/assets', sent), ask('POST', '/v1/assets', sent)])
    expect(two.value).toEqual(one.value)
    expect(local.cloud.counts.assets).toBe(1)
  })
})

describe('assets', () => {
  test('an upload is described by its bytes, found by its key and gone after its end', async () => {
    const token = signIn()
    const bytes = sampleBytes('talk.mp4')
    const key = 'upload-0001'
    // The asset is stored, but an HTML page replaces the answer, as a gateway would send it. `ask`
    // fails to parse it as JSON, and only the key leads the client back to its upload.
    order({ do: 'answer', when: 'after', status: 502, body: '<h1>Bad gateway</h1>', path: '/v1/assets' })
    const film = { token, key, ...formOf({ kind: 'avatar', name: '出镜' }, { file: bytes }) }
    await expect(ask('POST', '/v1/assets', film)).rejects.toThrow(SyntaxError)
    const { value: asset } = await ask('GET', `/v1/assets/by-key/${key}`, { token })
    expect(asset).toMatchObject({ kind: 'avatar', name: '出镜', size: bytes.length, width: 540, height: 960 })
    expect((await ask('GET', '/v1/assets', { token })).value).toEqual([asset])

    // The form claims a film but the bytes are plain text, so the upload is refused: the content
    // decides, not the declared kind.
    const text = formOf({ kind: 'avatar', name: '出镜' }, { file: Buffer.from('no film') })
    expect(await ask('POST', '/v1/assets', { token, ...text })).toMatchObject({ status: 422 })

    order({ do: 'expire', id: asset.id })
    // An expired asset is still known by its key, as `expired` and not `unknown`, so a client can
    // tell a lost upload from an outdated one.
    expect((await ask('GET', `/v1/assets/by-key/${key}`, { token })).value).toEqual({ status: 'expired' })
    expect(await ask('GET', `/v1/assets/${asset.id}/media`, { token })).toMatchObject({ status: 410 })
  })

  test('two cameras make one asset', async () => {
    const token = signIn()
    const films = { front_video: sampleBytes('talk.mp4'), side_video: sampleBytes('shop.mp4') }
    const pair = { token, key: 'pair-00001', ...formOf({ name: '双机位' }, films) }
    const { value } = await ask('POST', '/v1/avatar/pairs', pair)
    // The two films are answered as one asset marked `dual`, and asking for the key later gives
    // exactly the same answer.
    expect(value).toMatchObject({ status: 'succeeded', asset: { kind: 'avatar', camera_mode: 'dual' } })
    expect((await ask('GET', '/v1/avatar/pairs/by-key/pair-00001', { token })).value).toEqual(value)
  })

  test('a brand picture is replaced in its place', async () => {
    const token = signIn()
    const send = (fields: Record<string, string>) =>
      ask('POST', '/v1/assets', {
        token,
        ...formOf(
          { kind: 'brand_image', name: '招牌', category: 'store', ...fields },
          { file: sampleBytes('photo.jpg') },
        ),
      })
    // Without a `brand_id` the upload makes a new entry; with one, as below, it replaces the
    // picture of that entry. The entry keeps its id while the asset behind it gets a new one.
    const { value: first } = await send({})
    expect(first.asset).toMatchObject({ id: first.asset_id, kind: 'brand_image' })
    const { value: second } = await send({ brand_id: first.id })
    expect(second).toMatchObject({ id: first.id, revision: 2 })
    expect(second.asset_id).not.toBe(first.asset_id)
    const change = { name: '门头', category: 'logo' }
    // Changing only name and category counts as a revision too: 1 for the upload, 2 for the
    // replacement, 3 for this.
    await ask('PUT', `/v1/brand-assets/${first.id}`, { token, body: change })
    expect((await ask('GET', '/v1/brand-assets', { token })).value.items).toMatchObject([{ ...change, revision: 3 }])
    expect(await ask('DELETE', `/v1/brand-assets/${first.id}`, { token })).toMatchObject({ status: 204 })
    expect((await ask('GET', '/v1/brand-assets', { token })).value.items).toEqual([])
  })

  test('links serve ranges, and break where they are told to', async () => {
    const token = signIn()
    const bytes = sampleBytes('cover.png')
    const { value: asset } = await ask('POST', '/v1/assets', {
      token,
      ...formOf({ kind: 'photo', name: '封面' }, { file: bytes }),
    })
    const { value: ticket } = await ask('GET', `/v1/assets/${asset.id}/media`, { token })
    expect(ticket.path).toMatch(/^\/media\/[0-9a-f]{32}\?until=\d+&signature=[0-9a-f]{64}$/)
    // No token is sent here: the signature in the query is all that a link needs.
    const read = (range?: string, method = 'GET') =>
      fetch(local.cloud.origin + ticket.path, { method, headers: range ? { Range: range } : {} })
    const bytesOf = async (response: Response) => Buffer.from(await response.arrayBuffer())

    const whole = await read()
    expect(Object.fromEntries(whole.headers)).toMatchObject({
      'content-type': 'image/png',
      'content-length': String(bytes.length),
    })
    expect(await bytesOf(whole)).toEqual(bytes)
    expect((await read(undefined, 'HEAD')).headers.get('content-length')).toBe(String(bytes.length))
    // `to` is exclusive, as `subarray` wants it, while Content-Range names the last byte. For
    // `bytes=100-199` that is 100 to 200 here and `bytes 100-199/…` in the header. A range of
    // `-50` means the last fifty bytes.
    for (const [range, from, to] of [
      ['bytes=100-', 100, bytes.length],
      ['bytes=100-199', 100, 200],
      ['bytes=-50', bytes.length - 50, bytes.length],
    ] as const) {
      const part = await read(range)
      expect([part.status, part.headers.get('content-range')]).toEqual([206, `bytes ${from}-${to - 1}/${bytes.length}`])
      expect(await bytesOf(part)).toEqual(bytes.subarray(from, to))
    }
    // Offsets start at zero, so a range beginning at the length lies just behind the last byte.
    expect((await read(`bytes=${bytes.length}-`)).status).toBe(416)

    // A server may ignore a range and send everything with 200; a client that resumes downloads
    // must notice this.
    order({ do: 'ignore-range', path: '/media/<id>' })
    expect((await read('bytes=100-')).status).toBe(200)
    order({ do: 'cut', bytes: 70_000, path: '/media/<id>' })
    // Counted outside the reader, so that the number survives the error which ends the loop. The
    // sample has to be longer than 70,000 bytes for the cut to happen inside it.
    let received = 0
    const cut = await read()
    const reading = (async () => {
      for await (const chunk of cut.body ?? []) received += chunk.length
    })()
    await expect(reading).rejects.toThrow()
    expect(received).toBe(70_000)

    // A signature is 64 hex digits, so no such run may appear in the log, or a logged link could
    // be used again.
    expect(JSON.stringify(local.cloud.requests)).not.toMatch(/[0-9a-f]{64}/)
    // Replaces the last digit of the signature by another valid one, a 0 by 1 and anything else by
    // 0, so that the link keeps its form and only the signature is wrong.
    expect(
      (await fetch((local.cloud.origin + ticket.path).replace(/.$/, end => (end === '0' ? '1' : '0')))).status,
    ).toBe(403)
    // Five minutes later the untouched link has run out as well.
    pass(300_000)
    expect((await read()).status).toBe(403)
  })
})

test('what the program could never send is refused here, too', async () => {
  const token = signIn()
  const refused = { status: 422, value: { detail: '不允许的云端请求' } }
  // A limit of 51 and a key on a GET request get the same refusal, so a mistake in the client
  // shows up in tests.
  expect(await ask('GET', '/v1/works?limit=51', { token })).toEqual(refused)
  expect(await ask('GET', '/v1/brand-assets', { token, key: 'order-0001' })).toEqual(refused)
})

test('everything is still there after a restart', async () => {
  // Takes the whole receipt, because the user in it is compared with that of a new sign-in at the
  // end.
  const receipt = local.cloud.signIn('13800138000')
  const token = receipt.access_token
  const photo = formOf({ kind: 'voice', name: '店主' }, { file: sampleBytes('voice.wav') })
  const { value: asset } = await ask('POST', '/v1/assets', { token, key: 'upload-0001', ...photo })
  const { value: ticket } = await ask('GET', `/v1/assets/${asset.id}/media`, { token })
  const voice = { token, key: 'order-0001', body: { kind: 'voice', reference_id: asset.id } }
  const { value: job } = await ask('POST', '/v1/jobs', voice)
  // Link, token, both keys and the unfinished job were made before this point. Each must work
  // afterwards, and the job must still run to its end as time passes.
  await local.restart()

  expect((await fetch(local.cloud.origin + ticket.path)).status).toBe(200)
  expect((await ask('POST', '/v1/assets', { token, key: 'upload-0001', ...photo })).value).toEqual(asset)
  expect((await ask('POST', '/v1/jobs', voice)).value).toEqual(job)
  pass(60_000)
  expect((await ask('GET', `/v1/jobs/${job.id}`, { token })).value.status).toBe('succeeded')
  expect(local.cloud.signIn('13800138000').user).toEqual(receipt.user)
})

test('both ways to a person can be opened', async () => {
  const { items } = (await ask('GET', '/v1/support/entries?source=desktop')).value
  expect(items.map(({ role }: { role: string }) => role)).toEqual(['presales', 'aftersales'])
  for (const { role, url } of items) {
    // The check hands back an accepted link unchanged, so comparing with the same text proves that
    // the client would open it.
    expect(checkWecomServiceLink(url)).toBe(url)
    const picture = await fetch(`${local.cloud.origin}/v1/support/qr/${role}.png?source=desktop`)
    expect(pictureType(new Uint8Array(await picture.arrayBuffer()))).toBe('png')
  }
})

describe('orders', () => {
  test('a request waits until it is let go', async () => {
    const late = order({ do: 'delay', method: 'GET', path: '/v1/me' })
    const token = signIn()
    const answer = ask('GET', '/v1/me', { token })
    // Waits until the request has arrived and is being held. Without this the account might expire
    // before the request was even sent.
    await late.met
    // This second request for the same path passes, so the delay holds only one. The 401 below
    // shows that the token is judged when the request is let go, not when it arrives.
    order({ do: 'expire', id: (await ask('GET', '/v1/me', { token })).value.id })
    late.end()
    expect(await answer).toMatchObject({ status: 401 })
  })

  test('are given by hand as well, but not by a page in a browser', async () => {
    // Hides the fixture's `order` on purpose of this test's own HTTP calls: here it is the plain
    // body to send.
    const order = { do: 'answer', when: 'before', status: 503, path: '/v1/*', times: 'all' }
    expect(await ask('POST', '/~orders', { body: order, headers: { Origin: 'https://morvia.example' } })).toMatchObject(
      {
        status: 403,
      },
    )
    // Neither body is a complete order: the first has no path, and `undefined` drops `when` from
    // the JSON of the second.
    for (const body of [
      { do: 'cut', bytes: 1 },
      { ...order, when: undefined },
    ])
      expect(await ask('POST', '/~orders', { body })).toMatchObject({ status: 422 })
    // With `times: 'all'` the order stays in force until it is deleted by its id. Its pattern
    // covers `/v1/` only, so `/~orders` remains reachable.
    const { value } = await ask('POST', '/~orders', { body: order })
    expect(await ask('GET', '/v1/support/entries')).toMatchObject({ status: 503 })
    await ask('DELETE', `/~orders/${value.id}`)
    expect(await ask('GET', '/v1/support/entries')).toMatchObject({ status: 200 })
    // Just the two support requests are in the log; calls to `/~orders` leave no trace there.
    expect((await ask('GET', '/~orders')).value).toMatchObject({ orders: [], requests: [{ method: 'GET' }, {}] })
  })
})
