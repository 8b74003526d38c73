/** How actions handle a page: scripts with a time limit, reads, the gate, and waiting for the effect. */
import { once } from 'node:events'
import type { WebContents } from '../../../../shell'
import { isRecord, jsonOf } from '../../base/json/json'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { agentClickBlock, type ElementDescription } from './clickGate'
import { checkExpression, isPropertyPath } from './expression'
import { formatSnapshot, type ListedTab, type Snapshot } from './formatSnapshot'
import {
  actionScript,
  describeScript,
  expressionScript,
  literals,
  refOf,
  snapshotScript,
} from './page/scripts'

const LOAD_TIMEOUT_MS = 20_000
const SCRIPT_TIMEOUT_MS = 10_000
const SETTLE_MS = 25
const SETTLE_POLL_MS = 35
const SETTLE_LINK_MAX_MS = 450
const BUSY_MAX_MS = 5000
export const POST_NAV_MS = 30
export const WAIT_POLL_MS = 200

const TAB_CLOSED = 'That tab was closed during the action.'
const NO_RESPONSE = 'The page did not respond.'
const SIGN_IN_FIRST =
  'This site wants a name and a password before it shows anything, and the person is asked for them now. Read the page again when they have signed in.'
const ONLY_READS =
  'An expression can only read. To act on the page, use browser_click, browser_type or browser_press.'

