// Loaded before the builder's adapter: the one thing of a sandbox that the adapter can see, a file that may not be read.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { readFileSync } = fs
fs.readFileSync = (file, ...rest) => {
  if (file !== process.env.NUVRO_NATIVE_SANDBOX_CANARY) return readFileSync(file, ...rest)
  throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' })
}
syncBuiltinESMExports()
