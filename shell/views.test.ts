/** Tests of sites in views, in a real browser: in windows that host them, and in plain ones. */
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import {
  app,
  BrowserWindow,
  dialog,
  type PopUp,
  session,
  type WebContents,
  WebContentsView,
  type WebPreferences,
} from '.'
import * as signInQuestion from './dialog/signInQuestion'
import { noteTyping, typingPaused } from './dialog/typing'
import { engineInUse, startEngine } from './startEngine'
import { surfaceOf } from './windowSurface'

const patient = { timeout: 15_000 }

/** The requests for the address that may be requested only once. */
const heardOnce: string[] = []

/** A site that can't be put in a frame, and that shows which cookie came with the request. */
const server = createServer(async (request, response) => {
  const { url, method, headers } = request
  const { cookie = 'none', authorization } = headers
  if (url?.startsWith('/once')) heardOnce.push(`${method} ${await text(request)}`)
  if (url === '/members' && authorization !== `Basic ${btoa('ada:grapes')}`)
    return response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Members"' }).end('Members only')
  if (url === '/report')
    return response.writeHead(200, { 'Content-Disposition': 'attachment; filename=report.txt' }).end('Grapes')
  if (url === '/fresh')
    return response.writeHead(200, { 'Cache-Control': 'max-age=600' }).end(String(Math.random()))
  if (url === '/sign-in') response.setHeader('Set-Cookie', 'who=ada; SameSite=Strict; Max-Age=600')
  response.writeHead(200, { 'Content-Type': 'text/html', 'X-Frame-Options': 'DENY' })
  return response.end(`<title>${cookie}</title><body style="margin: 0; background: #00f">
    <input style="display: block; height: 40px"><p>Vine, vine and vine</p>
    <a id="report" href="/report">Report</a><a id="other" href="/other">Other</a>`)
})
await once(server.listen(0, '127.0.0.1'), 'listening')
const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
afterAll(() => void server.close())

app.on('window-all-closed', () => {})
app.commandLine.appendSwitch('use-fake-device-for-media-stream')

async function quitBrowser() {
  await (await engineInUse())?.quit()
}

/** The window for the views of all tests: opening one takes longer than opening them. */
let window: BrowserWindow | undefined
const views: WebContentsView[] = []

function newView(webPreferences?: WebPreferences, popUp?: PopUp) {
  if (!window || window.isDestroyed()) window = new BrowserWindow({})
  const view = new WebContentsView({ window, webPreferences, popUp })
  views.push(view)
  return { window, view, contents: view.webContents }
}

async function openView(webPreferences?: WebPreferences, path = '/') {
  const opened = newView(webPreferences)
  await opened.contents.loadURL(site + path)
  return { ...opened, run: (code: string) => opened.contents.executeJavaScript(code, true) }
}

/** Plain windows need a browser for each partition, so the tests share this session. */
const passing = session.fromPartition('passing', { cache: false })

