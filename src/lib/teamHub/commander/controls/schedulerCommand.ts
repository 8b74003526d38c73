import { shellQuote } from '../../../base/text/shellQuote'

const FLAGS = { install: '--install --execute --confirm-autonomy-policy', load: '--load' }

/** The shell command for the application's folder, for a person who won't approve the step here. */
export const schedulerCommand = (step: keyof typeof FLAGS, projectPath: string): string =>
  `scripts/team-hub-loop-launch-agent --project ${shellQuote(projectPath)} ${FLAGS[step]}`
