import { shellQuote } from '../../../base/text/shellQuote'

const FLAGS = { install: '--install --execute --confirm-autonomy-policy', load: '--load' }

/** What a person can run themselves, in the application's folder, instead of approving the step here. */
export const schedulerCommand = (step: keyof typeof FLAGS, projectPath: string): string =>
  `scripts/team-hub-loop-launch-agent --project ${shellQuote(projectPath)} ${FLAGS[step]}`
