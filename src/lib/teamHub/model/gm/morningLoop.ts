import type { TaskProjectionTask } from '../../../../types'
import { count } from '../../../base/lists'
import { pluralize } from '../../../base/text/pluralize'
import type { TeamHubGmModePlay } from '../types'
import { taskAcceptedAt, taskIsCertifiedReviewCard } from './acceptance'

interface Morning {
  reviewCards: TaskProjectionTask[]
  accepted: TaskProjectionTask[]
  todayXp: number
  nextPlay: TeamHubGmModePlay | null
  movement: string
  now: number
}

/** The operator's daily round: cards are ready to accept, some were accepted today, or neither yet. */
export function gmModeMorningLoopLine({ reviewCards, accepted, todayXp, nextPlay, movement, now }: Morning) {
  const certified = count(reviewCards, taskIsCertifiedReviewCard)
  if (certified) {
    const ready = `${pluralize(certified, 'certified card')} ready`
    return {
      line: ready,
      detail: 'Accept pays XP, then sync the leaderboard.',
      progress: `Morning loop: ${ready} -> Accept pays XP -> sync leaderboard`,
      season: `Review queue: ${pluralize(reviewCards.length, 'card')} waiting on judgment`,
    }
  }

  const [dayStart, dayEnd] = [new Date(now).setHours(0, 0, 0, 0), new Date(now).setHours(24, 0, 0, 0)]
  const acceptedToday = count(
    accepted.map(taskAcceptedAt),
    time => time !== 0 && time >= dayStart && time < dayEnd,
  )
  if (acceptedToday || todayXp > 0) {
    const cards = acceptedToday ? pluralize(acceptedToday, 'accepted card') : 'accepted proof'
    const xp = todayXp > 0 ? `+${todayXp} XP today` : `${acceptedToday} accepted today`
    return {
      line: 'Morning loop closed',
      detail: `${cards} -> ${xp} -> leaderboard synced.`,
      progress: `Morning loop closed: ${cards} -> ${xp} -> leaderboard sync`,
      season: `${movement || xp} · Next play: ${nextPlay?.title ?? 'choose the next proof-backed rep'}`,
    }
  }
  return {
    line: 'Morning loop waiting',
    detail: 'Finish one proof-backed card, then Accept pays XP.',
    progress: '',
    season: '',
  }
}
