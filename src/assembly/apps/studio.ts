/** Connects the music app to Ableton. */
import { join } from 'node:path'
import { app } from '../../../shell'
import { studioFeature } from '../../features/apps/studio'
import { createStudioBridge } from '../../lib/apps/studio/studioBridge'
import type { Areas } from '..'

export function assembleStudio({ launch, security }: Areas): void {
  const { appPath, env, home } = launch
  studioFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    studio: createStudioBridge({
      home,
      env,
      stateFolder: join(app.getPath('userData'), 'studio'),
      script: env.NUVRO_STUDIO_SCRIPT || join(appPath, 'resources/studio/studioLive.py'),
    }),
  })
}
