/** The criteria for a good composition of the window, and their weights. */
import type { Rect } from '../frame/boxes'
import { type Check, criticalCheck, minorCheck } from '../frame/check'
import type { Composition } from './composition'

export interface DesignCheck extends Check {
  label: string
  weight: number
}

const TOP_BAR_PX = 38
const VOICE_CLEARANCE_PX = 6
const OPERATE_WORDS = /\b(No reviewer|Codex review|Council|15 min|1 hour)\b/i

export const combinedText = ({ brain, team, tasks }: Composition): string =>
  [brain.text, team.text, tasks.text].join(' ')

export const weighed = (label: string, weight: number, check: Check): DesignCheck => ({
  ...check,
  label,
  weight,
  detail: typeof check.detail === 'string' ? check.detail : JSON.stringify(check.detail),
})

export const renderedBodyCheck = (isRendered: boolean, detail: string): DesignCheck =>
  weighed('Rendered body is not blank', 12, criticalCheck('rendered-body', isRendered, detail))

export function designChecks(seen: Composition): DesignCheck[] {
  const text = combinedText(seen)
  return [
    renderedBodyCheck(text.length >= 80, text.slice(0, 180)),
    weighed(
      'Seeded thread hydrated',
      10,
      criticalCheck('thread-hydrated', seen.isChatShown, 'thread title and composer visible'),
    ),
    weighed(
      'Navigation exposes Project Brain, Team, and Tasks',
      8,
      criticalCheck('chrome-actions', seen.hasNavigation, 'primary navigation is reachable'),
    ),
    ...brainChecks(seen, text),
    ...teamChecks(seen, text),
    ...taskChecks(seen),
    ...finishChecks(seen, text),
  ]
}

function brainChecks({ brain }: Composition, text: string): DesignCheck[] {
  const showsReplay = text.includes('Learning replay')
  const isOpen = brain.rect && /Project brain|Score check/i.test(text) && showsReplay
  const leadsWithScore =
    brain.hasDial && text.includes('Score check') && /(Embed|Refresh|Add) Nuvro/.test(text)
  return [
    weighed('Project Brain opens', 12, criticalCheck('intelligence-rail', isOpen, withOrigin(brain.rect))),
    weighed(
      'Score leads before diagnostics',
      8,
      minorCheck('score-first', leadsWithScore, 'score plus two actions visible'),
    ),
    weighed(
      'Formula stays behind disclosure',
      6,
      minorCheck('formula-hidden', brain.formula === 'closed', 'Why this score is collapsed by default'),
    ),
    weighed(
      'Manual context stays secondary',
      5,
      minorCheck(
        'manual-context-hidden',
        brain.manualContext !== 'open',
        'Manual context is collapsed or absent by default',
      ),
    ),
    weighed(
      'Learning replay is visible',
      6,
      minorCheck('learning-replay-visible', showsReplay, 'proof trail has a stable lane'),
    ),
  ]
}

function teamChecks(seen: Composition, text: string): DesignCheck[] {
  const { viewport, sidebarRect, railRect, teamRect, voiceRect } = measuredRects(seen)
  const { hasTable, teamZ, voiceZ } = seen.team
  const onScreen = (id: string, holds: (team: Rect) => unknown, detail: unknown) =>
    criticalCheck(id, teamRect && holds(teamRect), detail)
  const showsMembers = () => text.includes('Team') && (hasTable || /No members yet|Train a member/.test(text))
  const isInside = ({ left, top, right, bottom }: Rect) =>
    left >= 0 && top >= TOP_BAR_PX && right <= viewport.width && bottom <= viewport.height
  const avoidsSidebar = ({ left }: Rect) => sidebarRect && left >= sidebarRect.right - 1
  const avoidsRail = ({ right }: Rect) => !railRect || right <= railRect.left + 1
  const avoidsVoice = (team: Rect) => !voiceRect || !comesWithin(VOICE_CLEARANCE_PX, team, voiceRect)
  return [
    weighed('Team screen opens', 10, onScreen('team-screen-visible', showsMembers, teamRect)),
    weighed(
      'Team screen stays inside viewport',
      8,
      onScreen('team-screen-in-viewport', isInside, { teamRect, viewport }),
    ),
    weighed(
      'Team screen does not cover sidebar',
      8,
      onScreen('team-screen-avoids-sidebar', avoidsSidebar, { teamRect, sidebarRect }),
    ),
    weighed(
      'Team screen does not cover Intelligence rail',
      8,
      onScreen('team-screen-avoids-rail', avoidsRail, { teamRect, railRect }),
    ),
    weighed(
      'Team screen avoids the voice launcher',
      8,
      onScreen('team-screen-avoids-voice', avoidsVoice, { teamRect, voiceRect, teamZ, voiceZ }),
    ),
  ]
}

function taskChecks({ tasks: { text, clicked, mode, laneIds, showsControls } }: Composition): DesignCheck[] {
  const archivedLanes = laneIds.filter(id => id === 'done')
  const isFocused =
    clicked && (mode === 'plan' || mode === 'focus') && laneIds.length <= 3 && archivedLanes.length === 0
  const showsOperateWords = OPERATE_WORDS.test(text)
  const isCollapsed = mode !== null && !showsControls && !showsOperateWords
  return [
    weighed(
      'Tasks opens in Plan mode',
      8,
      criticalCheck('tasks-focus-default', isFocused, { clicked, mode, laneIds, archivedLanes }),
    ),
    weighed(
      'Task operation controls stay collapsed by default',
      6,
      minorCheck('tasks-operate-collapsed', isCollapsed, { showsControls, showsOperateWords }),
    ),
  ]
}

const finishChecks = ({ clusterRect, overflowingButtons }: Composition, text: string): DesignCheck[] => [
  weighed(
    'Top action cluster stays compact',
    5,
    minorCheck('top-cluster-compact', clusterRect && clusterRect.width <= 540, clusterRect),
  ),
  weighed(
    'Button text fits its containers',
    6,
    minorCheck('button-copy-fits', overflowingButtons.length === 0, overflowingButtons.join(', ')),
  ),
  weighed(
    'Visible copy avoids the AI label',
    4,
    minorCheck(
      'no-ai-copy',
      !/\bAI\b|artificial intelligence/i.test(text),
      'uses Intelligence/Nuvro language instead',
    ),
  ),
]

export const measuredRects = ({ viewport, rects, clusterRect }: Composition) => ({
  viewport,
  sidebarRect: withOrigin(rects.sidebarRect),
  railRect: withOrigin(rects.railRect),
  teamRect: withOrigin(rects.teamRect),
  voiceRect: withOrigin(rects.voiceRect),
  clusterRect,
})

const withOrigin = (rect: Rect | null) => rect && { ...rect, x: rect.left, y: rect.top }

const comesWithin = (pixels: number, one: Rect, other: Rect) =>
  other.left < one.right + pixels &&
  other.right > one.left - pixels &&
  other.top < one.bottom + pixels &&
  other.bottom > one.top - pixels
