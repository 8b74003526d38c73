/** `npm start`: sets up what is missing, then becomes the application's main process. */
import { setUp } from './setUp.mjs'

await setUp()
await import(new URL('../dist/main.js', import.meta.url).href)
