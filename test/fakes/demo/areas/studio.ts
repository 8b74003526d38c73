import { join } from 'node:path'
import { installMusicTools } from '../../studio/musicTools'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay: ({ home }) => installMusicTools(home),
  start: ({ fakes }) => ({ NUVRO_STUDIO_SCRIPT: join(fakes, 'studio/studioLive.py') }),
}
