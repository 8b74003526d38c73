import { expect, test } from 'vitest'
import { nodeScriptLaunch } from './nodeScriptLaunch'

const app = { nodeBin: '/found/node', appExecutable: '/app/nuvro', insideApp: true }

test.each([
  ['a packed script', '/app/resources/app.asar/scripts/run.js', app, '/app/nuvro'],
  ['an unpacked script', '/app/resources/app.asar.unpacked/scripts/run.js', app, '/found/node'],
  [
    'a script that starts a packed script',
    '/app/app.asar/run.js',
    { ...app, insideApp: false },
    '/found/node',
  ],
  ['no runtime found', '/src/scripts/run.js', {}, 'node'],
])('%s', (_, path, options, command) => {
  const viaApp = command === app.appExecutable
  const env = viaApp ? { ELECTRON_RUN_AS_NODE: '1' } : {}
  expect(nodeScriptLaunch(path, options)).toEqual({ command, env, viaApp })
})
