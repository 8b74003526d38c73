/**
 * `npm run dev`: the development build. Changes in the page show at once; a change in the main process or the bridge
 * restarts the application. It ends when the last window is closed.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { root } from './root.mjs'
import { setUp } from './setUp.mjs'

await setUp()
if (process.argv.includes('--demo')) await (await import('./demo.mjs')).playDemo()
const esbuild = await import('esbuild')
const vite = await import('vite')
const { bridgeScript, developmentMain, helpers, scripts } = await import('./bundles.mjs')

const pageServer = await vite.createServer({ root })
await pageServer.listen().catch(error => {
  // The port can't be another one, because the pages' content policy names it.
  console.error(
    /already in use/.test(error.message) ? `${error.message}: end the other \`npm run dev\` first.` : error,
  )
  process.exit(1)
})

/** @type {NodeJS.Timeout | undefined} */
let startSoon
let starting = Promise.resolve()
let stop = async () => {}

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => stop().then(() => process.exit()))

// A script is read again each time it runs, so a change needs no restart.
await (await esbuild.context(scripts())).watch()

const bundles = [developmentMain, helpers, bridgeScript]
const standing = new Set()
for (const bundle of bundles) {
  const context = await esbuild.context({
    ...bundle,
    plugins: [
      {
        name: 'start again',
        setup: build => build.onEnd(({ errors }) => built(bundle, errors.length === 0)),
      },
    ],
  })
  await context.watch()
}

/**
 * Restarts the application when all bundles are built, because one change may affect several.
 * @param {object} bundle
 * @param {boolean} stands
 */
function built(bundle, stands) {
  if (stands) standing.add(bundle)
  else standing.delete(bundle)
  clearTimeout(startSoon)
  if (standing.size === bundles.length)
    startSoon = setTimeout(() => {
      starting = starting.then(startAgain)
    }, 50)
}

async function startAgain() {
  await stop()
  const application = spawn(
    process.execPath,
    [join(root, 'dist/main.development.js'), ...process.argv.slice(2)],
    { stdio: 'inherit', env: { ...process.env, TARQUEN_DEV_SERVER_URL: pageServer.resolvedUrls?.local[0] } },
  )
  const ended = once(application, 'exit')
  let wanted = true
  stop = async () => {
    wanted = false
    application.kill()
    await ended
  }
  ended.then(([code]) => {
    if (wanted && code === 0) process.exit()
    if (wanted) console.error(`The application ended with ${code}. It starts again after the next change.`)
  })
}
