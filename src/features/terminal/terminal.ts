/** Terminal tabs. Each belongs to the page that started it, and ends with it. */
import type { MainBridge, Payload } from '../../../bridge/main'
import type { RunningThing } from '../../lib/application/requests/runningWork'
import { type Refusal, refuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import type { Page, PageMessage } from '../../lib/security/pages'
import { terminalLimits } from '../../lib/terminal/limits'
import { type ShellSession, startShellSession } from '../../lib/terminal/shellSession'

const TAB_ID = /^[A-Za-z0-9-]{1,64}$/
const PAGE_ENDS = ['destroyed', 'render-process-gone', 'did-navigate'] as const

export interface TerminalNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeTaskProjectPathAsync: (path: string) => Promise<string | null>
  agentPathEnv: () => NodeJS.ProcessEnv
  home: string
}

type OwningPage = Page & Record<'on' | 'off', (event: (typeof PAGE_ENDS)[number], hear: () => void) => void>

interface Tab {
  /** Undefined while it is starting. */
  shell?: ShellSession
}

export function terminalFeature(needs: TerminalNeeds) {
  const { bridge, isTrustedSender, safeTaskProjectPathAsync, agentPathEnv, home } = needs
  const owners = new Map<OwningPage, { tabs: Map<string, Tab>; closeAll(): void }>()
  const tabOf = (page: OwningPage, id: string) => owners.get(page)?.tabs.get(id)

  const guarded =
    <Request extends { id: string }, Answer>(work: (request: Request, page: OwningPage) => Answer) =>
    (request: Request, message: PageMessage): Answer | Refusal =>
      isTrustedSender(message) && typeof request?.id === 'string' && TAB_ID.test(request.id)
        ? work(request, message.sender as OwningPage)
        : refuse('Terminal request unavailable.')

  bridge.handle('terminalStart', guarded(start))
  bridge.handle(
    'terminalWrite',
    guarded(({ id, data }, page) => {
      if (typeof data === 'string' && data.length <= terminalLimits.largestWrite)
        tabOf(page, id)?.shell?.write(data)
    }),
  )
  bridge.handle(
    'terminalResize',
    guarded(({ id, cols, rows }, page) => {
      if (isSize(cols, rows)) tabOf(page, id)?.shell?.resize(cols, rows)
    }),
  )
  bridge.handle(
    'terminalAck',
    guarded(({ id, length }, page) => {
      if (Number.isSafeInteger(length) && length > 0) tabOf(page, id)?.shell?.acknowledge(length)
    }),
  )
  bridge.handle(
    'terminalStop',
    guarded(({ id }, page) => stop(page, id)),
  )

  bridge.handle(
    'terminalProgram',
    guarded(async ({ id }, page) => ({ ok: true, program: await tabOf(page, id)?.shell?.program() })),
  )

  async function start({ id, projectPath, cols, rows }: Payload<'terminalStart'>, page: OwningPage) {
    if (!isSize(cols, rows) || typeof (projectPath ?? '') !== 'string')
      return refuse('Terminal could not open.')
    const { tabs } = owners.get(page) ?? adopt(page)
    if (tabs.has(id)) return refuse('This terminal is already open.')
    if (tabs.size >= terminalLimits.maxTabs) return refuse('Terminal tab limit reached.')

    // Added before the first wait, to reserve the id and the slot.
    const tab: Tab = {}
    tabs.set(id, tab)
    const giveUp = (reason: string) => {
      if (tabOf(page, id) === tab) stop(page, id)
      return refuse(reason)
    }
    try {
      const cwd = projectPath ? await safeTaskProjectPathAsync(projectPath) : home
      if (!cwd) return giveUp('This project folder is unavailable.')
      const { spawn } = await import('@lydell/node-pty')
      if (tabOf(page, id) !== tab || page.isDestroyed()) return giveUp('Terminal closed.')
      tab.shell = startShellSession(spawn, {
        cwd,
        env: agentPathEnv(),
        cols,
        rows,
        onData: data => bridge.push(page, 'onTerminalEvent', { id, type: 'data', data }),
        onExit(exitCode) {
          stop(page, id)
          bridge.push(page, 'onTerminalEvent', { id, type: 'exit', exitCode })
        },
      })
      return { ok: true as const, cwd }
    } catch (error) {
      console.warn('Terminal could not start:', messageOf(error))
      return giveUp('Terminal could not start.')
    }
  }

  function adopt(page: OwningPage) {
    const tabs = new Map<string, Tab>()
    const owner = {
      tabs,
      closeAll() {
        for (const id of tabs.keys()) stop(page, id)
      },
    }
    for (const event of PAGE_ENDS) page.on(event, owner.closeAll)
    owners.set(page, owner)
    return owner
  }

  function stop(page: OwningPage, id: string): void {
    const owner = owners.get(page)
    if (!owner) return
    owner.tabs.get(id)?.shell?.end()
    owner.tabs.delete(id)
    if (owner.tabs.size > 0) return
    owners.delete(page)
    for (const event of PAGE_ENDS) page.off(event, owner.closeAll)
  }

  return {
    /** The programs in all tabs. */
    async running(): Promise<RunningThing[]> {
      const tabs = [...owners].flatMap(([page, { tabs }]) => [...tabs.values()].map(tab => ({ page, tab })))
      const found = await Promise.all(
        tabs.map(async ({ page, tab }) => ({ pageId: page.id, program: await tab.shell?.program() })),
      )
      return found.flatMap(({ pageId, program }) =>
        program ? { what: `${program} in a terminal`, pageId } : [],
      )
    },

    closeAll() {
      for (const owner of owners.values()) owner.closeAll()
    },
  }
}

const isSize = (cols: number, rows: number): boolean =>
  isWithin(cols, terminalLimits.cols) && isWithin(rows, terminalLimits.rows)

const isWithin = (count: number, { min, max }: { min: number; max: number }): boolean =>
  Number.isInteger(count) && count >= min && count <= max
