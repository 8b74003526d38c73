import { afterEach, expect, test, vi } from 'vitest'

const applicationPage = 'http://app.localhost/index.html'

afterEach(() => void vi.unstubAllGlobals())

/** Runs the bridge script for one page load. Returns what it adds to the page, and what it stores. */
async function loadPage({ address = applicationPage, env = {}, isFramed = false, setItem = vi.fn() }) {
  const found: Record<string, unknown> = {}
  vi.resetModules()
  vi.doMock('../shell/page', () => ({
    contextBridge: {
      exposeInMainWorld: (name: string, value: unknown) => {
        found[name] = value
      },
    },
    ipcRenderer: { on() {}, async invoke() {} },
    webUtils: {},
    process: { argv: [`--nuvro-renderer-url=${applicationPage}`], env },
  }))
  const frame = {}
  vi.stubGlobal('window', Object.assign(frame, { top: isFramed ? {} : frame }))
  vi.stubGlobal('location', { href: address })
  vi.stubGlobal('localStorage', { setItem })
  // The script belongs to the page's code, which isn't compiled together with this test.
  await import('./preload' as string)
  return { found: Object.keys(found), stored: setItem.mock.calls }
}

test.each([
  ['the application', {}, ['tarquen']],
  ['a benchmark', { env: { TARQUEN_BENCH: '1' } }, ['tarquen', '__NUVRO_BENCH__']],
  ['a benchmark switched on in other words', { env: { TARQUEN_BENCH: 'true' } }, ['tarquen']],
  ['the application inside another page', { isFramed: true }, []],
  ['a foreign page', { address: 'https://example.com/', env: { TARQUEN_BENCH: '1' } }, []],
])('%s finds what is meant for it', async (_what, page, expected) => {
  expect((await loadPage(page)).found).toEqual(expected)
})

test('the self-test of the voice layout sees the launcher in every page', async () => {
  const env = { TARQUEN_VOICE_LAYOUT_SMOKE: '1' }
  const { stored } = await loadPage({ address: 'https://example.com/', env })
  expect(stored).toEqual([['tarquen:voice-visible', '1']])
  expect((await loadPage({})).stored).toEqual([])

  const setItem = vi.fn(() => {
    throw new Error('storage is off')
  })
  expect((await loadPage({ env, setItem })).found).toEqual(['tarquen'])
})
