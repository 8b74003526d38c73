/** Settings of the installation. They come from the environment, so that they also reach a step's children. */
import { resolve } from 'node:path'
import type { StepRun } from './step'

const [BACKEND_ROOT, BACKEND_REPO] = ['FEEDBACK_BATCH_BACKEND_ROOT', 'FEEDBACK_BATCH_BACKEND_REPO']

export const backendRootOf = ({ given, env, root }: StepRun): string =>
  given.path('--backend-root') ?? resolve(root, setting(env, BACKEND_ROOT))

/** As "owner/name". */
export const backendRepoOf = ({ given, env }: StepRun): string =>
  given.text('--repo') ?? setting(env, BACKEND_REPO)

/** For a job of the system, which inherits no environment. Undefined if nothing is set. */
export function backendEnvironment(env: NodeJS.ProcessEnv): Record<string, string> | undefined {
  const given = [BACKEND_ROOT, BACKEND_REPO].flatMap(name => (env[name] ? [[name, env[name]]] : []))
  return given.length > 0 ? Object.fromEntries(given) : undefined
}

export const areReportsOff = ({ given, env }: StepRun): boolean =>
  given.has('--no-report') ||
  [env.FEEDBACK_BATCH_NO_REPORT, env.TEAM_HUB_RECEIPT_ONLY].some(value => value === '1' || value === 'true')

/** With an empty value, git and gh would use the project's own repository. With this one they fail and say why. */
const setting = (env: NodeJS.ProcessEnv, name: string) => env[name] || `<${name} is not set>`
