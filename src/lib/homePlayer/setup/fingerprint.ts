import { readdir, realpath, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Installation } from '../helper/launchPlans'
import { snapshotDir } from './modelCache'
import { homeRuntimePaths, readMarker } from './runtimeFolder'

/** A text that changes with any file that the model needs. Doesn't read their content, as the weights are 2 GB. */
export async function fingerprintOf(installation: Installation): Promise<string> {
  const { runtimeDir, scriptPath, model, revision } = installation
  const { venv, lockCopy, marker } = homeRuntimePaths(runtimeDir)
  const snapshot = snapshotDir(installation)
  const besideScript = ['model-manifest.json', 'model_integrity.py'].map(name =>
    join(dirname(scriptPath), name),
  )

  const files = await Promise.all((await readdir(snapshot)).sort().map(name => stampOf(join(snapshot, name))))
  const metadata = Object.fromEntries(
    await Promise.all(
      [lockCopy, marker, scriptPath, ...besideScript].map(async path => [
        path,
        await stampOf(path).catch(() => null),
      ]),
    ),
  )
  const { lock, python } = await readMarker(runtimeDir)
  return JSON.stringify({
    model,
    ref: revision,
    files,
    runtimePath: await realpath(venv),
    metadata,
    lock,
    python,
  })
}

async function stampOf(path: string): Promise<string[]> {
  const { size, ino, mtimeNs, ctimeNs } = await stat(path, { bigint: true })
  return [size, ino, mtimeNs, ctimeNs].map(String)
}
