/**
 * `npm start -- --demo` and `npm run dev -- --demo`: the application with stand-ins for the backend, the command-line
 * tool and the engines. It has a home folder of its own, where somebody has signed in and has chats. Changes there stay
 * until dist/demo/ is deleted.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { importSource } from './importSource.mjs'
import { root } from './root.mjs'
import { DEMO_PROGRAMS, ensurePrograms } from './setUp.mjs'

export async function playDemo() {
  await ensurePrograms(DEMO_PROGRAMS)
  const { startDemo } = await importSource('test/fakes/demo/start.ts')
  // The X server accepts programs that can read this file, and they look for it in the home folder.
  process.env.XAUTHORITY ??= join(homedir(), '.Xauthority')
  for (const place of ['CONFIG', 'DATA', 'CACHE', 'STATE']) delete process.env[`XDG_${place}_HOME`]
  Object.assign(process.env, await startDemo(join(root, 'dist/demo/home')))
}
