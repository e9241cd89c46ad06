import { expect, test } from 'vitest'
import { pretendInternet } from './fixture.ts'
import { isPublicUrl, publicAddress, publicGet, publicUrlOf } from './public-request.ts'

const refusals = {
  text: 'no address',
  form: 'not plain HTTPS',
  private: 'private',
  redirects: 'redirects',
  silent: 'silent',
}
const usual = { silenceMs: 5000, mostRedirects: 4, refusals }

test.each([
  ['8.8.8.8', true],
  ['172.32.0.1', true],
  ['100.128.0.1', true],
  ['2001:4860:4860::8888', true],
  ['0.0.0.0', false],
  ['10.1.2.3', false],
  ['127.0.0.1', false],
  ['100.64.0.1', false],
  ['169.254.169.254', false],
  ['172.31.255.255', false],
  ['192.168.1.1', false],
  ['224.0.0.1', false],
  ['::1', false],
  ['fe80::1', false],
  ['fd00::1', false],
  ['::ffff:8.8.8.8', false],
  ['2001:zz::1', false],
  ['example.com', false],
])('%s is public: %s', (ip, expected) => {
  expect(publicAddress(ip)).toBe(expected)
})

test.each([
  ['nonsense', 'text'],
  ['http://example.com/', 'form'],
  ['https://example.com:8443/', 'form'],
  ['https://user:word@example.com/', 'form'],
  ['https://0x7f.1/', 'private'],
  ['https://[::1]/', 'private'],
])('%s is refused as %s', (address, fault) => {
  expect(publicUrlOf(address)).toBe(fault)
})

test('a host is public only when every one of its addresses is', async () => {
  const { network } = await pretendInternet(
    { good: ['8.8.8.8', '2001:4860::1'], mixed: ['8.8.8.8', '10.0.0.1'] },
    () => {},
  )
  const asked = ['https://good/', 'https://mixed/', 'https://unknown/', 'https://8.8.8.8/', 'http://good/']
  expect(await Promise.all(asked.map(url => isPublicUrl(url, network)))).toEqual([true, false, false, true, false])
})

test('follows redirects to their limit, checks each hop, and connects only to what it checked', async () => {
  const { network, connected } = await pretendInternet(
    { shop: ['8.8.8.8'], home: ['192.168.0.2'] },
    ({ url }, response) => {
      const left = Number(url?.slice(1))
      if (url === '/home') response.writeHead(302, { location: 'https://home/' }).end()
      else if (left > 0) response.writeHead(301, { location: `/${left - 1}` }).end()
      else response.end('0123456789')
    },
  )
  const get = (path: string) => publicGet(`https://shop/${path}`, usual, network)
  const answer = await get('4')
  expect([answer.url, answer.status, String(await answer.read(10))]).toEqual(['https://shop/0', 200, '0123456789'])
  expect(connected[0]).toEqual([{ address: '8.8.8.8', family: 4 }])
  expect(await (await get('0')).read(9)).toBeNull()
  await expect(get('5')).rejects.toThrow('redirects')
  await expect(get('home')).rejects.toThrow('private')
})

test('a server that falls silent is left, before its answer and in the middle of it', async () => {
  const { network } = await pretendInternet({ shop: ['8.8.8.8'] }, ({ url }, response) => {
    if (url === '/half') response.write('half')
  })
  const impatient = { ...usual, silenceMs: 100 }
  await expect(publicGet('https://shop/none', impatient, network)).rejects.toThrow('silent')
  const half = await publicGet('https://shop/half', impatient, network)
  await expect(half.read(100)).rejects.toThrow('silent')
})
