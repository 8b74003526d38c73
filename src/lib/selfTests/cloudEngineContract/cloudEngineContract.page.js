import { composer, submit } from '../frame/chat.page.js'
import { all, buttonReading, judged, need, one, shows, sleep, waitFor } from '../frame/steps.page.js'

/**
 * @typedef {{ id: string, threadId: string, title: string, model: any, kind: string, prompt: string, ready: string }} Case
 * @typedef {{ requestId?: string, threadId?: string, type: string, data?: any }} Envelope
 */

const CHAT_PATIENCE_MS = 10_000
/** The window saves a chat after its turn has ended. Changing the title sooner could save it under the next one. */
const SAVING_MS = 600

/** @type {Envelope[]} */
const heard = []

/** @param {Case[]} cases @param {string} workspace @param {string} preamble */
export const askThroughBridge = (cases, workspace, preamble) =>
  collect({ workspace, excerptLength: 1000, lastEvents: 40 }, async turns => {
    await waitFor(() => window.tarquen?.startNuvro2Chat, 100)
    const bridge = need(
      window.tarquen?.startNuvro2Chat && window.tarquen,
      'Nuvro2 desktop bridge did not load',
    )
    await listening(bridge, async () => {
      for (const asked of cases) {
        const requestId = `nuvro2_desktop_contract_${asked.id}_${Date.now()}`
        const threadId = `${requestId}_thread`
        bridge.startNuvro2Chat({
          requestId,
          threadId,
          conversationId: threadId,
          previousMessages: [],
          message: preamble + asked.prompt,
          cwd: workspace,
          model: asked.model,
          useTools: true,
        })
        const turn = await turnOf(asked, () => heard.filter(event => event.requestId === requestId))
        turns.push({ requestId, threadId, ...turn })
      }
    })
  })

/** @param {Case[]} cases @param {string} workspace */
export const askThroughComposer = (cases, workspace) =>
  collect({ workspace, excerptLength: 1600, lastEvents: 80 }, async turns => {
    await waitFor(() => window.tarquen && composer(), 150)
    await listening(need(window.tarquen, 'Nuvro2 UI smoke bridge did not load'), async () => {
      for (const asked of cases) {
        const { threadId, title, prompt } = asked
        await openCase(asked)
        const before = heard.length
        await submit(prompt, {
          noComposer: `message textarea did not render for ${title}`,
          noButton: `send button unavailable for ${title}`,
        })
        const turn = await turnOf(asked, () =>
          heard.slice(before).filter(event => event.threadId === threadId),
        )
        turns.push(turn)
        if (turn.timedOut) return
        await sleep(SAVING_MS)
      }
    })
  })

/**
 * Reports the page's last text and events only after a failure.
 * @param {{ workspace: string, excerptLength: number, lastEvents: number }} how
 * @param {(turns: object[]) => Promise<void>} ask
 */
async function collect({ workspace, excerptLength, lastEvents }, ask) {
  /** @type {object[]} */
  const turns = []
  const verdict = await judged(excerptLength, async () => {
    await ask(turns)
    return {}
  })
  return verdict.ok ? { ok: true, workspace, turns } : { ...verdict, events: heard.slice(-lastEvents) }
}

/** @param {NonNullable<Window['tarquen']>} bridge @param {() => Promise<void>} work */
const listening = (bridge, work) => {
  const stop = bridge.onChatEvent(event => heard.push(event))
  return work().finally(stop)
}

/** @param {Case} asked @param {() => Envelope[]} ownEvents */
async function turnOf({ title, model, kind, prompt }, ownEvents) {
  const hasEnded = await waitFor(
    () => ownEvents().some(({ type }) => type === 'end' || type === 'error'),
    100,
  )
  const events = ownEvents()
  if (!hasEnded) return { title, model, kind, prompt, events, receipt: null, final: '', timedOut: true }
  const receipt = events.find(({ data }) => data?.receipt)?.data.receipt ?? null
  const final =
    receipt?.final ||
    events.map(({ data }) => data?.content || data?.delta || data?.text_delta || '').join('')
  return { title, model, kind, prompt, events, receipt, final, timedOut: false }
}

/** @param {Case} asked */
async function openCase({ threadId, title, ready }) {
  const row = await waitFor(
    async () => {
      await unfoldChats()
      return one(`[data-thread-id="${threadId}"]`)
    },
    150,
    CHAT_PATIENCE_MS,
  )
  need(row, `thread label did not render: ${title}`).click()
  await waitFor(() => composer() && shows(ready), 150, CHAT_PATIENCE_MS)
  need(shows(ready), `seeded thread did not hydrate: ${title}`)
}

async function unfoldChats() {
  for (const project of all('[data-project-row="true"] button[title="Show threads"]')) {
    project.click()
    await sleep(150)
  }
  for (let pages = 0; pages < 8 && buttonReading('Show more'); pages++) {
    buttonReading('Show more')?.click()
    await sleep(150)
  }
}
