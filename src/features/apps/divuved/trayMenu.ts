/** The menu-bar item's title and menu for a state. */
import type { MenuItemConstructorOptions } from '../../../../shell'
import { KINDS, LENGTHS, type SessionPlan } from '../../../lib/apps/divuved/lengths'
import { lastDone, type ReplayState } from '../../../lib/apps/divuved/replay'
import { formatRemaining, formatTotals, KIND_TITLES, sessionName } from '../../../lib/apps/divuved/wording'

export const OPEN_ACCELERATOR = 'Alt+CommandOrControl+9'
export const IDLE_TITLE = '99'

export interface TrayActions {
  open(): void
  start(plan: SessionPlan): unknown
  pause(): unknown
  resume(): unknown
  stop(): unknown
}

export function trayTitle({ current }: ReplayState): string {
  if (!current) return IDLE_TITLE
  const countdown = `${KIND_TITLES[current.kind][0]} ${formatRemaining(current.remainingMs)}`
  return current.pausedAt === undefined ? countdown : `${countdown} paused`
}

export function trayMenu(state: ReplayState, actions: TrayActions): MenuItemConstructorOptions[] {
  const { current, sessions, today } = state
  return [
    {
      label: 'Open Divuved 99',
      accelerator: OPEN_ACCELERATOR,
      registerAccelerator: false,
      click: actions.open,
    },
    ...(current ? sessionItems(current, actions) : startItems(lastDone(sessions), actions)),
    { type: 'separator' },
    { label: `Today: ${formatTotals(today)}`, enabled: false },
  ]
}

function sessionItems(
  { kind, minutes, pausedAt }: NonNullable<ReplayState['current']>,
  actions: TrayActions,
) {
  const isPaused = pausedAt !== undefined
  return [
    { label: `${KIND_TITLES[kind]} · ${minutes} min${isPaused ? ' · paused' : ''}`, enabled: false },
    isPaused ? { label: 'Resume', click: actions.resume } : { label: 'Pause', click: actions.pause },
    { label: 'Stop', click: actions.stop },
  ]
}

const startItems = (last: SessionPlan | null, { start }: TrayActions) => [
  ...(last ? [{ label: `Again: ${sessionName(last)}`, click: () => start(last) }] : []),
  ...KINDS.map(kind => ({
    label: KIND_TITLES[kind],
    submenu: LENGTHS[kind].map(({ minutes, label }) => ({
      label: `${minutes} min  ${label}`,
      click: () => start({ kind, minutes }),
    })),
  })),
]