describe.each(['hosted', 'plain'])('in %s windows', kind => {
  const home = mkdtempSync(join(tmpdir(), 'nuvro-views-'))
  const hosted = kind === 'hosted'

  beforeAll(async () => {
    vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', '1')
    vi.stubEnv('TARQUEN_PLAIN_WINDOWS', hosted ? '' : '1')
    app.setPath('userData', home)
    app.setPath('downloads', join(home, 'Downloads'))
    await startEngine()
  })
  afterEach(() => {
    for (const { webContents } of views.splice(0)) if (!webContents.isDestroyed()) webContents.close()
    for (const other of BrowserWindow.getAllWindows()) if (other !== window) other.destroy()
    passing.webRequest.onBeforeRequest(null)
    passing.setPermissionRequestHandler(null)
  })
  afterAll(async () => {
    await quitBrowser()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  })

  test('a site keeps its sign-in in its partition, across a restart only where that is asked for', async () => {
    const cookieIn = async (partition: string) => (await openView({ partition })).run('document.title')
    for (const partition of ['persist:kept', 'passing']) await openView({ partition }, '/sign-in')
    expect([await cookieIn('persist:kept'), await cookieIn('passing'), await cookieIn('')]).toEqual([
      'who=ada',
      'who=ada',
      'none',
    ])
    await quitBrowser()
    await startEngine()
    expect([await cookieIn('persist:kept'), await cookieIn('passing')]).toEqual(['who=ada', 'none'])
  })

  test('a view goes back and forth, finds text and leaves its pop-ups to the application', async () => {
    const { contents, run } = await openView()
    const { canGoBack, canGoForward, goBack } = contents.navigationHistory
    const asked: string[] = []
    contents.on('will-navigate', (_event, url) => asked.push(url))
    contents.setWindowOpenHandler(({ url, disposition }) => {
      asked.push(`${disposition} ${url}`)
      return { action: 'deny' }
    })
    const arrival = () => once(contents, 'did-finish-load').then(() => [canGoBack(), canGoForward()])
    expect(canGoBack()).toBe(false)
    void run('other.click()')
    expect(await arrival()).toEqual([true, false])
    goBack()
    expect(await arrival()).toEqual([false, true])
    // A frame's script may do no more than the page allows it.
    const inner = `<a href='${site}/framed' target='_blank'></a>
      <script>document.links[0].click(); top.postMessage('tried', '*')</script>`
    const frame = { sandbox: 'allow-scripts', srcdoc: `<iframe srcdoc="${inner}"></iframe>` }
    await run(`new Promise(tried => {
      onmessage = () => tried()
      document.body.append(Object.assign(document.createElement('iframe'), ${JSON.stringify(frame)}))
    })`)
    await run(`void open('/pop-up')`)
    await expect.poll(() => asked, patient).toEqual([`${site}/other`, `foreground-tab ${site}/pop-up`])

    const pressed = once(contents, 'before-mouse-event')
    await contents.capturePage()
    for (const type of ['mouseDown', 'mouseUp'] as const)
      await contents.sendInputEvent({ type, button: 'forward', x: 20, y: 200 })
    expect((await pressed)[1]).toEqual({ type: 'mouseUp', button: 'forward' })

    contents.findInPage('vine')
    await once(contents, 'found-in-page')
    contents.findInPage('vine', { findNext: true, forward: false })
    expect((await once(contents, 'found-in-page'))[1]).toEqual({ matches: 3, activeMatchOrdinal: 3 })
    expect(contents.getURL()).toBe(`${site}/`)
  })

  test.runIf(hosted)('a pop-up that becomes a view answers its opener and closes itself', async () => {
    const { contents, run } = await openView({ partition: 'popping' }, '/sign-in')
    const signingIn = new Promise<WebContents>(resolve =>
      contents.setWindowOpenHandler(({ url, popUp }) => {
        const opened = newView({ partition: 'popping' }, popUp).contents
        void opened.loadURL(url).then(() => resolve(opened))
        return { action: 'allow' }
      }),
    )
    const elsewhere = `${site.replace('127.0.0.1', 'localhost')}/who#you`
    await run(
      `onmessage = ({ data }) => { document.title = data }; void open('${elsewhere}', 'who', 'width=400')`,
    )
    const popUp = await signingIn
    expect([popUp.getURL(), popUp.navigationHistory.canGoBack()]).toEqual([elsewhere, false])
    const closing = once(popUp, 'close')
    await popUp.executeJavaScript(`opener.postMessage('It is Ada', '*'); close()`)
    await closing
    await expect.poll(() => contents.getTitle(), patient).toBe('It is Ada')
  })

  test.runIf(hosted)('a server hears once what a page sends into a new window', async () => {
    const { contents, run } = await openView({ partition: 'popping' })
    const opening = `const form = Object.assign(document.createElement('form'), { action: '/once', method: 'post' })
      form.innerHTML = '<input name="card" value="4242">'
      document.body.append(form)`
    const ways = [
      [`open('/once', '', 'noopener')`, ['GET ']],
      [`open('').location = '/once'`, ['GET ']],
      [`form.target = '_blank'; form.submit()`, ['POST card=4242']],
      [`form.target = 'till'; open('', 'till'); form.submit()`, ['POST card=4242']],
      [`open('/once').close()`, []],
    ] as const
    for (const [way, heard] of ways) {
      heardOnce.length = 0
      const done = new Promise<unknown>(resolve =>
        contents.setWindowOpenHandler(({ url, popUp }) => {
          const opened = newView({ partition: 'popping' }, popUp).contents
          opened.once('close', () => resolve(opened.close()))
          // If the opener has closed the pop-up, it never loads.
          opened.loadURL(url).then(resolve, () => {})
          return { action: 'allow' }
        }),
      )
      await run(`{ ${opening}; ${way} }`)
      await done
      expect(heardOnce, way).toEqual(heard)
    }
  })

  test.runIf(hosted)('what another site sends into a new window comes without the sign-in', async () => {
    const { contents, run } = await openView({ partition: 'popping' }, '/sign-in')
    await contents.loadURL(site.replace('127.0.0.1', 'localhost'))
    for (const rel of ['opener', 'noopener']) {
      const shown = new Promise<string>(resolve =>
        contents.setWindowOpenHandler(({ url, popUp }) => {
          const opened = newView({ partition: 'popping' }, popUp).contents
          void opened.loadURL(url).then(() => resolve(opened.executeJavaScript('document.title')))
          return { action: 'allow' }
        }),
      )
      await run(`{
        const form = Object.assign(document.createElement('form'), { action: '${site}/pay', method: 'post', rel: '${rel}' })
        form.target = '_blank'
        document.body.append(form)
        form.submit()
      }`)
      expect(await shown, rel).toBe('none')
    }
    const linked = newView({ partition: 'popping' }).contents
    await linked.loadURL(`${site}/other`, { fromOtherSite: true })
    expect([linked.getTitle(), linked.navigationHistory.canGoBack()]).toEqual(['none', false])
  })

  test('a download lands where it is sent, beside its namesake, or nowhere', async () => {
    const { contents, run } = await openView()
    const download = (
      decide: (...args: Parameters<Parameters<typeof contents.session.on<'will-download'>>[1]>) => void,
    ) =>
      new Promise(done => {
        contents.session.once('will-download', (event, item, from) => {
          expect(from).toBe(contents)
          item.on('done', (_event, state) => done(state))
          decide(event, item, from)
        })
        void run('report.click()')
      })
    const folder = join(home, 'Downloads')
    expect(await download((_event, item) => item.setSavePath(join(folder, item.getFilename())))).toBe(
      'completed',
    )
    expect(await download(() => {})).toBe('completed')
    expect(await download(event => event.preventDefault())).toBe('cancelled')
    expect(await download((_event, item) => item.setSavePath(join(folder, 'report.txt/in')))).toBe(
      'interrupted',
    )
    expect(readdirSync(folder)).toEqual(['report (1).txt', 'report.txt'])
    expect(readFileSync(join(folder, 'report.txt'), 'utf8')).toBe('Grapes')
  })

  test('a view that is opened for a download owns it', async () => {
    const { contents } = newView()
    const owner = new Promise(resolve =>
      contents.session.once('will-download', (event, _item, from) => {
        event.preventDefault()
        resolve(from)
      }),
    )
    await contents.loadURL(`${site}/report`).catch(() => {})
    expect(await owner).toBe(contents)
  })

  test('a session judges each request by the page that makes it', async () => {
    const pages = new Set<number>()
    passing.webRequest.onBeforeRequest(({ url, resourceType, webContentsId }, answer) => {
      pages.add(webContentsId)
      if (url.endsWith('/other'))
        return answer(resourceType === 'mainFrame' ? { redirectURL: `${site}/` } : { cancel: true })
      answer({})
    })
    const { contents, run } = await openView({ session: passing }, '/other')
    expect(contents.getURL()).toBe(`${site}/`)
    expect(
      await run(`Promise.all(['/', '/other'].map(path => fetch(path).then(() => true, () => false)))`),
    ).toEqual([true, false])
    expect([...pages]).toEqual([contents.id])
    expect(await run(CAMERA)).toBe('NotAllowedError')
  })

  test('a session without a cache asks its server each time', async () => {
    const twice = `(async () => { const get = async () => (await fetch('/fresh')).text(); return (await get()) === (await get()) })()`
    expect(await (await openView()).run(twice)).toBe(true)
    const { run } = await openView({ session: passing })
    expect(await run(twice)).toBe(false)
  })

  test('a child window opens over its parent, tells of a full screen and goes with the parent', async () => {
    passing.setPermissionRequestHandler((_contents, permission, answer) =>
      answer(permission === 'fullscreen'),
    )
    const parent = new BrowserWindow({ x: 20, y: 40, width: 700, height: 540 })
    const child = new BrowserWindow({
      parent,
      modal: true,
      width: 600,
      height: 440,
      webPreferences: { session: passing },
    })
    expect(child.getBounds()).toEqual({ x: 70, y: 90, width: 600, height: 440 })
    await child.loadURL(site)
    const entered = once(child.webContents, 'enter-html-full-screen')
    await child.webContents.executeJavaScript('document.body.requestFullscreen()', true)
    await entered
    const closed = once(child, 'closed')
    parent.close()
    await closed
  })

  test.runIf(hosted)(
    'a page hears that the person closes its window, has time for its last words, and can’t hang',
    async () => {
      const window = new BrowserWindow({})
      await window.loadURL(`${site}/`)
      const said = once(window.webContents, 'console-message')
      const saysBye = `addEventListener('pagehide', event =>
      event.waitUntil(new Promise(resolve => setTimeout(resolve, 500)).then(() => console.log('bye'))))`
      await window.webContents.executeJavaScript(`${saysBye}; setTimeout(() => { for (;;); })`, true)
      // Like the application, which first checks what is running there.
      window.once('close', event => {
        event.preventDefault()
        setImmediate(() => window.close())
      })
      void (await surfaceOf(window)).run('close()').catch(() => {})
      await Promise.all([said, once(window, 'closed')])
    },
  )

  test('what is typed into a view never lands in the page that has the focus', async () => {
    const { window, view, contents, run } = await openView()
    await window.loadURL('data:text/html,<input autofocus>')
    const typedIn = (page: WebContents) => page.executeJavaScript(`document.querySelector('input').value`)
    view.setBounds({ x: 0, y: 100, width: 600, height: 400 })
    await contents.capturePage()
    for (const type of ['mouseDown', 'mouseUp'] as const)
      await contents.sendInputEvent({ type, x: 20, y: 20 })
    expect(await run('document.activeElement.localName')).toBe('input')
    await contents.insertText('ab')
    for (const [page, keyCode] of [
      [contents, 'c'],
      [window.webContents, 'x'],
      [contents, 'd'],
    ] as const)
      for (const type of ['keyDown', 'char', 'keyUp'] as const) await page.sendInputEvent({ type, keyCode })
    expect([await typedIn(contents), await typedIn(window.webContents)]).toEqual(['abcd', 'x'])
  })

  test.runIf(hosted)('a key for a view waits while somebody types, whose letters it would get', async () => {
    const { contents } = await openView()
    const order: string[] = []
    noteTyping()
    await Promise.all([
      contents.sendInputEvent({ type: 'keyDown', keyCode: 'Tab' }).then(() => order.push('key')),
      typingPaused().then(() => order.push('pause')),
    ])
    expect(order).toEqual(['pause', 'key'])
  })

  test('a server that wants a name and a password gets them from the person, also at the second try', async () => {
    const ask = vi
      .spyOn(signInQuestion, 'askForSignIn')
      .mockReset()
      .mockResolvedValueOnce(undefined)
      .mockResolvedValueOnce({ username: 'ada', password: 'grape' })
      .mockResolvedValueOnce({ username: 'ada', password: 'grapes' })
    const { contents, run } = await openView({ session: passing }, '/members')
    expect(await run('document.body.textContent')).toBe('Members only')
    await contents.loadURL(`${site}/members`)
    expect(contents.getTitle()).toBe('none')
    const question = { origin: site, isProxy: false, isAgain: false }
    expect(ask.mock.calls.map(([, , asked]) => asked)).toMatchObject([
      question,
      question,
      { ...question, isAgain: true },
    ])
  })

  test.runIf(hosted)('a site may show notices once the person has pressed something and agreed', async () => {
    const telling = session.fromPartition('telling')
    const asked: string[] = []
    telling.setPermissionRequestHandler((_contents, permission, answer) => {
      asked.push(permission)
      answer(true)
    })
    const { contents } = await openView({ session: telling })
    const ask = (afterPress: boolean) =>
      contents.executeJavaScript('Notification.requestPermission()', afterPress)
    expect([await ask(false), asked]).toEqual(['default', []])
    expect([await ask(true), asked]).toEqual(['granted', ['notifications']])
  })

  test.runIf(hosted)(
    'a site waits for the answer about the camera, and for that to its own question',
    async () => {
      const asking = session.fromPartition('asking')
      const answers = [false, true]
      const asked: unknown[] = []
      asking.setPermissionRequestHandler((_contents, permission, answer, details) => {
        asked.push([permission, details])
        setTimeout(() => answer(answers.shift()!), 50)
      })
      const { window, view, run } = await openView({ session: asking })
      expect([await run(CAMERA), await run(CAMERA)]).toEqual(['NotAllowedError', 'on'])
      expect(asked[0]).toEqual(['media', { requestingUrl: `${site}/`, isMainFrame: true }])

      const question = vi
        .spyOn(dialog, 'showMessageBox')
        .mockResolvedValueOnce({ response: 0, checkboxChecked: false })
      // The dialog opens only over its own page, not over another one.
      const answer = run(`confirm('Sure?')`)
      await sleep(300)
      expect(question).not.toHaveBeenCalled()
      window.contentView.addChildView(view)
      expect(await answer).toBe(true)
      expect(question).toHaveBeenCalledWith(
        expect.objectContaining({ webContents: view.webContents }),
        expect.objectContaining({ detail: 'Sure?' }),
      )
    },
  )

  // This test has to be the last one: it closes the window that all tests use.
  test('a view keeps its page while it is hidden, has its place, and goes with its window', async () => {
    const { window, view, contents, run } = await openView()
    await run('globalThis.kept = top === window')
    view.setBounds({ x: 10, y: 40, width: 600, height: 400 })
    window.contentView.addChildView(view)
    await expect.poll(() => run('innerWidth'), patient).toBe(600)
    window.contentView.removeChildView(view)
    expect(await (await contents.capturePage()).getSize()).toMatchObject({ width: 600 })
    expect(await run('kept')).toBe(true)

    contents.reload()
    await once(contents, 'did-finish-load')
    expect(await run('typeof kept')).toBe('undefined')
    const destroyed = once(contents, 'destroyed')
    window.close()
    await destroyed
  })
})

const CAMERA = `navigator.mediaDevices.getUserMedia({ video: true }).then(() => 'on', ({ name }) => name)`