/** Only tests the text, and is no sandbox. It also refuses these words when an agent types or searches them. */
const REFUSED_WORDS = /cookie|\bfetch\s*\(|XMLHttpRequest|sendBeacon/i

export interface PageDriverOptions {
  logTelemetry?: LogTelemetry
  sleep(ms: number): Promise<unknown>
  scriptTimeoutMs?: number
  loadTimeoutMs?: number
}

export type PageDriver = ReturnType<typeof createPageDriver>

export function createPageDriver(options: PageDriverOptions) {
  const {
    logTelemetry,
    sleep,
    scriptTimeoutMs = SCRIPT_TIMEOUT_MS,
    loadTimeoutMs = LOAD_TIMEOUT_MS,
  } = options
  /** The number of each page's latest read, by any agent. */
  const generations = new WeakMap<WebContents, number>()

  /** Limits the wait for a page, as a hanging one never answers. */
  const inTime = <Answer>(page: WebContents, work: () => Promise<Answer>) =>
    whileOpen(page, scriptTimeoutMs, NO_RESPONSE, work)

  /** With `isPress` the page may open a window or fill the clipboard, which mere reading must not allow. */
  async function inPage<Answer = unknown>(
    page: WebContents,
    script: string,
    { isPress = false } = {},
  ): Promise<Answer> {
    refuseWords(script)
    return inTime(page, () => page.executeJavaScript(script, isPress))
  }

  /** For scripts that only read: an agent couldn't use the cause of a failure. */
  const lookInPage = <Answer>(page: WebContents, script: string) =>
    inPage<Answer>(page, script).catch(() => {
      throw new Error(page.isDestroyed() ? TAB_CLOSED : NO_RESPONSE)
    })

  /** Runs an expression of `actionScript` that returns a record, and fails with its `error`. */
  const runInPage = async <Answer>(
    page: WebContents,
    code: string,
    how?: { isPress: boolean },
  ): Promise<Answer> => recordIn<Answer>(await inPage(page, actionScript(code), how))

  async function describe(page: WebContents, value?: unknown, climb = false): Promise<ElementDescription> {
    const ref = refOf(value)
    const target = (ref || value == null) && (await inPage(page, describeScript(ref, climb)))
    return isRecord(target) ? target : { missing: true }
  }

  async function waitWhileBusy(page: WebContents): Promise<void> {
    const deadline = Date.now() + BUSY_MAX_MS
    while (await lookInPage(page, `document.querySelector('[aria-busy="true"]') !== null`)) {
      const left = deadline - Date.now()
      if (left <= 0) throw new Error('The page is still loading. Use browser_wait or read it again.')
      await sleep(Math.min(WAIT_POLL_MS, left))
    }
  }

  return {
    sleep,
    inTime,
    inPage,
    lookInPage,
    runInPage,
    describe,

    /** `code` finds the element as `el`. */
    async onElement<Answer>(
      page: WebContents,
      value: unknown,
      code: string,
      how?: { isPress: boolean },
    ): Promise<Answer> {
      const ref = refOf(value)
      if (!ref) throw new Error('ref must be an element number from the last page read')
      const found = literals(ref, generations.get(page) ?? null)
      return runInPage(page, `onElement(${found}, el => ${code})`, how)
    },

    /** Runs an agent's own expression, without `ref` for the whole page. */
    async readExpression(page: WebContents, expression: string, ref?: unknown): Promise<string> {
      refuseWords(expression)
      checkExpression(expression)
      const code = expressionScript(expression, refOf(ref))
      const amongPageScripts = isPropertyPath(expression)
      const answer = await inTime(page, () => page.readWithJavaScript(code, { amongPageScripts }))
      if (answer === null) throw new Error(ONLY_READS)
      return recordIn<{ text: string }>(jsonOf(answer)).text
    },

    /** Fails unless the gate allows pressing this element, or the focused one without `ref`. No answer counts as no. */
    async guardAgent(page: WebContents, { ref, enter = false }: { ref?: unknown; enter?: boolean }) {
      const isNamed = ref != null
      const refusal = agentClickBlock(await describe(page, ref, isNamed && !enter), enter)
      if (!refusal) return
      logTelemetry?.('browser_agent_tool_refused', { ref: isNamed ? 'ref' : 'focused' })
      throw new Error(refusal)
    },

    async snapshotText(page: WebContents, listTabs: () => ListedTab[] | undefined, words?: string) {
      const snapshot = await lookInPage<Snapshot | undefined>(page, snapshotScript(words))
      if (snapshot) generations.set(page, snapshot.snap)
      return formatSnapshot(snapshot, listTabs())
    },

    load: (page: WebContents, url: string): Promise<void> =>
      whileOpen(
        page,
        loadTimeoutMs,
        'The page timed out while loading. Try browser_open again.',
        () =>
          new Promise((resolve, reject) => {
            const fail = (why: string) => () => reject(new Error(why))
            const locked = fail(SIGN_IN_FIRST)
            page.once('login', locked)
            page
              .loadURL(url)
              .then(resolve, fail('The page failed to load. Check the address or try again.'))
              .finally(() => page.off('login', locked))
          }),
      ),

    /** Waits for an action's effect. With `addressBefore`, the page gets a moment to navigate. */
    async settle(page: WebContents, addressBefore?: string): Promise<void> {
      const deadline = Date.now() + SETTLE_LINK_MAX_MS
      const isStillThere = () => page.getURL() === addressBefore
      await sleep(SETTLE_MS)
      while (!page.isLoading() && isStillThere() && Date.now() < deadline) await sleep(SETTLE_POLL_MS)
      if (page.isLoading()) await waitForLoad(page)
      if (addressBefore !== undefined && !isStillThere()) await sleep(POST_NAV_MS)
      await waitWhileBusy(page)
    },
  }
}

function refuseWords(script: string): void {
  if (REFUSED_WORDS.test(script))
    throw new Error("That reads data Nuvro won't touch. Same-origin fetch is blocked too.")
}

/** The record that a script returned. Fails with its `error`. */
function recordIn<Answer>(answer: unknown): Answer {
  if (!isRecord(answer)) throw new Error(NO_RESPONSE)
  if ('error' in answer) throw new Error(String(answer.error || NO_RESPONSE))
  return answer as Answer
}

/** Never fails: the next read reports the page's state. */
const waitForLoad = (page: WebContents) =>
  whileOpen(page, LOAD_TIMEOUT_MS, NO_RESPONSE, () => once(page, 'did-stop-loading')).catch(() => {})

/** Ends with the work, when the page closes or when time is up. A later answer is dropped. */
function whileOpen<Answer>(page: WebContents, ms: number, tooLate: string, work: () => Promise<Answer>) {
  let stopWatching = () => {}
  return new Promise<Answer>((resolve, reject) => {
    const closed = () => reject(new Error(TAB_CLOSED))
    if (page.isDestroyed()) return closed()
    const timer = setTimeout(() => reject(new Error(tooLate)), ms)
    page.once('destroyed', closed)
    stopWatching = () => {
      clearTimeout(timer)
      page.off('destroyed', closed)
    }
    work().then(resolve, error => (page.isDestroyed() ? closed() : reject(error)))
  }).finally(() => stopWatching())
}
