/**
 * Divuved 99 in the menu bar of a Mac. It reads the log every second, even without a window, and so also updates the
 * journal and syncs for sessions that began elsewhere. Failures are only warnings.
 */
import type { MenuItemConstructorOptions } from '../../../../shell'
import { createEndWatch } from '../../../lib/apps/divuved/endWatch'
import { createJournal, type JournalNeeds } from '../../../lib/apps/divuved/journal'
import type { ReplayState } from '../../../lib/apps/divuved/replay'
import type { SessionLog } from '../../../lib/apps/divuved/sessionLog'
import type { Divuved99Sync } from '../../../lib/apps/divuved/sync'
import { singleFlight } from '../../../lib/base/async/singleFlight'
import { MINUTE_MS } from '../../../lib/base/durations'
import { messageOf } from '../../../lib/base/errors'
import { IDLE_TITLE, OPEN_ACCELERATOR, type TrayActions, trayMenu, trayTitle } from './trayMenu'
import { createTrayNotices, type TrayNoticesNeeds } from './trayNotices'

const POLL_MS = 1000
const WARN_OF_PAUSE_MS = 25 * MINUTE_MS

export interface TrayNeeds<Menu> {
  platform: NodeJS.Platform
  /** A hidden copy must not appear in the menu bar. */
  isHidden: boolean
  app: { once(event: 'will-quit', listener: () => void): unknown }
  Tray: new () => { setTitle(title: string): void; setContextMenu(menu: Menu): void; destroy(): void }
  Menu: { buildFromTemplate(template: MenuItemConstructorOptions[]): Menu }
  Notification: TrayNoticesNeeds['Notification']
  globalShortcut: {
    register(shortcut: string, pressed: () => void): Promise<boolean>
    unregister(shortcut: string): unknown
  }
  log: SessionLog
  sync: Pick<Divuved99Sync, 'tick'>
  configPath: string
  changeMarkdown: JournalNeeds['changeMarkdown']
  openDivuved99(): void
  warn?(...words: string[]): void
}

export function registerDivuved99Tray<Menu>(needs: TrayNeeds<Menu>) {
  if (needs.platform !== 'darwin' || needs.isHidden) return null
  const { warn = console.warn } = needs
  try {
    return startTray({ ...needs, warn })
  } catch (error) {
    warn('[99] menu bar unavailable:', messageOf(error))
    return null
  }
}

function startTray<Menu>(needs: Required<TrayNeeds<Menu>>) {
  const {
    app,
    Tray,
    Menu,
    Notification,
    globalShortcut,
    log,
    sync,
    configPath,
    openDivuved99,
    changeMarkdown,
    warn,
  } = needs
  const tray = new Tray()
  const shown = { title: IDLE_TITLE, menu: '', failure: '' }
  let warnedPause: string | undefined
  let isDisposed = false

  const actions: TrayActions = {
    open() {
      if (!isDisposed) openDivuved99()
    },
    start: ({ kind, minutes }) =>
      act(async () => {
        const state = await log.start(kind, minutes)
        if (state.current) notices.started(state.current)
        return state
      }),
    pause: () => act(log.pause),
    resume: () => act(log.resume),
    stop: () => act(() => log.stop()),
  }
  const notices = createTrayNotices({ Notification, open: actions.open, warn })
  const journal = createJournal({ changeMarkdown, configPath, warn })
  const changedEnds = createEndWatch()
  const poll = singleFlight(() => act(log.refreshAsync))

  tray.setTitle(IDLE_TITLE)
  void poll()
  const timer = setInterval(poll, POLL_MS).unref()
  globalShortcut.register(OPEN_ACCELERATOR, actions.open).then(
    isOurs => isOurs || warn('[99] shortcut unavailable:', OPEN_ACCELERATOR),
    error => warn('[99] shortcut unavailable:', messageOf(error)),
  )
  app.once('will-quit', dispose)
  return { poll }

  function dispose(): void {
    isDisposed = true
    clearInterval(timer)
    globalShortcut.unregister(OPEN_ACCELERATOR)
    notices.closeAll()
    tray.destroy()
  }

  async function act(action: () => Promise<ReplayState>): Promise<void> {
    if (isDisposed) return
    try {
      await render(await action())
      shown.failure = ''
    } catch (error) {
      // Warns only once, not every second.
      if (messageOf(error) !== shown.failure) warn('[99] session unavailable:', messageOf(error))
      shown.failure = messageOf(error)
      // Another program may have written first: shows the current state. If that fails too, the next poll reports it.
      await log
        .refreshAsync()
        .then(render)
        .catch(() => {})
    }
  }

  async function render(state: ReplayState): Promise<void> {
    if (isDisposed) return
    draw(state)
    warnOfLongPause(state)
    const ends = changedEnds(state)
    for (const { session, earlier } of ends)
      if (session.end.record.status === 'done' && earlier?.record.status !== 'done')
        notices.done(session, state.today.minutes, () => actions.start(session))
    void sync.tick(state)
    await journal.update(state, ends)
  }

  /** Replacing an open menu closes it, so the countdown changes only the title. */
  function draw(state: ReplayState): void {
    const [title, template] = [trayTitle(state), trayMenu(state, actions)]
    const menu = JSON.stringify(template)
    if (title !== shown.title) tray.setTitle(title)
    if (menu !== shown.menu) tray.setContextMenu(Menu.buildFromTemplate(template))
    Object.assign(shown, { title, menu })
  }

  function warnOfLongPause(state: ReplayState): void {
    const pause = pauseKey(state)
    const pausedMs = state.now - (state.current?.pausedAt ?? state.now)
    if (pausedMs < WARN_OF_PAUSE_MS || pause === warnedPause) return
    warnedPause = pause
    notices.stillPaused(() =>
      act(async () => {
        const fresh = await log.refreshAsync()
        return pauseKey(fresh) === pause ? log.resume() : fresh
      }),
    )
  }
}

const pauseKey = ({ current }: ReplayState) => `${current?.id}:${current?.pausedAt}`
