/** The folder for the model: the model hub's standard cache, which other programs share. */
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Installation } from '../helper/launchPlans'

export const modelCacheRoot = ({ HF_HUB_CACHE, HF_HOME }: NodeJS.ProcessEnv, home: string): string =>
  HF_HUB_CACHE || join(HF_HOME || join(home, '.cache', 'huggingface'), 'hub')

export const modelCacheDir = (model: string, env: NodeJS.ProcessEnv): string =>
  join(modelCacheRoot(env, env.HOME || homedir()), `models--${model.replaceAll('/', '--')}`)

export const snapshotDir = ({ model, env, revision }: Installation): string =>
  join(modelCacheDir(model, env), 'snapshots', revision)

export async function modelOnDisk(installation: Installation): Promise<boolean> {
  try {
    const files = await readdir(snapshotDir(installation))
    const blobs = await readdir(join(modelCacheDir(installation.model, installation.env), 'blobs'))
    return (
      files.includes('config.json') &&
      files.includes('tokenizer.json') &&
      files.some(name => name.endsWith('.safetensors')) &&
      !blobs.some(name => name.endsWith('.incomplete'))
    )
  } catch {
    return false
  }
}
