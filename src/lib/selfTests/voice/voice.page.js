import { bodyText, enabled, one, sleep, waitFor } from '../frame/steps.page.js'

const LOOK_EVERY_MS = 500
const PRESS_AGAIN_MS = 2000
const HANG_UP_MS = 4000

/** While these lists exist, the conversation fills them. */
const [CALLS, EVENTS] = ['__TARQUEN_VOICE_SMOKE_CALLS', '__TARQUEN_VOICE_SMOKE_EVENTS']

const voiceButton = () => one('button[data-voice-mode-button]')

/** @param {{ expectsTool: boolean, callPattern: string, textPattern: string }} expected */
export async function talk({ expectsTool, callPattern, textPattern }) {
  const [wantedCalls, wantedText] = [new RegExp(callPattern, 'i'), new RegExp(textPattern, 'i')]
  Object.assign(window, { [CALLS]: [], [EVENTS]: [] })
  let pressedAt = 0
  /** @type {ReturnType<typeof buttonState> | null} */
  let connectedState = null

  function press() {
    const button = enabled(voiceButton())
    button?.focus()
    button?.click()
    if (button) pressedAt = Date.now()
    return button
  }

  const threadText = () =>
    textPattern && {
      threadTextMatched: wantedText.test(bodyText()),
      threadTextExcerpt: bodyText().slice(-1200),
    }
  const everything = () => ({ ...buttonState(), ...recorded(), connectedState, ...threadText() })
  const isDisabled = () => voiceButton()?.matches(':disabled') ?? false

  function verdictSoFar() {
    const error = one('.tarquen-voice-error')?.textContent?.trim()
    const buttonText = voiceButton()?.textContent?.trim() ?? ''
    if (error)
      return { ok: false, error, ...buttonState(), buttonText, disabled: isDisabled(), ...recorded() }
    const now = buttonState()
    if (now.state === 'idle' && Date.now() - pressedAt > PRESS_AGAIN_MS) press()
    if (now.state === 'live') connectedState ??= now
    const showsText = wantedText.test(bodyText())
    if (!expectsTool) return now.state === 'live' && showsText && { ok: true, ...now, ...threadText() }

    const { calls, events } = recorded()
    if (events.some(event => event?.type === 'voice.no_action'))
      return {
        ok: false,
        error: 'voice backend completed without run_agent_turn; nothing was changed',
        ...everything(),
      }
    return (
      calls.length > 0 &&
      wantedCalls.test(JSON.stringify(calls)) &&
      showsText && { ok: true, ...everything() }
    )
  }

  await waitFor(press, LOOK_EVERY_MS)
  const verdict = await waitFor(verdictSoFar, LOOK_EVERY_MS)
  if (verdict) return verdict
  const awaited = textPattern ? 'expected thread text' : expectsTool ? 'run_agent_turn' : 'connected state'
  return {
    ok: false,
    error: `voice smoke timed out waiting for ${awaited}`,
    disabled: isDisabled(),
    ...everything(),
  }
}

export async function hangUp() {
  if (buttonState().state === 'idle') return
  voiceButton()?.click()
  await sleep(HANG_UP_MS)
}

function buttonState() {
  const { ariaPressed, ariaBusy, ariaLabel } = voiceButton() ?? {}
  const state = ariaPressed !== 'true' ? 'idle' : ariaBusy === 'true' ? 'connecting' : 'live'
  return { state, connected: state === 'live' ? 'true' : '', status: ariaLabel ?? '' }
}

function recorded() {
  /** @param {string} name */
  const listAt = name => (Array.isArray(Reflect.get(window, name)) ? [...Reflect.get(window, name)] : [])
  return { calls: listAt(CALLS), events: listAt(EVENTS).slice(-80) }
}
