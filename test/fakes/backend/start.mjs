// Runs the stand-in backend by hand: `node test/fakes/backend/start.mjs [port]`. To let a request fail, tell it which
// one and how (expired, broken, cut or silent): `curl "<address>/fake/next?route=GET+/api/profile/me&failure=expired"`.
import { importSource } from '../../../tools/importSource.mjs'

await importSource('test/fakes/backend/byHand.ts')
