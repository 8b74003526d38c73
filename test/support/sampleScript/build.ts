import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { build } from 'esbuild'
import { scripts } from '../../../tools/bundles.mjs'

/** Builds one script like any other, into an application folder that has nothing else. Answers the built file. */
export async function buildScript(appPath: string, source: string): Promise<string> {
  const outdir = join(appPath, 'dist/scripts')
  await build({ ...scripts([source]), outdir })
  await writeFile(join(appPath, 'package.json'), '{ "type": "module" }')
  return join(outdir, `${basename(source, '.ts')}.js`)
}

export const buildSampleScript = (appPath: string) =>
  buildScript(appPath, 'test/support/sampleScript/sample.ts')
