/*
 * Checks that a program URL turned into its browser form and back gives the same text, both alone
 * and inside JSON, and that only a host with the exact label and ending counts as own. One
 * translator with a fixed label serves all cases.
 */
import { expect, test } from 'vitest'
import { createAddresses } from './addresses.ts'

const { toBrowser, toProgram, isOwn } = createAddresses('5ec2e7', ['file', 'app'])

test.each([
  ['app://ui/r/1/index.html#/home', 'http://ui.5ec2e7.app.localhost/r/1/index.html#/home'],
  ['file:///home/a/%E7%B4%A0%E6%9D%90%201.png', 'http://local.5ec2e7.file.localhost/home/a/%E7%B4%A0%E6%9D%90%201.png'],
  ['blob:app://ui/1-2', 'blob:http://ui.5ec2e7.app.localhost/1-2'],
  ['https://example.com/?next=app://ui/', 'https://example.com/?next=app://ui/'],
])('%s', (program, browser) => {
  expect(toBrowser(program)).toBe(browser)
  expect(toProgram(browser)).toBe(program)
})

test('in a message addresses are translated wherever they are used as such, and prose is left alone', () => {
  // The addresses in `url` and `html` follow a quote or a bracket and match, while the one in
  // `text` follows a space and stays. Parsing and stringifying keep the key order, so the way back
  // can be compared as a string.
  const message = JSON.stringify({
    url: 'app://ui/a.png',
    html: '<img src="app://ui/b.png"><i style="background: url(file:///c.png)">',
    text: '素材在 file:///home/a',
  })
  const sent = JSON.parse(toBrowser(message))
  expect(sent).toEqual({
    url: 'http://ui.5ec2e7.app.localhost/a.png',
    html: '<img src="http://ui.5ec2e7.app.localhost/b.png"><i style="background: url(http://local.5ec2e7.file.localhost/c.png)">',
    text: '素材在 file:///home/a',
  })
  expect(toProgram(JSON.stringify(sent))).toBe(message)
})

test('only the secret label makes an address the own', () => {
  expect(isOwn('http://ui.5ec2e7.app.localhost/')).toBe(true)
  expect(isOwn('http://ui.guessed.app.localhost/')).toBe(false)
  expect(isOwn('http://ui.5ec2e7.app.localhost.example.com/')).toBe(false)
})
