import { basename } from 'node:path'
import { agentSlugPart, hashString } from '../../../base/process/launchAgent'

/** Under this name the system runs the team hub's loop of a project when the application is closed. */
export const teamHubLaunchAgentLabel = (projectPath: string, launchAgentPrefix: string): string =>
  [
    launchAgentPrefix,
    'team-hub-loop',
    agentSlugPart(basename(projectPath), 'project'),
    hashString(projectPath),
  ].join('.')
