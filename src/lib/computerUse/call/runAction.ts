/** One valid call, from the first look at the screen to the screenshot after it. */
import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../base/errors'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { LISTED_AS } from '../../security/privacyPanes'
import { type App, normalizeApp, sameApp } from '../apps/app'
import { blockedReason, type OwnApp } from '../apps/appRules'
import type { Consent } from '../apps/consent'
import type { HelperRequest, RunHelper } from '../helper/helperRunner'
import { captureOptions, helperRequest, pointsOf } from './helperRequest'
import { type ComputerResult, failure, Refusal, refusal, report, stoppedByPerson } from './results'
import { type Point, type ScreenView, screenView } from './screenView'
import type { Action, ActionArgs } from './validateArgs'

export interface ActionNeeds {
  runHelper: RunHelper
  ownApp(): OwnApp
  captureExcludeWindowIds(): readonly number[]
  /** Around an Escape that the model sends itself. Neither fails. */
  suspendStopKey(): unknown
  resumeStopKey(): unknown
}

/** What the actions of one turn share. */
export interface TurnAtScreen {
  /** Aborted by a stop and by the turn's end. */
  stopped: AbortSignal
  consent: Consent
  view?: ScreenView
}

const POINTER_ACTIONS: Action[] = ['click', 'double_click', 'right_click', 'drag', 'scroll']
const KEYBOARD_ACTIONS: Action[] = ['type', 'key']
/** Other actions only look. */
const APP_ACTIONS: Action[] = [...POINTER_ACTIONS, ...KEYBOARD_ACTIONS, 'open_app']

const SECURE_FIELD = 'A password or secure field is active, so Nuvro will not type.'

/** Never fails. */
export async function runAction(
  args: ActionArgs,
  turn: TurnAtScreen,
  needs: ActionNeeds,
): Promise<ComputerResult> {
  const { action } = args
  try {
    return await act()
  } catch (error) {
    if (turn.stopped.aborted) return refusal(action, stoppedByPerson())
    return error instanceof Refusal ? refuseWithShot(error) : failure(action, messageOf(error))
  }

  async function act(): Promise<ComputerResult> {
    turn.view ??= screenView((await probe({})).display)
    const points = pointsOf(args, turn.view)
    const request = helperRequest(args, points, turn.view)

    if (args.action === 'wait') await sleep(Math.round(args.seconds * 1000), null, { signal: turn.stopped })
    else if (args.action === 'open_app') request.app = await allowOpening(args.app)
    else if (APP_ACTIONS.includes(action)) await allowTouching(points)

    const sendsEscape = args.action === 'key' && args.key === 'escape'
    if (sendsEscape) await needs.suspendStopKey()
    const reply = await capturing(request).finally(() => sendsEscape && needs.resumeStopKey())
    if (reply.ok !== false) return { ok: true, action, ...look(reply) }

    if (reply.error === 'secure_input') throw new Refusal('secure_input', SECURE_FIELD)
    if (reply.error === 'app_not_found') throw appNotFound('app' in args ? args.app : '')
    if (reply.error === 'screen_recording_denied' || reply.error === 'accessibility_denied') {
      const missing = `macOS Screen Recording and Accessibility must both be allowed for Nuvro. ${LISTED_AS}`
      return refusal(action, new Refusal('permission_missing', missing))
    }
    return { ...failure(action, errorOf(reply)), ...look(reply) }
  }

  /** Answers what to open: the very app that the person agreed to. */
  async function allowOpening(name: string): Promise<string> {
    const reply = await ask({ op: 'resolve_app', app: name })
    if (reply.ok === false || !reply.app) throw appNotFound(name)
    await getConsent([allowedByRules(normalizeApp(reply.app))])
    return textOf(recordOf(reply.app).path) || name
  }

  async function allowTouching(points: Point[]): Promise<void> {
    const targets = (await appsAt(points)).map(allowedByRules)
    if (!(await getConsent(targets))) return

    // The question took the focus, and the screen had a minute to change.
    const { pid } = targets[0]!
    if (pid !== null) await ask({ op: 'activate', pid }).catch(() => {})
    const now = await appsAt(points).catch(() => [])
    const isUnchanged = (target: App, at: number) => sameApp(target, now[at]) && !ruleAgainst(now[at])
    if (!targets.every(isUnchanged))
      throw new Refusal(
        'app_not_allowed',
        'The screen changed while asking. Take a new screenshot and try again.',
      )
  }

  /** A drag touches the app under each of its ends; an action without a point, the one in front. */
  async function appsAt(points: Point[]): Promise<(App | null)[]> {
    const apps = []
    for (const point of points.length > 0 ? points : [{}]) {
      const reply = await probe({ ...point, display_id: turn.view?.display.id })
      if (KEYBOARD_ACTIONS.includes(action) && reply.secure_input === true)
        throw new Refusal('secure_input', `${SECURE_FIELD} Ask the person to type it.`)
      const underPoint = POINTER_ACTIONS.includes(action) ? normalizeApp(reply.app_at) : null
      apps.push(underPoint ?? normalizeApp(reply.frontmost))
    }
    return apps
  }

  function allowedByRules(app: App | null): App {
    if (!app) throw new Refusal('blocked_app', 'Nuvro could not tell which app this would touch.')
    const reason = ruleAgainst(app)
    if (reason) throw new Refusal('blocked_app', reason)
    return app
  }

  function ruleAgainst(app?: App | null): string | null {
    return blockedReason(app, { own: needs.ownApp(), opening: action === 'open_app' })
  }

  /** True when the person had to be asked. */
  async function getConsent(apps: App[]): Promise<boolean> {
    let wasAsked = false
    for (const app of apps) {
      turn.stopped.throwIfAborted()
      const { answer, asked } = await turn.consent(app)
      if (answer === 'deny')
        throw new Refusal('app_not_allowed', `The person did not allow Nuvro to use ${app.name}.`)
      wasAsked ||= asked
    }
    return wasAsked
  }

  /** The model needs to see what it was refused on. */
  async function refuseWithShot(refused: Refusal): Promise<ComputerResult> {
    const reply = await capturing({ op: 'screenshot', settle_ms: 0 }).catch(() => null)
    if (turn.stopped.aborted) return refusal(action, stoppedByPerson())
    return { ...refusal(action, refused), ...(reply && reply.ok !== false && look(reply)) }
  }

  /** The next points of the model are judged against the newest screenshot. */
  function look(reply: Fields) {
    if (reply.display) turn.view = screenView(reply.display, reply.screenshot)
    return turn.view && report(reply, turn.view)
  }

  function capturing(request: HelperRequest): Promise<Fields> {
    return ask({ ...request, capture: captureOptions(needs.captureExcludeWindowIds()) })
  }

  async function probe(place: Fields): Promise<Fields> {
    const reply = await ask({ op: 'probe', ...place })
    if (reply.ok === false) throw new Error(errorOf(reply))
    return reply
  }

  /** After a stop nothing more reaches the helper, and what it still answers is dropped. */
  async function ask(request: HelperRequest): Promise<Fields> {
    turn.stopped.throwIfAborted()
    const reply = await needs.runHelper(request)
    turn.stopped.throwIfAborted()
    if (!isRecord(reply)) throw new Error('computer helper gave no answer')
    return reply
  }
}

const errorOf = (reply: Fields) => textOf(reply.error) || 'computer helper failed'

const appNotFound = (name: string) => new Error(`Could not find an app named "${name}" on this Mac.`)
