/** Tests of hidden windows in a real browser, as the application opens them. */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { buildSync } from 'esbuild'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { untrustedServer } from '../test/fakes/secureWeb'
import { app, BrowserWindow, type IpcMainInvokeEvent, ipcMain, session, type WebContents } from '.'
import { PICTURE_ORIGIN, SHELL_ORIGIN } from './addresses'
import { engineInUse, runningEngine, startEngine } from './startEngine'

const folder = mkdtempSync(join(tmpdir(), 'nuvro-shell of Jörg-'))
const preload = join(folder, 'preload.js')
const page = join(folder, 'page/index.html')

/** A browser on a busy machine takes its time. */
const patient = { timeout: 10_000 }

beforeAll(async () => {
  mkdirSync(join(folder, 'page'))
  writeFileSync(page, '<script type="module" src="page.js"></script><a href="#">Here</a>')
  writeFileSync(join(folder, 'page/page.js'), 'document.body.append("The module ran.")')
  const script = fileURLToPath(new URL('page/test/preload.ts', import.meta.url))
  buildSync({ entryPoints: [script], bundle: true, format: 'iife', outfile: preload })

  process.env.TARQUEN_BACKGROUND_WINDOW = '1'
  // This locale has no umlauts.
  process.env.LC_ALL = 'C'
  app.setPath('userData', folder)
  // The tests end the browser themselves.
  app.on('window-all-closed', () => {})
  await startEngine()
})

afterAll(async () => {
  const engine = await engineInUse()
  await engine?.quit()
  rmSync(folder, { recursive: true, force: true })
})

afterEach(async () => {
  for (const window of BrowserWindow.getAllWindows()) {
    window.destroy()
    await once(window, 'closed')
  }
  ipcMain.removeHandler('ask')
  session.defaultSession.webRequest.onHeadersReceived(null)
  session.defaultSession.setPermissionCheckHandler(null)
})

function openWindow(options: { additionalArguments?: string[]; environment?: string[] } = {}) {
  const window = new BrowserWindow({
    show: false,
    title: 'Vineyard',
    webPreferences: { preload, ...options },
  })
  return {
    window,
    contents: window.webContents,
    run: (code: string) => window.webContents.executeJavaScript(code),
  }
}

async function protocolOf(contents: WebContents) {
  const engine = await runningEngine()
  const { targetInfos } = await engine.browser.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ url }) => url === contents.getURL())!
  const { sessionId } = await engine.browser.send('Target.attachToTarget', { targetId, flatten: true })
  return engine.session(sessionId)
}

test('a window tells its story in order', async () => {
  const story: string[] = []
  app.once('web-contents-created', (_event, contents) => {
    story.push('web-contents-created')
    const events = ['did-start-loading', 'did-navigate', 'dom-ready', 'did-finish-load', 'destroyed'] as const
    for (const event of events) contents.on(event, () => story.push(event))
  })
  const { window } = openWindow()
  const painted = once(window, 'ready-to-show')
  for (const event of ['close', 'closed'] as const) window.on(event, () => story.push(event))
  await window.loadFile(page)
  await painted
  expect(BrowserWindow.getAllWindows()).toEqual([window])
  window.close()
  await once(window, 'closed')
  expect(story).toEqual([
    'web-contents-created',
    'did-start-loading',
    'did-navigate',
    'dom-ready',
    'did-finish-load',
    'close',
    'destroyed',
    'closed',
  ])
  expect(BrowserWindow.getAllWindows()).toEqual([])
})

test('a load that gives way to the next one fails for its caller alone', async () => {
  const lost = vi.fn()
  process.on('unhandledRejection', lost)
  onTestFinished(() => void process.off('unhandledRejection', lost))
  const { window } = openWindow()
  const first = window.loadFile(page)
  const second = window.loadFile(page)
  await expect(first).rejects.toThrow('ERR_ABORTED')
  await second
  expect(lost).not.toHaveBeenCalled()
})

