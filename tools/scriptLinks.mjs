/** Beside each `scripts/<name>.ts` there is a link `scripts/<name>`, with which a shell starts it (script.mjs). */
import { existsSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './root.mjs'

const folder = join(root, 'scripts')

export const scriptNames = () => readdirSync(folder).flatMap(file => /^([^.]+)\.ts$/.exec(file)?.[1] ?? [])

export const unlinkedScripts = () => scriptNames().filter(name => !existsSync(join(folder, name)))

export function linkScripts() {
  for (const name of unlinkedScripts()) symlinkSync('../tools/script.mjs', join(folder, name))
}
