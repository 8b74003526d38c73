import type { MainBridge } from '../../../bridge/main'
import { recordOf } from '../../lib/base/json/fields'
import type { LocalFleet } from '../../lib/homePlayer/fleet/localFleet'
import type { PageMessage } from '../../lib/security/pages'

export interface LocalFleetFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  fleet: () => Promise<LocalFleet>
}

const UNTRUSTED = 'Untrusted window.'
const UNAVAILABLE =
  'Cloud task service is unavailable. Local results are kept; reconnect to check task status.'

const OPERATIONS = [
  ['registerLocalFleetDevice', 'register'],
  ['listLocalFleetTasks', 'list'],
  ['createLocalFleetTask', 'create'],
  ['runLocalFleetTask', 'run'],
  ['cancelLocalFleetTask', 'cancel'],
  ['reconcileLocalFleetTask', 'reconcile'],
  ['releaseLocalFleetTask', 'release'],
] as const

/** Lends this computer to a business, for its drafting tasks. */
export function localFleetFeature({ bridge, isTrustedSender, fleet }: LocalFleetFeatureNeeds): void {
  for (const [member, operation] of OPERATIONS)
    bridge.handle(member, async (payload, message) => {
      if (!isTrustedSender(message)) return { ok: false, status: 'blocked', error: UNTRUSTED, tasks: [] }
      try {
        return await (await fleet()).tasks[operation](inputOf(payload))
      } catch {
        return { ok: false, status: 'unavailable', error: UNAVAILABLE, tasks: [] }
      }
    })

  bridge.handle('getLocalFleetMembership', async (_, message) => {
    if (!isTrustedSender(message)) return { ok: false, allowed: false, error: UNTRUSTED }
    try {
      return { ok: true, allowed: await (await fleet()).isMember() }
    } catch {
      return { ok: false, allowed: false, error: UNAVAILABLE }
    }
  })
}

/** Both texts keep one character more than allowed, so that a longer one is refused instead of shortened. */
function inputOf(payload: unknown) {
  const { projectId, taskId, title, description } = recordOf(payload)
  const cut = (value: unknown, longest: number) =>
    typeof value === 'string' ? value.slice(0, longest) : undefined
  return {
    projectId: cut(projectId, 200) ?? '',
    taskId: cut(taskId, 100),
    title: cut(title, 201),
    description: cut(description, 16_001),
  }
}