test('a page asks, says and hears in order, and gets failures as they were said', async () => {
  process.env.SHELL_TEST = 'yes'
  const { window, contents, run } = openWindow({
    additionalArguments: ['--room=3'],
    environment: ['SHELL_TEST'],
  })
  const said: unknown[] = []
  ipcMain.on('say', (event, ...values) => {
    said.push(values)
    event.reply('news', values[0])
  })
  ipcMain.handle('ask', (_event, value) => {
    if (value === undefined) return undefined
    if (value === 'fail') throw new Error('No such thing.')
    return value
  })
  await window.loadFile(page)

  expect(await run('api.start')).toEqual({ argv: ['--room=3'], env: { SHELL_TEST: 'yes' } })
  // Long values, sent right after each other. The last one is too long to be sent as bytes.
  const sameAgain = await run(`Promise.all(['ü', 'x', '→'].map(async letter => {
    const value = { text: letter.repeat(1000000), list: [null, 1.5] }
    return JSON.stringify(await api.ask(value)) === JSON.stringify(value)
  }))`)
  expect(sameAgain).toEqual([true, true, true])
  const many = Array.from({ length: 2000 }, (_, id) => ({ id, list: [null, 'ü'] }))
  expect(await run(`api.ask(${JSON.stringify(many)})`)).toEqual(many)
  expect(await run('api.ask().then(String)')).toBe('undefined')
  expect(await run('api.ask("fail").catch(({ message }) => message)')).toBe('No such thing.')

  await run('globalThis.heard = []; globalThis.stop = api.onNews(news => heard.push(news)); undefined')
  const numbers = Array.from({ length: 200 }, (_, number) => number)
  expect(await run('for (let i = 0; i < 200; i++) api.say(i); api.ask(7)')).toBe(7)
  expect(said).toEqual(numbers.map(number => [number]))
  expect(await run('api.ask(7).then(() => heard)')).toEqual(numbers)
  await run('stop(); api.say("unheard"); undefined')
  expect(await run('api.ask(7).then(() => heard.length)')).toBe(200)

  ipcMain.removeHandler('ask')
  expect(await run('api.ask(1).catch(({ message }) => message)')).toBe("No handler registered for 'ask'")
  contents.send('news', 'nobody listens')
})

test('a child frame and a page that was left are told apart from the page', async () => {
  const { window, contents, run } = openWindow()
  const senders: IpcMainInvokeEvent['senderFrame'][] = []
  ipcMain.handle('ask', ({ sender, senderFrame }) => {
    expect(sender).toBe(contents)
    senders.push(senderFrame)
  })
  await window.loadFile(page)
  await run('api.ask()')
  await run(`new Promise(loaded => {
    const frame = Object.assign(document.createElement('iframe'), { src: 'index.html', onload: loaded })
    document.body.append(frame)
  }).then(() => frames[0].api.ask())`)
  const [own, child] = senders
  expect(own).toBe(contents.mainFrame)
  expect(own!.url).toBe(contents.getURL())
  expect(child!.parent).toBe(own)

  const loaded = once(contents, 'did-finish-load')
  contents.reload()
  await loaded
  expect([own, child].map(frame => frame!.isDestroyed())).toEqual([true, true])
  expect(contents.mainFrame.isDestroyed()).toBe(false)
})

