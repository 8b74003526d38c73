/** `npm start`: sets up what is missing, then becomes the application's main process. */
import { setUp } from './setUp.mjs'

const isDemo = process.argv.includes('--demo')
// The demo also shows the boards that are switched off.
if (isDemo) process.env.TARQUEN_ALL_SURFACES ??= '1'
await setUp()
if (isDemo) await (await import('./demo.mjs')).playDemo()
await import(new URL('../dist/main.js', import.meta.url).href)
