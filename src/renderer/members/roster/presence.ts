import type { ProjectTeamMember } from '../../../types'

export interface TeammatePresence {
  kind: 'working' | 'resting' | 'waiting' | 'awake' | 'sleeping'
  label: string
  detail: string
}

export const ROLE_IN_SETUP = 'Team member in setup'

type Facts = Pick<ProjectTeamMember, 'role' | 'missionKnown' | 'canExecute' | 'alwaysOn'>

export const isInSetup = ({ role, missionKnown, canExecute }: Facts): boolean =>
  role === ROLE_IN_SETUP || missionKnown === false || canExecute === false

/** `working` says that the window knows of a run of the teammate. */
export function teammatePresence(member: Facts, working: boolean): TeammatePresence {
  const { on, running, pausedReason, lastError } = member.alwaysOn
  if (working || running)
    return { kind: 'working', label: 'Working', detail: 'Making progress on the current work.' }
  if (!on)
    return {
      kind: 'sleeping',
      label: 'Sleeping',
      detail: isInSetup(member)
        ? 'Define their mission and permission to work in a one-on-one first.'
        : 'Background work is off. You can still chat.',
    }
  if (pausedReason?.startsWith('No useful change after'))
    return {
      kind: 'resting',
      label: 'Resting',
      detail: 'No useful progress after recent checks. A new direction can wake them.',
    }
  if (pausedReason) return needsYou('Waiting for an answer or a change before continuing.')
  if (lastError) return needsYou('The work engine could not start. Check its setup before trying again.')
  return { kind: 'awake', label: 'Awake', detail: 'Ready to continue useful work within their mission.' }
}

const needsYou = (detail: string): TeammatePresence => ({ kind: 'waiting', label: 'Needs you', detail })
