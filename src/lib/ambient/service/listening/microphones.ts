import type { NightModeMic } from '../../../../types'
import { captureIn } from '../children'

export const DEFAULT_MIC = 'default'
export const SYSTEM_DEFAULT_MIC: NightModeMic = { index: DEFAULT_MIC, name: 'System default' }

const LISTING = ['-hide_banner', '-f', 'avfoundation', '-list_devices', 'true', '-i', '']

/** `index` is the listener's number for the device. ffmpeg lists them as an error, and then fails. */
export async function listMicrophones(env: NodeJS.ProcessEnv): Promise<NightModeMic[]> {
  const { stderr } = await captureIn(env)('ffmpeg', LISTING, { timeoutMs: 8000, forceKillAfterMs: 1 })
  const [, audio = ''] = stderr.split(/audio devices:?/i)
  const devices = [...audio.matchAll(/\[(\d+)\][ \t]+(\S.*)/g)]
  return [SYSTEM_DEFAULT_MIC, ...devices.map(([, index, name]) => ({ index: index!, name: name!.trim() }))]
}
