import { EventEmitter } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { MenuItemConstructorOptions, NotificationOptions } from '../../../../shell'
import { healthLine, sessionLines } from '../../../../test/fakes/nuvro/sessionLines'
import { divuvedAtWork } from '../../../../test/support/divuvedAtWork'
import { documentStore } from '../../../../test/support/documentStore'
import { registerDivuved99Tray, type TrayNeeds } from './tray'

type Items = MenuItemConstructorOptions[]

function menuBar(work = divuvedAtWork(), differing: Partial<TrayNeeds<Items>> = {}) {
  const bar = { title: '', menus: [] as Items[], isDestroyed: false }
  const notices: Notice[] = []
  class Notice extends EventEmitter {
    static isSupported = () => true
    constructor(readonly options: NotificationOptions) {
      super()
    }
    show = () => notices.push(this)
    close = vi.fn()
  }
  const app = new EventEmitter()
  const [warn, openDivuved99, unregister] = [vi.fn(), vi.fn(), vi.fn()]
  const tray = registerDivuved99Tray<Items>({
    ...work,
    platform: 'darwin',
    isHidden: false,
    app,
    Tray: class {
      setTitle = (title: string) => (bar.title = title)
      setContextMenu = (menu: Items) => bar.menus.push(menu)
      destroy = () => (bar.isDestroyed = true)
    },
    Menu: { buildFromTemplate: template => template },
    Notification: Notice as never,
    globalShortcut: { register: async () => true, unregister },
    changeMarkdown: documentStore().changeMarkdown,
    openDivuved99,
    warn,
    ...differing,
  })
  const quit = () => void app.emit('will-quit')
  onTestFinished(quit)
  const items = () => bar.menus.at(-1)!
  return {
    ...{ ...work, tray, bar, notices, warn, openDivuved99, unregister, quit },
    /** Polls twice, as the first may only join one that is running. */
    look: () => tray!.poll().then(tray!.poll),
    labels: () => items().flatMap(({ label }) => label ?? []),
    choose: (label: string) =>
      items()
        .flatMap(item => item.submenu ?? item)
        .find(item => item.label === label)!.click!(undefined as never, undefined),
  }
}

test('a session from the menu: counted down, warned of in a long pause, done, and started again', async () => {
  const { bar, look, labels, choose, notices, passMinutes, quit, openDivuved99, unregister } = menuBar()
  await look()
  await choose('10 min  Reset')
  const menus = bar.menus.length
  passMinutes(5.505)
  await look()
  expect([bar.title, bar.menus.length]).toEqual(['M 04:30', menus])

  await choose('Pause')
  expect(bar.title).toBe('M 04:30 paused')
  expect(labels().slice(1, 4)).toEqual(['Meditate · 10 min · paused', 'Resume', 'Stop'])
  passMinutes(25)
  await look()
  notices[1]!.emit('action')
  await expect.poll(() => bar.title).toBe('M 04:30')
  passMinutes(5)
  await look()
  expect(labels()).toEqual([
    'Open Divuved 99',
    'Again: Meditate 10',
    'Focus',
    'Meditate',
    'Today: 0 focus, 1 meditate, 10 min',
  ])
  expect(notices.map(({ options }) => options)).toMatchObject([
    {
      title: 'Meditation · 10 min',
      body: expect.stringMatching(/^Ends at 10:10\sAM\. Stay with it\.$/),
      silent: true,
    },
    { title: 'Still paused', actions: [{ text: 'Resume' }] },
    { title: 'Meditation 10 done', body: '10 min today. Nice.', actions: [{ text: 'Again' }] },
  ])

  notices[2]!.emit('action')
  await expect.poll(() => bar.title).toBe('M 10:00')
  await choose('Pause')
  // The first warning was about an earlier pause.
  notices[1]!.emit('action')
  await look()
  expect(bar.title).toBe('M 10:00 paused')

  notices[0]!.emit('click')
  quit()
  notices[0]!.emit('click')
  expect(bar.isDestroyed).toBe(true)
  for (const once of [openDivuved99, unregister, notices[2]!.close]) expect(once).toHaveBeenCalledOnce()
})

test('a start that another writer came before shows their session, and tells of its end', async () => {
  const { bar, look, choose, append, now, warn, notices, passMinutes } = menuBar()
  await look()
  const { start, line } = sessionLines(now(), 'focus', 90)
  append(start)
  await choose('25 min  Sprint')
  expect(bar.title).toBe('F 90:00')
  expect(warn).toHaveBeenCalledWith('[99] session unavailable:', 'A Divuved 99 session is already running.')
  passMinutes(91)
  await look()
  append(line('end', 91, { status: 'done' }))
  await look()
  expect(notices.map(({ options }) => options.title)).toEqual(['Focus 90 done'])
})

const LINE = '- 99 today: 1 focus, 0 meditate, 25 min · sleep 7h 33m · 12,345 steps'

test.each([
  ['is missing', undefined, `# 2026-06-01\n\n## Notes\n${LINE}\n`],
  ['lacks its last line break', 'Rain', `Rain\n${LINE}\n`],
  ['has our line twice', 'a\r\n- 99 today: 0\r\nb\r\n- 99 today: 1', `a\r\n${LINE}\r\nb\r\n`],
  ['is not UTF-8', Buffer.from('Café', 'latin1'), undefined],
])('what ended while the application was closed reaches a journal that %s', async (_, before, after) => {
  const work = divuvedAtWork()
  const file = join(work.home, 'nuvro/logs/2026/2026-06-01.md')
  mkdirSync(dirname(file), { recursive: true })
  if (before) writeFileSync(file, before)
  work.configure({ journal_root: work.home })
  const abandoned = sessionLines(work.now() - 40 * 60_000)
  work.append(sessionLines(work.now() - 99 * 60_000).start, abandoned.start, abandoned.line('pause', 1))
  work.append(healthLine(work.now(), '2026-06-01', { sleep_min: 452.6, steps: 12345, workout_min: 5 }))
  const { look, notices, warn } = menuBar(work)
  await look()
  expect(readFileSync(file)).toEqual(after ? Buffer.from(after) : before)
  expect(warn).toHaveBeenCalledTimes(after ? 0 : 1)
  expect(notices.map(({ options }) => options.title)).toEqual(['Focus 25 done'])
})

test.each([{ platform: 'linux' as const }, { isHidden: true }])('no item with %j', differing => {
  expect(menuBar(undefined, differing)).toMatchObject({ tray: null, bar: { title: '' } })
})
