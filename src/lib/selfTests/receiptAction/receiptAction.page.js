import {
  all,
  bodyText,
  buttonReading,
  one,
  oneLine,
  showChats,
  shows,
  timesShown,
  waitFor,
} from '../frame/steps.page.js'

const REPLY = 'Receipt action smoke captured '
const PROGRESS = '__RECEIPT_ACTION_SMOKE_PROGRESS'

/** @param {string} engine */
const handedTo = engine =>
  new RegExp(`Pick up this Nuvro turn|handoff -> ${engine}|${engine} is not ready|receipt action smoke`, 'i')

const ACTIONS = [
  {
    key: 'resume',
    chat: 'Resume',
    button: 'Resume',
    expected: /Resume this interrupted|receipt action smoke original request/i,
    replies: true,
  },
  {
    key: 'retry',
    chat: 'Retry',
    button: 'Retry',
    expected: /receipt action smoke original request/i,
    replies: true,
  },
  { key: 'handoff-claude', chat: 'Claude', button: 'Local Claude', expected: handedTo('Local Claude') },
  { key: 'handoff-codex', chat: 'Codex', button: 'Local Codex', expected: handedTo('Local Codex') },
]

/** @type {{ stage: string, action?: string, results: object[] }} */
const progress = { stage: 'start', results: [] }

/** @param {string} prefix */
export async function takeEveryAction(prefix) {
  Reflect.set(window, PROGRESS, progress)
  try {
    progress.stage = 'waiting-for-seeded-threads'
    await until('seeded receipt smoke threads', () => {
      showChats()
      return shows(prefix)
    })
    for (const action of ACTIONS) await take(action, `${prefix} ${action.chat}`)
    return { ok: true, results: progress.results }
  } catch (error) {
    return { ok: false, error: /** @type {Error} */ (error).message, ...whatShows() }
  }
}

export const tellProgress = () => ({ progress: Reflect.get(window, PROGRESS) ?? null, ...whatShows() })

/** @param {(typeof ACTIONS)[number]} action @param {string} title */
async function take({ key, button, expected, replies }, title) {
  // An earlier action may have added a chat, which redraws the list.
  const row = () =>
    all('[class*="group/thread"]').find(({ textContent }) => oneLine(textContent).includes(title))
  Object.assign(progress, { stage: 'select-thread', action: key })
  const found = await until(title, () => row() ?? buttonReading('Show more')?.click())
  found.click()

  progress.stage = 'wait-receipt-panel'
  const control = await until(`${button} receipt panel`, () =>
    // Until the row is active, the visible card is the previous chat's.
    row()?.classList.contains('sidebar-row-active')
      ? one(
          `[data-receipt-action="${key}"], [data-interrupted-action="${key}"], .nuvro-stress-action[data-action="${key}"]`,
        )
      : row()?.click(),
  )

  const before = { text: bodyText(), replies: timesShown(REPLY) }
  progress.stage = 'click-action'
  control.click()
  progress.stage = 'wait-action-result'
  await until(`${key} action result`, () => {
    const text = bodyText()
    return text !== before.text && expected.test(text) && (!replies || timesShown(REPLY) > before.replies)
  })
  progress.results.push({ key, title, button, matched: true, excerpt: bodyText().slice(-900) })
  progress.stage = 'action-complete'
}

/** @template Found @param {string} what @param {() => Found | void} look */
async function until(what, look) {
  const found = await waitFor(look)
  if (!found) throw new Error(`Timed out waiting for ${what}`)
  return found
}

const whatShows = () => ({
  bodyExcerpt: bodyText().slice(0, 1800),
  buttonText: all('button')
    .map(({ textContent }) => oneLine(textContent))
    .filter(Boolean)
    .slice(0, 30),
})
