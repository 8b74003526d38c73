/**
 * Who may use the computer, for how long, and how that is stopped. One turn at a time holds it, from its first call to
 * its end. Whatever touches the system is handed in.
 */

import type { ComputerUseStatus } from '../../types'
import { ignoreFailure } from '../base/async/outcomes'
import { within } from '../base/async/within'
import { LISTED_AS } from '../security/privacyPanes'
import type { AppName } from './apps/app'
import { type ConsentAnswer, type ConsentQuestion, createTurnConsent } from './apps/consent'
import { type ComputerResult, failure, Refusal, refusal, stoppedByPerson } from './call/results'
import { type ActionNeeds, runAction, type TurnAtScreen } from './call/runAction'
import { actionNameOf, validateArgs } from './call/validateArgs'
import type { Permissions } from './macAccess'
import { type ChangeSettings, normalizeSettings, type SettingsStore } from './settings'

const MAX_ACTIONS_PER_TURN = 40
const STOP_GRACE_MS = 2000
const REMEMBERED_TURNS = 200

export type StopReason = 'stop_button' | 'esc' | 'renderer' | 'disabled' | 'user'

export interface ComputerUseNeeds extends ActionNeeds {
  store: SettingsStore
  /** Never fails. */
  getPermissions(): Promise<Permissions>
  /** The question goes away with its turn. */
  askAppPermission(question: ConsentQuestion, withdrawn: AbortSignal): Promise<ConsentAnswer>
  /** The turn's first action waits for what this promises. */
  onActiveChange(active: boolean, status: ComputerUseStatus): unknown
  onStop(requestId: string, reason: StopReason): unknown
}

interface Session extends TurnAtScreen {
  requestId: string
  count: number
  abort(): void
  /** The latest action. Each waits for the one before: there is one pointer, and one question at a time. */
  inflight: Promise<unknown>
}

export function createComputerUse(needs: ComputerUseNeeds) {
  const { store } = needs
  let settings = normalizeSettings({})
  const loaded = store.load().then(stored => {
    settings = stored
  })
  let permissions: Permissions = { screenRecording: 'not-determined', accessibility: false }
  let session: Session | undefined
  /** A call that is relayed late must not take the computer again. */
  const endedTurns = new Set<string>()

  /** Never fails. */
  async function execute(raw: unknown, { requestId = 'default' } = {}): Promise<ComputerResult> {
    const action = actionNameOf(raw)
    const hindrance = await findHindrance()
    // Nothing is awaited from here to the count, so calls that overlap can't overdraw it.
    if (hindrance) return refusal(action, hindrance)
    if (endedTurns.has(requestId)) return refusal(action, stoppedByPerson())
    if (session && session.requestId !== requestId)
      return failure(action, 'Another chat is using the computer right now. Try again when it finishes.')

    const turn = session ?? begin(requestId)
    if (turn.stopped.aborted) return refusal(action, stoppedByPerson())
    const call = validateArgs(raw)
    if (!call.ok) return call
    if (turn.count >= MAX_ACTIONS_PER_TURN)
      return failure(
        action,
        `action_limit: this turn already used its ${MAX_ACTIONS_PER_TURN} computer actions. Finish up and tell the person where things stand.`,
      )
    turn.count++
    const result = turn.inflight.then(() => runAction(call.args, turn, needs))
    turn.inflight = result
    return result
  }

  async function findHindrance(): Promise<Refusal | undefined> {
    await loaded
    if (settings.enabled) permissions = await needs.getPermissions()
    if (!settings.enabled)
      return new Refusal(
        'computer_use_off',
        'Computer use is off. The person can turn it on in Settings > Computer use.',
      )
    if (permissions.screenRecording !== 'granted' || !permissions.accessibility)
      return new Refusal(
        'permission_missing',
        `macOS Screen Recording and Accessibility must both be allowed for Nuvro in System Settings. ${LISTED_AS}`,
      )
  }

  function begin(requestId: string): Session {
    const stopping = new AbortController()
    session = {
      requestId,
      count: 0,
      stopped: stopping.signal,
      abort: () => stopping.abort(),
      inflight: Promise.resolve(),
      consent: createTurnConsent({
        ask: question => needs.askAppPermission(question, stopping.signal),
        alwaysAllowedApps: () => settings.alwaysAllowedApps,
        allowAlways: app => changeAllowedApps(apps => [...apps, app]),
      }),
    }
    session.inflight = ignoreFailure(() => needs.onActiveChange(true, knownStatus()))
    return session
  }

  /** True when the turn held the computer. */
  function endTurn(requestId: string): boolean {
    endedTurns.add(requestId)
    if (endedTurns.size > REMEMBERED_TURNS) endedTurns.delete([...endedTurns][0]!)
    if (session?.requestId !== requestId) return false
    session.abort()
    session = undefined
    void ignoreFailure(() => needs.onActiveChange(false, knownStatus()))
    return true
  }

  async function stop(reason: StopReason = 'user') {
    if (!session) return { ok: true, stopped: false } as const
    const { requestId, inflight, stopped } = session
    // Escape and the button, or a key that repeats, are one stop.
    const isFirst = !stopped.aborted
    session.abort()
    await within(STOP_GRACE_MS, inflight)
    if (isFirst) void ignoreFailure(() => needs.onStop(requestId, reason))
    endTurn(requestId)
    return { ok: true, stopped: true, requestId } as const
  }

  /** Holds for this run even when it can't be saved. */
  function change(work: ChangeSettings): Promise<unknown> {
    settings = work(settings)
    return store.change(work)
  }

  const changeAllowedApps = (work: (apps: AppName[]) => AppName[]) =>
    change(now => normalizeSettings({ ...now, alwaysAllowedApps: work(now.alwaysAllowedApps) }))

  async function getStatus(): Promise<ComputerUseStatus> {
    await loaded
    permissions = await needs.getPermissions()
    return knownStatus()
  }

  const knownStatus = (): ComputerUseStatus => ({
    enabled: settings.enabled,
    ...permissions,
    allowedApps: settings.alwaysAllowedApps.map(({ name }) => name),
    active: session !== undefined,
  })

  return {
    execute,
    endTurn,
    stop,
    getStatus,
    activeRequestId: () => session?.requestId ?? null,

    /** From these the cloud engine knows whether it has the tool, or which setting to name to the person. */
    async turnFields() {
      const hindrance = await findHindrance()
      if (!hindrance) return { computer_use: true } as const
      return { computer_use_setup: settings.enabled ? 'needs_permission' : 'off' } as const
    },

    async setEnabled(enabled: boolean): Promise<ComputerUseStatus> {
      await loaded
      await change(now => ({ ...now, enabled }))
      if (!enabled) await stop('disabled')
      return getStatus()
    },

    /** By its name or its bundle id. */
    async removeAllowedApp(name: string): Promise<ComputerUseStatus> {
      await loaded
      const wanted = name.trim().toLowerCase()
      const isWanted = (app: AppName) => [app.name, app.bundleId].some(text => text.toLowerCase() === wanted)
      if (wanted && settings.alwaysAllowedApps.some(isWanted))
        await changeAllowedApps(apps => apps.filter(app => !isWanted(app)))
      return getStatus()
    },
  }
}
