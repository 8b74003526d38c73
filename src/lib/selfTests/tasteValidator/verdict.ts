/** Turns the checks of a composition into its score. */
import { sum } from '../../base/statistics'
import { tally } from '../frame/check'
import { failedScriptCheck, type Inspection, screenshotCheck } from '../frame/inspect'
import type { Screenshot } from '../frame/screenshot'
import type { BlankPage, Composition } from './composition'
import {
  combinedText,
  type DesignCheck,
  designChecks,
  measuredRects,
  renderedBodyCheck,
  weighed,
} from './designChecks'

const PASSING_SCORE = 82
const BLANK = 'desktop surface is blank or nearly blank'

/** The checks of the tasks belong to none of these. */
const DIMENSIONS = [
  { id: 'render', label: 'Render', checkIds: /^(rendered-body|thread-hydrated|chrome-actions)$/ },
  {
    id: 'composition',
    label: 'Composition',
    checkIds:
      /^(intelligence-rail|score-first|formula-hidden|manual-context-hidden|learning-replay-visible)$/,
  },
  { id: 'geometry', label: 'Geometry', checkIds: /^(team-screen-.+|top-cluster-compact|button-copy-fits)$/ },
  { id: 'language', label: 'Language', checkIds: /^no-ai-copy$/ },
]

type Seen = Inspection<Composition | BlankPage>

interface PageVerdict {
  checks: DesignCheck[]
  dimensions?: { id: string; label: string; score: number }[]
  recommendations?: string[]
  bodyExcerpt?: string
  rects?: ReturnType<typeof measuredRects>
  error?: string
}

export function tasteVerdict(seen: Seen, screenshot: Screenshot) {
  const { checks: ofPage, dimensions = [], recommendations = [], ...evidence } = judgePage(seen)
  const checks = [...ofPage, weighed('Screenshot has real visual signal', 12, screenshotCheck(screenshot))]
  const { ok, failed, criticalFailed } = tally(checks)
  // A page must reach the score without the screenshot's points.
  const passes = ok && scoreOf(ofPage) >= PASSING_SCORE
  return {
    verdict: {
      ok: passes,
      score: scoreOf(checks),
      failed,
      criticalFailed,
      checks,
      dimensions,
      recommendations,
    },
    evidence,
  }
}

function judgePage({ facts, failure }: Seen): PageVerdict {
  if (failure)
    return {
      checks: [weighed('Renderer inspection ran', 12, failedScriptCheck(failure))],
      error: failure.message,
    }
  if ('blankText' in facts)
    return { checks: [renderedBodyCheck(false, BLANK)], bodyExcerpt: facts.blankText, error: BLANK }

  const checks = designChecks(facts)
  return {
    checks,
    dimensions: DIMENSIONS.map(({ id, label, checkIds }) => {
      const own = checks.filter(check => checkIds.test(check.id))
      return { id, label, score: scoreOf(own.map(check => ({ ...check, weight: 1 }))) }
    }),
    recommendations: checks
      .filter(({ pass }) => !pass)
      .slice(0, 4)
      .map(({ label, detail }) => `${label}: ${detail}`),
    bodyExcerpt: combinedText(facts).slice(0, 2200),
    rects: measuredRects(facts),
  }
}

function scoreOf(checks: DesignCheck[]): number {
  const weightOf = (some: DesignCheck[]) => sum(some.map(({ weight }) => weight))
  return Math.round((weightOf(checks.filter(({ pass }) => pass)) / weightOf(checks)) * 100)
}