test('a page gets the policy and the permissions of the application, and reads only its own folder', async () => {
  const { defaultSession } = session
  defaultSession.webRequest.onHeadersReceived(({ responseHeaders }, callback) =>
    callback({
      responseHeaders: {
        ...responseHeaders,
        'Content-Security-Policy': ["default-src 'self'; img-src file:"],
      },
    }),
  )
  defaultSession.setPermissionCheckHandler((_contents, permission) => permission === 'media')
  writeFileSync(join(folder, 'secret.txt'), 'secret')
  writeFileSync(join(folder, 'picture.svg'), '<svg xmlns="http://www.w3.org/2000/svg"/>')
  ipcMain.handle('ask', () => 'heard')
  const { window, run } = openWindow()
  await window.loadFile(page)

  const refused = 'Failed to fetch'
  const read = (address: string) =>
    run(`fetch(${JSON.stringify(address)}).then(file => file.text(), ({ message }) => message)`)
  expect(await read('page.js')).toContain('The module ran.')
  expect(await read('..%2Fsecret.txt')).toBe('')
  expect(await read(`${pathToFileURL(folder)}/secret.txt`)).toBe(refused)
  expect(await read('http://127.0.0.1:9/')).toBe(refused)
  expect(
    await run(`new Promise(answer => {
    const picture = new Image()
    picture.onload = () => answer('shown')
    picture.onerror = () => answer('refused')
    picture.src = ${JSON.stringify(`${pathToFileURL(folder)}/picture.svg`)}
    document.body.append(picture)
  })`),
  ).toBe('shown')
  expect(await run('api.ask()')).toBe('heard')
  const state = (name: string) =>
    run(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`)
  expect([await state('microphone'), await state('geolocation')]).toEqual(['granted', 'denied'])
})

test('every document of the application’s files has a policy, and a worker there reads no file', async () => {
  writeFileSync(
    join(folder, 'page/worker.js'),
    'onmessage = ({ data }) => fetch(data, { mode: "no-cors" }).then(() => "read", () => "refused").then(postMessage)',
  )
  const { window, run } = openWindow()
  await window.loadFile(page)
  await run(
    `new Promise(onload => document.body.append(Object.assign(document.createElement('iframe'), { src: 'page.js', onload })))`,
  )
  expect(
    await run(
      `frames[0].document.body.append(Object.assign(document.createElement('script'), { text: 'foreign = 1' })); typeof frames[0].foreign`,
    ),
  ).toBe('undefined')
  const read = (address: string) =>
    run(
      `new Promise(answer => Object.assign(new frames[0].Worker('worker.js'), { onmessage: ({ data }) => answer(data) }).postMessage(${JSON.stringify(address)}))`,
    )
  const { pathname } = pathToFileURL(preload)
  const addresses = ['page.js', `file://${pathname}`, PICTURE_ORIGIN + pathname, `${SHELL_ORIGIN}/icon.png`]
  expect(await Promise.all(addresses.map(read))).toEqual(['read', 'refused', 'refused', 'refused'])
})

test('a page goes nowhere and opens nothing unless the application lets it', async () => {
  const { window, contents, run } = openWindow()
  const wanted: string[] = []
  contents.on('will-navigate', (event, url) => {
    wanted.push(`go ${url}`)
    event.preventDefault()
  })
  contents.setWindowOpenHandler(({ url }) => {
    wanted.push(`open ${url}`)
    return { action: 'deny' }
  })
  await window.loadFile(page)
  const address = contents.getURL()
  for (const url of ['http://127.0.0.1:9/', 'mailto:someone@example.org', 'about:blank#again']) {
    await run(`location.href = '${url}'; undefined`)
    await expect.poll(() => wanted.at(-1), patient).toBe(`go ${url}`)
  }
  await run(`open('http://127.0.0.1:9/a'); undefined`)
  await run(
    `const link = document.querySelector('a'); link.target = '_blank'; link.href = 'http://127.0.0.1:9/b'; link.click()`,
  )
  await expect
    .poll(() => wanted.slice(3), patient)
    .toEqual(['open http://127.0.0.1:9/a', 'open http://127.0.0.1:9/b'])
  expect(await run('document.body.innerText')).toContain('The module ran.')
  expect(contents.getURL()).toBe(address)

  await window.loadURL(
    'data:text/html,<script>const again = () => { location.href = "about:blank%23again" }</script>',
  )
  await run('again()')
  await expect.poll(() => wanted.length, patient).toBe(6)
  expect(wanted.at(-1)).toBe('go about:blank#again')
})

test('a picked file tells where it lies, a made one tells nothing', async () => {
  const { window, contents, run } = openWindow()
  await window.loadFile(page)
  const session = await protocolOf(contents)
  const { result } = await session.send('Runtime.evaluate', {
    expression: `globalThis.field = Object.assign(document.createElement('input'), { type: 'file' })`,
  })
  await session.send('DOM.setFileInputFiles', { files: [preload], objectId: result.objectId! })
  expect(await run('api.pathOf(field.files[0])')).toBe(preload)
  expect(await run('api.pathOf(new File([], "made.txt"))')).toBe('')
})

test('a page that crashed comes back, and one that can’t be had says why', async () => {
  const { window, contents, run } = openWindow()
  await window.loadFile(page)
  const gone = once(contents, 'render-process-gone')
  void (await protocolOf(contents)).send('Page.crash').catch(() => {})
  expect((await gone)[1]).toMatchObject({ reason: 'crashed' })
  await window.loadFile(page)
  expect(await run('typeof api')).toBe('object')

  const failed = once(contents, 'did-fail-load')
  await expect(window.loadURL('http://127.0.0.1:9/')).rejects.toThrow('ERR_')
  expect((await failed).slice(3)).toEqual(['http://127.0.0.1:9/', true])

  const server = untrustedServer((_request, response) => response.end())
  onTestFinished(() => void server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  await window.loadFile(page)
  const refused = once(contents, 'did-fail-load')
  void run(`location = 'https://127.0.0.1:${(server.address() as AddressInfo).port}/'`)
  expect((await refused)[2]).toMatch(/^ERR_CERT_/)
})

test('a window that the browser has lost goes only once the one in its place is there', async () => {
  const { window } = openWindow()
  await window.loadFile(page)
  window.on('lost', () => openWindow())
  const { browser, session } = await runningEngine()
  const hosts = async () =>
    (await browser.send('Target.getTargets')).targetInfos.filter(({ type }) => ['app', 'page'].includes(type))
  const [{ targetId } = { targetId: '' }] = await hosts()
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const crash = session(sessionId).send('Page.crash')
  crash.catch(() => {})
  await once(window, 'closed')
  // With its last window, the browser may end.
  expect(await hosts()).toEqual([expect.not.objectContaining({ targetId })])
})

test('quitting asks, closes the windows, asks once more and ends the process', async () => {
  const { window } = openWindow()
  await window.loadFile(page)
  const story: string[] = []
  for (const event of ['close', 'closed'] as const) window.on(event, () => story.push(event))
  for (const event of ['before-quit', 'will-quit', 'quit', 'window-all-closed'] as const)
    app.on(event, () => story.push(event))
  app.once('before-quit', event => event.preventDefault())
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)

  app.quit()
  expect(story.splice(0)).toEqual(['before-quit'])
  app.quit()
  await expect.poll(() => exit.mock.calls, patient).toEqual([[0]])
  expect(story).toEqual(['before-quit', 'close', 'closed', 'will-quit', 'quit'])
  expect(await engineInUse()).toBeUndefined()
  exit.mockRestore()
})
