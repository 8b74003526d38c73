import { useEffect } from 'react'
import type { CurrentOperatorProfile } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { Badge, Note, useStatusActions } from '../../settings'
import { SectionLoading } from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { DailyScoreCard } from './DailyScoreCard'
import './operatorProfile.css'
import { formatCount, lifetimeXpDetail, lifetimeXpLabel } from './operatorProfileCards'

const FAILED = 'Could not load your profile. Try again in a moment.'

/** The signed-in person, with what they have achieved in all and today. */
export function OperatorProfileScreen() {
  const { bridge } = useWorkbench()
  const folder = useActiveProject()?.path ?? ''
  const { status: profile, error, setStatus, act } = useStatusActions<CurrentOperatorProfile>()
  useEffect(
    () => void act(() => bridge.getCurrentOperator(folder || null).then(setStatus), FAILED),
    [bridge, folder, act, setStatus],
  )
  if (!profile) return error ? <Note tone="danger">{plainErrorText(error, FAILED)}</Note> : <SectionLoading />

  const { displayName, username, email, credits, careerXp, projectScore } = profile
  const name = displayName || username || email
  const [xpLabel, xpDetail] = [lifetimeXpLabel(careerXp), lifetimeXpDetail(careerXp)]
  return (
    <div className="account-profile">
      <header>
        <span className="account-initial" aria-hidden="true">
          {[...name][0]?.toUpperCase()}
        </span>
        <div>
          <h3>{name}</h3>
          <small>{email}</small>
        </div>
        {credits !== null && <Badge>{formatCount(credits)} credits</Badge>}
      </header>
      <Note tone="warning">
        {profile.error && plainErrorText(profile.error, 'Some of your profile could not be loaded.')}
      </Note>
      <section className="account-card">
        <h4>{xpLabel}</h4>
        {xpDetail !== xpLabel && <small>{xpDetail}</small>}
      </section>
      {projectScore && <DailyScoreCard score={projectScore} folder={folder} />}
    </div>
  )
}
