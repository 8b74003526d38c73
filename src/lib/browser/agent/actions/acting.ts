/** The actions that change the page. The gate comes first, so that a refused action has changed nothing. */
import type { Point, WebContents } from '../../../../../shell'
import { textOf } from '../../../base/json/fields'
import type { Action, AgentCall } from '../agentCall'
import { HAS_PASSWORD_FIELD } from '../loginAsk'
import { actionScript, literals } from '../page/scripts'
import { POST_NAV_MS } from '../pageDriver'
import { ALLOWED_KEYS } from '../tools/browserTools'

const INPUT_SETTLE_MS = 16

export const click: Action = async (call, { ref = '' }) => {
  const { driver } = call
  const page = call.page()
  await driver.guardAgent(page, { ref })
  const before = page.getURL()
  const { leaves } = await driver.onElement<{ leaves: boolean }>(page, ref, 'click(el)', { isPress: true })
  await driver.settle(page, leaves ? before : undefined)
  return call.read(page)
}

export const type: Action = async (call, { ref = '', text, submit }) => {
  const { driver } = call
  const page = call.page()
  const wanted = literals(String(text ?? ''))
  if (submit) await driver.guardAgent(page, { ref, enter: true })
  const { selected, focusIsElsewhere } = await driver.onElement<{
    selected?: true
    focusIsElsewhere: boolean
  }>(page, ref, `prepareTyping(el, ${wanted})`)
  // Enter goes to the focused element, whichever was named.
  if (submit && focusIsElsewhere) await driver.guardAgent(page, { enter: true })
  if (!selected) await driver.runInPage(page, `insertText(${wanted})`)
  await (submit ? pressKey(call, page, 'Enter') : driver.sleep(INPUT_SETTLE_MS))
  return call.read(page)
}

export const press: Action = async (call, args) => {
  const key = textOf(args.key)
  if (!ALLOWED_KEYS.has(key)) throw new Error(`Key must be one of: ${[...ALLOWED_KEYS].join(', ')}`)
  const page = call.page()
  if (key === 'Enter' || key === 'Space') await call.driver.guardAgent(page, { enter: key === 'Enter' })
  await pressKey(call, page, key)
  return call.read(page)
}

async function pressKey({ driver }: AgentCall, page: WebContents, keyCode: string): Promise<void> {
  const before = page.getURL()
  const types =
    keyCode === 'Enter' ? (['keyDown', 'char', 'keyUp'] as const) : (['keyDown', 'keyUp'] as const)
  for (const type of types) await driver.inTime(page, () => page.sendInputEvent({ type, keyCode }))
  if (keyCode === 'Enter') await driver.settle(page, before)
  else if (keyCode === 'Space') await driver.settle(page)
  else await driver.sleep(INPUT_SETTLE_MS)
}

export const scroll: Action = async (call, { direction }) => {
  const page = call.page()
  await call.driver.inPage(page, actionScript(`scrollScreen(${direction === 'up' ? -1 : 1})`))
  await call.driver.sleep(INPUT_SETTLE_MS)
  return call.read(page)
}

export const hover: Action = async (call, { ref }) => {
  const { driver } = call
  const page = call.page()
  const { x, y } = await driver.onElement<Point>(page, ref, 'centreOf(el)')
  await driver.inTime(page, () => page.sendInputEvent({ type: 'mouseMove', x, y }))
  await driver.sleep(INPUT_SETTLE_MS)
  return call.read(page)
}

export const evaluate: Action = async (call, { expr, ref }) => {
  const expression = String(expr ?? '').trim()
  if (!expression) throw new Error('Say what expression to evaluate.')
  const { driver } = call
  const page = call.page()
  if (ref != null) await driver.guardAgent(page, { ref })
  await (ref == null
    ? driver.runInPage(page, 'refuseSecrets()')
    : driver.onElement(page, ref, 'refuseSecrets()'))
  return { text: await driver.readExpression(page, expression, ref) }
}

export const askLogin: Action = async (call, { reason }) => {
  const { driver, loginAsk, panel } = call
  if (!loginAsk || !panel) throw new Error("Sign-in needs the app's browser window open.")
  const page = call.page()
  if ((await driver.inPage(page, HAS_PASSWORD_FIELD).catch(() => false)) !== true)
    throw new Error('This page does not show a sign-in form (no password field). Open the login page first.')
  const { loggedIn, ...how } = await loginAsk.ask(page, { reason })
  if (loggedIn) await driver.sleep(POST_NAV_MS)
  return { logged_in: loggedIn, ...how, text: `logged_in: ${loggedIn}` }
}
