import { basename } from 'node:path'

const LONGEST_SLUG = 42

/** Under this name the system runs the team hub's loop of a project when the application is closed. */
export function teamHubLaunchAgentLabel(projectPath: string, launchAgentPrefix: string): string {
  const slug = basename(projectPath)
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, LONGEST_SLUG)
  return [launchAgentPrefix, 'team-hub-loop', slug || 'project', shortHash(projectPath)].join('.')
}

/** Tells folders of the same name apart. Labels of installed services depend on it, so it stays as it is. */
function shortHash(text: string): string {
  let hash = 5381
  for (const character of text) hash = (hash * 33 + character.charCodeAt(0)) >>> 0
  return hash.toString(36).slice(0, 6)
}
