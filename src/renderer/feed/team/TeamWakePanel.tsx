/** Who on the team is awake: as small marks in the head, and, opened, as buttons that wake them or put them to rest. */
import { useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { toMemberSlug } from '../../../lib/feed/view/conversation'
import { Button } from '../../ui'
import { Face, Problem } from '../parts'
import { useFeed, useView } from '../sessionContext'
import './team.css'

interface TeamProps {
  workingMembers: ReadonlySet<string>
}

const MOST_WAKING = 3
const MOST_MARKS = 12

export function TeamMarks({ workingMembers }: TeamProps) {
  const { toggleTeam } = useFeed()
  const isOpen = useView(state => state.isTeamOpen)
  const { members } = useTeam(workingMembers)
  if (members.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form
    <div className="feed-team-marks" role="group" aria-label="Team">
      {!isOpen &&
        members.slice(0, MOST_MARKS).map(({ name, label, words, marks }) => (
          <span
            key={name}
            className="feed-member"
            role="img"
            aria-label={`${label}. ${words}`}
            title={`${label}. ${words}`}
            {...marks}
          >
            <Face who={{ name, type: 'agent' }} size={14} />
          </span>
        ))}
      <Button look="quiet" aria-keyshortcuts="t" aria-expanded={isOpen} onClick={toggleTeam}>
        {isOpen ? 'Hide' : 'Team'}
      </Button>
    </div>
  )
}

/** A team that is all asleep is introduced, with roles; otherwise a row of chips will do. */
export function TeamWakePanel({ workingMembers }: TeamProps) {
  const { team } = useFeed()
  const { members, waitsForGoal, error } = useTeam(workingMembers)
  const [mode] = useState(members.some(({ on }) => on) ? 'row' : 'grid')
  if (members.length === 0) return null
  const wakeSet = members.some(({ on }) => on) ? [] : members.slice(0, MOST_WAKING).map(({ name }) => name)
  return (
    <section className="feed-team" aria-label="Team" data-mode={mode}>
      {members.map(({ name, label, role, on, words, marks }) => (
        <button
          key={name}
          type="button"
          className="feed-member"
          aria-pressed={on}
          aria-description={words}
          title={role ? `${words}. ${role}` : words}
          {...marks}
          onClick={() => (on ? team.setOn(name, false) : team.wake([name]))}
        >
          <Face who={{ name, type: 'agent' }} size={mode === 'row' ? 22 : 40} />
          <strong>{label}</strong>
          <small aria-hidden={mode === 'row'}>{(mode === 'grid' && !on && role) || words}</small>
        </button>
      ))}
      {mode === 'grid' && wakeSet.length > 0 && (
        <Button look="primary" onClick={() => team.wake(wakeSet)}>
          {wakeSet.length === MOST_WAKING ? 'Wake three' : 'Wake the team'}
        </Button>
      )}
      {waitsForGoal && <p className="feed-note">Waiting for a goal</p>}
      <Problem>{error}</Problem>
    </section>
  )
}

function useTeam(workingMembers: ReadonlySet<string>) {
  const { team, rounds } = useFeed()
  const { members: listed, waking, error } = useStore(team.state)
  const thinking = useStore(rounds.state, round => round.thinking)
  const goalSet = useView(({ theme }) => Boolean(theme?.text))
  const stirring = [...new Set([...Object.keys(waking), ...thinking])].slice(0, MOST_WAKING)
  const members = (listed ?? []).map(({ name, role, on }) => {
    const state =
      stirring.includes(name) && (goalSet || thinking.has(name)) ? 'waking' : on ? 'awake' : 'resting'
    const isWorking = workingMembers.has(toMemberSlug(name))
    const words = thinking.has(name) ? 'Thinking' : isWorking ? 'Working' : capitalizeLabel(state)
    const marks = { 'data-member': name, 'data-on': on, 'data-working': isWorking, 'data-state': state }
    return { name, label: capitalizeLabel(name), role, on, words, marks }
  })
  const waitsForGoal =
    !goalSet && thinking.size === 0 && (stirring.length > 0 || members.some(({ on }) => on))
  return { members, waitsForGoal, error }
}
