import { createGit } from '../../lib/base/process/git'
import { createScorecards, type Scorecards } from '../../lib/pains/scorecard/operatorScorecard'
import type { Areas } from '..'

export function assembleScorecards({ application, launch }: Areas): Scorecards {
  const { home, dataFolder, env } = launch
  return createScorecards({ git: createGit(application.agentPathEnv), home, dataFolder, env })
}
