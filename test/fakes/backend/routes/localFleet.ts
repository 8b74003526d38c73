/** A workspace's devices, the draft tasks offered to them, and their leases. Repeated requests change nothing. */
import { randomUUID } from 'node:crypto'
import { canonicalResultHash } from '../../../../src/lib/homePlayer/fleet/canonicalHash'
import { refuse } from '../answers'
import type { FakeComputers } from '../cloudComputers'
import type { Answer, RoutedCall, Routes } from '../routing'

type Fields = Record<string, unknown>

interface Offer {
  task: Fields
  token?: unknown
  lease?: Fields
}

const base = '/api/business/:business/workspaces/:workspace/local-fleet'
const fleets = new WeakMap<FakeComputers, { devices: Map<unknown, string>; offers: Offer[] }>()

/** A running backend's. Tests may change it. */
export function fleetOf(computers: FakeComputers) {
  const fleet = fleets.get(computers) ?? {
    devices: new Map<unknown, string>(),
    offers: [
      offerOf(
        randomUUID(),
        'Welcome note for new customers',
        'Three warm sentences. Say that we answer within a day.',
      ),
      offerOf(randomUUID(), 'Spring opening hours', 'A short notice: from April we also open on Saturdays.'),
    ],
  }
  fleets.set(computers, fleet)
  return fleet
}

export const routes: Routes = {
  [`POST ${base}/devices`]: ({ body: { device_key, engines }, computers, params }) => {
    const { devices } = fleetOf(computers)
    if (!devices.has(device_key)) devices.set(device_key, randomUUID())
    return { device_id: devices.get(device_key), device_key, workspace_id: params.workspace, engines }
  },
  [`GET ${base}/tasks`]: fromDevice((_, offers, device_id) => ({
    ok: true,
    device_id,
    claimable: offers.map(({ task }) => task).filter(({ state }) => state === 'open'),
  })),
  [`POST ${base}/tasks`]: fromDevice(({ body }, offers) => {
    const known = offers.find(({ task }) => task.task_id === body.task_id)
    if (!known) offers.push(offerOf(body.task_id, body.title, body.description))
    return { ok: true, task: (known ?? offers.at(-1))?.task }
  }),
  [`POST ${base}/tasks/:task/claim`]: aboutTask((offer, { body, headers }) => {
    if (offer.task.state !== 'open') return { ok: false, code: 'already_claimed' }
    offer.task.state = 'claimed'
    offer.token = headers['x-local-fleet-lease-token']
    offer.lease = {
      lease_id: randomUUID(),
      task_id: offer.task.task_id,
      device_id: headers['x-local-fleet-device-id'],
      engine: 'home',
      state: 'active',
      expires_at: inSeconds(body.lease_seconds),
      deadline_at: inSeconds(body.max_seconds),
    }
    return { ok: true, lease: offer.lease, task: offer.task }
  }),
  [`GET ${base}/tasks/:task/status`]: aboutTask((offer, call) => ({
    ok: true,
    token_matches: holds(offer, call),
    lease: offer.lease ?? null,
  })),
  [`POST ${base}/tasks/:task/heartbeat`]: underLease('claimed', body => ({
    expires_at: inSeconds(body.lease_seconds),
  })),
  [`POST ${base}/tasks/:task/release`]: underLease('open', () => ({ state: 'released' })),
  [`POST ${base}/tasks/:task/complete`]: underLease('review', ({ result, outcome }) => ({
    state: 'completed',
    outcome,
    result_hash: canonicalResultHash(result),
  })),
}

function offerOf(task_id: unknown, title: unknown, description: unknown): Offer {
  const local_fleet = { engine: 'home', capability: 'draft', workspace_id: 'acme-main' }
  return {
    task: { task_id, title, description, engine: 'home', needs_approval: false, state: 'open', local_fleet },
  }
}

function fromDevice(answer: (call: RoutedCall, offers: Offer[], deviceId: string) => Answer) {
  return (call: RoutedCall) => {
    const { devices, offers } = fleetOf(call.computers)
    const id = devices.get(call.headers['x-local-fleet-device-key'])
    return id && id === call.headers['x-local-fleet-device-id']
      ? answer(call, offers, id)
      : refuse(403, 'Unknown device')
  }
}

function aboutTask(answer: (offer: Offer, call: RoutedCall) => Answer) {
  return fromDevice((call, offers) => {
    const offer = offers.find(({ task }) => task.task_id === call.params.task)
    if (!offer) return refuse(404, 'No such task')
    if (offer.lease?.state === 'active' && Date.parse(String(offer.lease.expires_at)) <= Date.now()) {
      offer.lease.state = 'expired'
      offer.task.state = 'open'
    }
    return answer(offer, call)
  })
}

function underLease(taskState: string, change: (body: Fields) => Fields) {
  return aboutTask((offer, call) => {
    const { lease } = offer
    if (!holds(offer, call) || lease?.state !== 'active' || lease.lease_id !== call.body.lease_id)
      return { ok: false, code: 'lease_lost' }
    offer.task.state = taskState
    return { ok: true, lease: Object.assign(lease, change(call.body)) }
  })
}

const holds = ({ token }: Offer, { headers }: RoutedCall) =>
  Boolean(token) && token === headers['x-local-fleet-lease-token']

const inSeconds = (seconds: unknown) => new Date(Date.now() + Number(seconds) * 1000).toISOString()
