import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'esbuild'
import { scripts } from '../../../tools/bundles.mjs'

/** Builds it like any script, into an application folder that has nothing else. Answers the built file. */
export async function buildSampleScript(appPath: string): Promise<string> {
  const outdir = join(appPath, 'dist/scripts')
  await build({ ...scripts(['test/support/sampleScript/sample.ts']), outdir })
  await writeFile(join(appPath, 'package.json'), '{ "type": "module" }')
  return join(outdir, 'sample.js')
}
