// Runs the stand-in backend by hand: `node test/fakes/backend/start.mjs [port]`. To let a request fail, tell it which
// one and how (expired, broken, cut or silent): `curl "<address>/fake/next?route=GET+/api/profile/me&failure=expired"`.
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'

const built = await build({
  entryPoints: [fileURLToPath(new URL('byHand.ts', import.meta.url))],
  bundle: true,
  platform: 'node',
  format: 'esm',
  write: false,
})
await import(`data:text/javascript;base64,${Buffer.from(built.outputFiles[0].contents).toString('base64')}`)
