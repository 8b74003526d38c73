import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { applicationEvents } from './events'

test('a second start opens the documents that it names, but no link that ends like one', () => {
  const app = new EventEmitter()
  const openMarkdownPath = vi.fn()
  applicationEvents({
    app,
    argv: [],
    logTelemetry: vi.fn(),
    openLink: vi.fn(),
    openMarkdownPath,
  })
  const argv = ['/bin/nuvro', 'nuvro:x/../../../home/ann/evil.md', 'Web+Nuvro:evil.md', 'notes.md', '/b/c.md']
  app.emit('second-instance', {}, argv, '/a')
  expect(openMarkdownPath.mock.calls).toEqual([['/a/notes.md'], ['/b/c.md']])
})
