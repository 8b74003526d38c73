import { type FormEvent, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { THEME_MAX } from '../../../lib/feed/view/records'
import { Button, TextField } from '../../ui'
import { FeedOrb, Problem, prefersReducedMotion } from '../parts'
import { useFeed } from '../sessionContext'
import { launchBurst } from './launchBurst'

/** In place of the feed, in a project that has no members yet. */
export function StartTeam({ title }: { title: string }) {
  const { team, client, startTeam } = useFeed()
  const { isStarting, error } = useStore(team.state)
  const [goal, setGoal] = useState('')
  const [takesGoal, setTakesGoal] = useState(false)
  const [isFlying, setIsFlying] = useState(false)
  const orb = useRef<HTMLDivElement>(null)
  useEffect(
    () => void client.abilities().then(result => setTakesGoal(result.ok && result.data.startGoal)),
    [client],
  )
  const isBusy = isStarting || isFlying

  async function start(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (isBusy) return
    setIsFlying(true)
    await startTeam(false, goal.trim(), prefersReducedMotion() ? undefined : launchBurst(orb.current!))
    setIsFlying(false)
  }

  return (
    <form className="feed-middle" onSubmit={start}>
      <div ref={orb}>
        <FeedOrb size={96} resting={!isBusy} />
      </div>
      <strong>{title} has no team yet</strong>
      <p>
        A first few teammates look through the project and leave you cards. Nothing is done before you approve
        it.
      </p>
      {takesGoal && (
        <TextField
          label="Goal"
          hidesLabel
          placeholder="A goal, if you have one"
          maxLength={THEME_MAX}
          value={goal}
          onChange={({ target }) => setGoal(target.value)}
        />
      )}
      <Button type="submit" look="primary" size="large" busy={isBusy} busyLabel="Starting…">
        Start the team
      </Button>
      <Problem>{error}</Problem>
    </form>
  )
}
