/** `npm start`: sets up what is missing, then becomes the application's main process. */
import { setUp } from './setUp.mjs'

await setUp()
if (process.argv.includes('--demo')) await (await import('./demo.mjs')).playDemo()
await import(new URL('../dist/main.js', import.meta.url).href)
