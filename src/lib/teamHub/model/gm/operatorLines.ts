/** The operator's own card. A number that isn't known yet reads "pending", never 0. */
import type { CareerXpProfile, CurrentOperatorProfile } from '../../../../types'
import { numberOf } from '../../../base/json/fields'
import type { TeamHubGmMode } from '../types'

type Profile = CurrentOperatorProfile | null | undefined

export function operatorLines(
  profile: Profile,
  defaultPlayerName = 'Operator',
): Pick<TeamHubGmMode, 'ownerLine' | 'xpCardLine'> {
  const score = numberOf(profile?.projectScore?.score)
  const ovr = `OVR ${formatGmNumber(score)}`
  const form = `Current Form ${profile?.projectScore?.label || (score === null ? 'not synced' : `${score} form`)}`
  const xp = gmModeLifetimeXpLine(profile?.careerXp)
  return {
    ownerLine: `${operatorDisplayName(profile) || defaultPlayerName} ${ovr} · ${xp} · ${form}`,
    xpCardLine: `${xp} · ${form} · ${ovr}`,
  }
}

function operatorDisplayName(profile: Profile): string {
  const name = profile?.displayName || profile?.accountName || profile?.username || profile?.email || ''
  return name.split('@')[0]!.trim()
}

function gmModeLifetimeXpLine(careerXp?: CareerXpProfile | null): string {
  const total = `Lifetime XP ${formatGmNumber(careerXp?.totalXp)}`
  const progress = careerXp?.nextLevelProgress ?? {}
  const level = progress.level ?? careerXp?.level
  const nextLevel = progress.nextLevel ?? (level && level + 1)
  if (nextLevel && Number.isFinite(progress.currentXp) && Number.isFinite(progress.requiredXp)) {
    const step = level
      ? `Level ${formatGmNumber(level)} -> ${formatGmNumber(nextLevel)}`
      : `Toward Level ${formatGmNumber(nextLevel)}`
    return `${total} · ${step}: ${formatGmNumber(progress.currentXp)}/${formatGmNumber(progress.requiredXp)}`
  }
  return level ? `${total} · Level ${formatGmNumber(level)}` : total
}

function formatGmNumber(value: unknown): string {
  const number = numberOf(value)
  return number === null ? 'pending' : String(Math.round(number))
}
