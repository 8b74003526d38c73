import { basename } from 'node:path'
import { agentSlugPart, hashString } from '../../../base/process/launchAgent'

/** The name of the launch agent that runs a project's loop when the application is closed. */
export const teamHubLaunchAgentLabel = (projectPath: string, launchAgentPrefix: string): string =>
  [
    launchAgentPrefix,
    'team-hub-loop',
    agentSlugPart(basename(projectPath), 'project'),
    hashString(projectPath),
  ].join('.')
