import { detectBoot } from './boot'
import type { Detector } from './detector'
import { detectAcp, detectBrowser, detectRegistry, detectUpdater } from './failedSteps'
import { detectGates } from './gates'
import { detectInbox } from './inbox'
import { detectListener } from './listener'
import { detectMainLoop } from './mainLoop'
import { detectTeamChat } from './teamChat'
import { detectTeamRuns } from './teamRuns'
import { detectTurns } from './turns'
import { detectViewIncidents } from './views'

/** Handoffs are filed and judged by the ids that these assign: a new id for an old pain reopens its fix. */
export const DETECTORS: Detector[] = [
  detectInbox,
  detectBoot,
  detectMainLoop,
  detectTeamChat,
  detectTurns,
  detectAcp,
  detectUpdater,
  detectRegistry,
  detectViewIncidents,
  detectBrowser,
  detectListener,
  detectTeamRuns,
  detectGates,
]
