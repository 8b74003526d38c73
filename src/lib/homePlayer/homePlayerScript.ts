import { join } from 'node:path'
import { firstExistingFileAsync } from '../base/process/findExecutable'

/** The helper program, with `requirements.lock` beside it. Empty when this installation has none. */
export const homePlayerScriptPath = (env: NodeJS.ProcessEnv, appPath: string): Promise<string> =>
  firstExistingFileAsync([
    env.TARQUEN_HOME_PLAYER_SCRIPT ?? '',
    join(appPath, 'resources/home/home_player.py'),
  ])
