import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { type BuildResult, build } from 'esbuild'
import { scripts } from '../../../tools/bundles.mjs'

/** By the script's source: the tests of a file share each build. */
const builds = new Map<string, Promise<BuildResult<{ write: false }>>>()

/** Builds one script like any other, into an application folder that has nothing else. Answers the built file. */
export async function buildScript(appPath: string, source: string): Promise<string> {
  if (!builds.has(source)) builds.set(source, build({ ...scripts([source]), write: false }))
  const { outputFiles } = await builds.get(source)!
  const outdir = join(appPath, 'dist/scripts')
  await mkdir(outdir, { recursive: true })
  for (const { path, contents } of outputFiles) await writeFile(join(outdir, basename(path)), contents)
  await writeFile(join(appPath, 'package.json'), '{ "type": "module" }')
  return join(outdir, `${basename(source, '.ts')}.js`)
}

export const buildSampleScript = (appPath: string) =>
  buildScript(appPath, 'test/support/sampleScript/sample.ts')
