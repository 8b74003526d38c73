/** The shell among the real services of a Linux desktop, on a screen and a message bus of the test's own. */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { globalShortcut, Menu, Notification, powerMonitor, safeStorage, shell, Tray } from '../../shell'
import { keptKey } from '../../shell/safeStorage/keychain'
import { BUS_ITSELF, type Bus, connectBus } from '../../shell/system/dbus'
import { type Display, openDisplay, pressKey } from '../support/display'
import { openPrivateBus } from '../support/privateBus'

const run = async (program: string, ...args: string[]) => (await promisify(execFile)(program, args)).stdout

describe.runIf(process.platform === 'linux')('on a Linux desktop', () => {
  let desktop: Awaited<ReturnType<typeof openPrivateBus>>
  let home: string
  let screen: Display
  let bus: Bus

  const offered = (name: string) =>
    expect.poll(() => bus.call(BUS_ITSELF, 'NameHasOwner', 's', [name])).toBe(true)

  beforeAll(async () => {
    home = mkdtempSync(join(tmpdir(), 'nuvro-desktop-'))
    screen = await openDisplay()
    desktop = await openPrivateBus(home)
    const { address } = desktop
    const env = {
      ...screen.env,
      HOME: home,
      XDG_DATA_HOME: join(home, 'data'),
      XDG_RUNTIME_DIR: home,
      WAYLAND_DISPLAY: undefined,
      DBUS_SESSION_BUS_ADDRESS: address,
      DBUS_SYSTEM_BUS_ADDRESS: address,
    }
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
    bus = connectBus('session')
  })

  afterAll(() => {
    desktop.close()
    screen.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  })

  test('a notice tells that it was clicked or closed, and that nobody could show it', async () => {
    const unseen = new Notification({ title: 'Too early' })
    unseen.show()
    await once(unseen, 'failed')

    desktop.startService('dunst')
    await offered('org.freedesktop.Notifications')
    const story: string[] = []
    async function show(title: string) {
      const notice = new Notification({ title, body: '1 < 2', actions: [{ type: 'button', text: 'Resume' }] })
      for (const event of ['click', 'close'] as const) notice.on(event, () => story.push(`${event} ${title}`))
      notice.show()
      await once(notice, 'show')
      await expect.poll(() => run('dunstctl', 'count', 'displayed')).toBe('1\n')
      return notice
    }
    await show('first')
    await run('dunstctl', 'action')
    await expect.poll(() => run('dunstctl', 'count', 'displayed')).toBe('0\n')
    ;(await show('second')).close()
    await expect.poll(() => story).toEqual(['click first', 'close first', 'close second'])
  })

  test("a panel that comes late reads the tray's title and menu, and a click arrives", async () => {
    const started = vi.fn()
    const tray = new Tray()
    tray.setTitle('24:59')
    tray.setContextMenu(
      Menu.buildFromTemplate([
        { label: 'Today', enabled: false },
        { label: 'Focus', submenu: [{ label: 'Sprint', click: started }] },
      ]),
    )
    const watcher = 'org.kde.StatusNotifierWatcher'
    const owner = await new Promise<string>(registered => {
      const methods = { RegisterStatusNotifierItem: ['s', ''] as [string, string] }
      bus.offer(
        '/StatusNotifierWatcher',
        { name: watcher, methods, signals: {}, properties: {} },
        { RegisterStatusNotifierItem: (_path: string, call: { sender: string }) => registered(call.sender) },
      )
      void bus.call(BUS_ITSELF, 'RequestName', 'su', [watcher, 0])
    })
    const ask = (path: string, method: string, ...values: string[]) =>
      run('gdbus', 'call', '--session', '-d', owner, '-o', path, '-m', method, ...values)

    const item = await ask(
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties.GetAll',
      'org.kde.StatusNotifierItem',
    )
    expect(item).toContain("'Title': <'24:59'>")
    const layout = await ask('/Menu', 'com.canonical.dbusmenu.GetLayout', '0', '9', '[]')
    expect(layout).toContain("'label': <'Today'>, 'enabled': <false>")
    const [, id] = /(\d+), \{'label': <'Sprint'>/.exec(layout)!
    await ask('/Menu', 'com.canonical.dbusmenu.Event', id!, 'clicked', '<0>', '0')
    expect(started).toHaveBeenCalledOnce()

    tray.destroy()
    await expect.poll(() => bus.call(BUS_ITSELF, 'NameHasOwner', 's', [owner])).toBe(false)
  })

  test('a global shortcut is heard until it is given back; one that another program has is refused', async () => {
    const heard: string[] = []
    const register = (keys: string) => globalShortcut.register(keys, () => heard.push(keys))
    expect([await register('Alt+CommandOrControl+9'), await register('Escape')]).toEqual([true, true])
    expect(await register('Esc')).toBe(false)
    pressKey(screen, 'Escape')
    await expect.poll(() => heard).toEqual(['Escape'])
    await globalShortcut.unregister('Escape')
    for (const key of ['Escape', 'Num_Lock', 'ctrl+alt+9']) pressKey(screen, key)
    await expect.poll(() => heard).toEqual(['Escape', 'Alt+CommandOrControl+9'])
    // The window manager's.
    expect(await register('Alt+F4')).toBe(false)
  })

  test('sleep and lock are told as the system announces them, and a key ends the idle time', async () => {
    const heard: string[] = []
    for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const)
      powerMonitor.on(event, () => heard.push(event))
    const login = { path: '/org/freedesktop/login1', interface: 'org.freedesktop.login1.Manager' }
    const saver = { path: '/org/gnome/ScreenSaver', interface: 'org.gnome.ScreenSaver' }
    const announcements = [
      () => bus.signal(saver, 'ActiveChanged', 'b', [true]),
      () => bus.signal(login, 'PrepareForSleep', 'b', [true]),
      () => bus.signal(login, 'PrepareForSleep', 'b', [false]),
      () => bus.signal(saver, 'ActiveChanged', 'b', [false]),
    ]
    for (const [told, announce] of announcements.entries())
      await expect.poll(() => announce() ?? heard.length).toBe(told + 1)
    expect(heard).toEqual(['lock-screen', 'suspend', 'resume', 'unlock-screen'])

    await expect.poll(() => powerMonitor.getSystemIdleTime()).toBeGreaterThan(0)
    await expect.poll(() => pressKey(screen, 'a') ?? powerMonitor.getSystemIdleTime()).toBe(0)
  })

  test('texts are sealed only with a keychain, whose key is never replaced', async () => {
    expect(await safeStorage.isEncryptionAvailable()).toBe(false)
    await expect(safeStorage.encryptString('secret')).rejects.toThrow()

    desktop.startKeyring()
    await expect.poll(safeStorage.getSelectedStorageBackend).toBe('gnome_libsecret')
    const sealed = await safeStorage.encryptString('sécret')
    expect(sealed.includes('cret')).toBe(false)
    expect(await safeStorage.decryptString(sealed)).toBe('sécret')
    sealed[sealed.length - 1]! ^= 1
    await expect(safeStorage.decryptString(sealed)).rejects.toThrow()
    expect(await keptKey()).toEqual(await keptKey())

    vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', '1')
    onTestFinished(() => void vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', undefined))
    expect(await safeStorage.isEncryptionAvailable()).toBe(false)
  })

  test('a folder goes to the trash whole; what is not there is not told as trashed', async () => {
    const folder = join(home, '-old runtime')
    mkdirSync(folder)
    writeFileSync(join(folder, 'model'), '')
    await shell.trashItem(folder)
    expect(existsSync(folder)).toBe(false)
    expect(readdirSync(join(home, 'data/Trash/files/-old runtime'))).toEqual(['model'])
    await expect(shell.trashItem(folder)).rejects.toThrow()
  })
})
