import { once } from 'node:events'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer, get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stripedPng } from '../../../../test/fakes/pictures'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { fetchBytesHttps } from './fetchBytes'
import { createFeedImageLoader, type Picture } from './imageLoader'

const PNG = stripedPng(2, 2)

function loader() {
  const home = temporaryFolder()
  const fetchBytes = vi.fn(async () => PNG)
  const unreadable = { getSize: () => Promise.reject() } as Picture
  const load = createFeedImageLoader({
    home,
    mediaHosts: ['media.*.example'],
    fetchBytes,
    decode: () => unreadable,
  })
  return { home, fetchBytes, load }
}

test('only real pictures inside the project or ~/.nuvro are shown', async () => {
  const { home, load } = loader()
  const root = join(home, 'garden')
  for (const folder of [root, join(home, '.nuvro')]) mkdirSync(folder)
  const files = {
    'garden/a b.png': PNG,
    'garden/jpeg.png': Buffer.alloc(12, 'ffd8ff', 'hex'),
    'garden/text.png': 'These are only words.',
    'garden/huge.png': Buffer.concat([PNG], 8 * 1024 * 1024 + 1),
    '.nuvro/b.png': PNG,
    'private.png': PNG,
  }
  for (const [name, bytes] of Object.entries(files)) writeFileSync(join(home, name), bytes)
  symlinkSync(join(home, 'private.png'), join(root, 'out.png'))

  const url = `data:image/png;base64,${PNG.toString('base64')}`
  for (const ref of ['a b.png', `file://${root}/a%20b.png`, join(home, '.nuvro/b.png')])
    expect(await load(ref, root)).toBe(url)
  expect(await load('jpeg.png', root)).toMatch(/^data:image\/jpeg;/)
  for (const ref of ['text.png', 'huge.png', 'out.png', '../private.png', 'gone.png', url])
    expect(await load(ref, root)).toBe(null)
  expect(await load(join(root, 'a b.png'), null)).toBe(null)
})

test('only the media store is asked, and its last 24 pictures are kept', async () => {
  const { fetchBytes, load } = loader()
  for (const start of [
    'http://media.eu.example',
    'https://media.eu.example:8',
    'https://me@media.eu.example',
    'https://media.eu.example.other',
  ])
    expect(await load(`${start}/a.png`, null)).toBe(null)
  expect(fetchBytes).not.toHaveBeenCalled()
  for (const n of [...Array(25).keys(), 24, 1, 0]) await load(`https://media.eu.example/${n}.png`, null)
  expect(fetchBytes).toHaveBeenCalledTimes(26)
})

test('a fetch follows no redirect and reads no more than it may', async () => {
  const server = createServer(({ url }, response) => {
    if (url === '/moved') response.writeHead(302, { location: '/fine' }).end()
    else if (url === '/endless') response.write('x'.repeat(11))
    else if (url === '/fine') response.end('picture')
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const fetch = (path: string, timeoutMs = 10_000) =>
    fetchBytesHttps(
      new URL(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`),
      { maxBytes: 10, timeoutMs },
      get,
    )
  expect(String(await fetch('/fine'))).toBe('picture')
  await expect(fetch('/moved')).rejects.toThrow('status 302')
  await expect(fetch('/endless')).rejects.toThrow('too big')
  await expect(fetch('/silent', 20)).rejects.toThrow('timed out')
})
