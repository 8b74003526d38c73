import {
  commandInput,
  labelOf,
  press,
  pressKey,
  pressSettingsKey,
  taskSurface,
  viewport,
  visibleButton,
} from '../frame/screen.page.js'
import {
  all,
  bodyText,
  buttonLabelled,
  one,
  showChats,
  shows,
  sleep,
  timesShown,
  waitFor,
} from '../frame/steps.page.js'
import { busyIndicators, isOnShow } from './busyScan.page.js'

const CHAT_TITLE = 'Section Loading Smoke'
const POLL_MS = 80
const SETTLE_MS = 160

/**
 * @typedef {object} Section
 * @property {string} name
 * @property {(withinMs: number) => boolean} open Answers whether it could be done.
 * @property {() => unknown} isReady
 * @property {() => Promise<void>} [leave]
 */

/** @type {Section[]} */
const SECTIONS = [
  {
    name: 'chat',
    open() {
      all('button, [role="button"], div, span')
        .find(element => labelOf(element).toLowerCase() === CHAT_TITLE.toLowerCase() && isOnShow(element))
        ?.click()
      return one('textarea') !== null
    },
    isReady: showsChat,
  },
  {
    name: 'tasks',
    open: () => pressButton(/^Tasks\b/i),
    isReady: () => taskSurface() && mentions('Tasks'),
  },
  {
    name: 'team',
    open: () => pressButton(/^Team\b/i),
    isReady: () =>
      one('[data-team-hub-responsive-layout="true"]') &&
      one('[data-team-hub-members="true"]') &&
      mentions('Team'),
  },
  {
    name: 'integrations',
    open(withinMs) {
      pressSettingsKey()
      // The tabs appear a moment after the dialog.
      void waitFor(() => pressButton(/^Integrations$/i), POLL_MS, withinMs)
      return true
    },
    isReady: () => mentions('Integrations', 'Gmail'),
  },
  {
    name: 'command',
    open: () => press(buttonLabelled('Open command palette')),
    isReady: commandInput,
    async leave() {
      const target = commandInput()
      if (target) pressKey('Escape', { target })
      await waitFor(() => !commandInput(), POLL_MS, 1000)
    },
  },
  {
    name: 'settings',
    open() {
      if (!pressButton(/^Settings\b/i)) pressSettingsKey()
      return true
    },
    isReady: () =>
      one('[role="dialog"][aria-label="Settings"]') &&
      mentions('Engines', 'Computer', 'Voice', 'Updates', 'Account'),
  },
]

/** @param {{ maxSectionMs: number, hidden: string[] }} knobs */
export async function openSections({ maxSectionMs, hidden }) {
  await waitFor(
    () => {
      showChats()
      return showsChat()
    },
    POLL_MS,
    10_000,
  )
  const sections = []
  for (const section of SECTIONS) {
    const { name } = section
    if (hidden.includes(name)) sections.push({ name, ok: true, skipped: 'hidden surface' })
    else sections.push(await timeSection(section, maxSectionMs))
  }
  const failed = sections.filter(({ ok }) => !ok).map(({ name }) => name)
  const bodyExcerpt = bodyText().slice(0, 1800)
  return { ok: failed.length === 0, sections, failed, bodyExcerpt, viewport: viewport() }
}

/** @param {Section} section @param {number} maxSectionMs */
async function timeSection({ name, open, isReady, leave }, maxSectionMs) {
  const startedAt = performance.now()
  const actionOk = open(maxSectionMs)
  const isSettled = () => Boolean(isReady()) && busyIndicators().length === 0
  const readyOk = actionOk && (await waitFor(isSettled, POLL_MS, maxSectionMs))
  await sleep(SETTLE_MS)
  const durationMs = Math.round(performance.now() - startedAt)
  const busy = busyIndicators()
  await leave?.()
  const ok = readyOk && durationMs <= maxSectionMs && busy.length === 0
  return { name, ok, actionOk, readyOk, durationMs, maxSectionMs, busy }
}

function showsChat() {
  return one('textarea') && shows(CHAT_TITLE)
}

/** @param {string[]} words */
const mentions = (...words) => words.every(word => timesShown(word) > 0)

/** @param {RegExp} label */
const pressButton = label => press(visibleButton(label, isOnShow))
