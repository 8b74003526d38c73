import { expect, test } from 'vitest'
import { buildCursorEngineReadiness } from './cursorReadiness'

test.each([
  ['a signed-in person', { nuvroSignedIn: true }, '', 'local', true],
  ['a key of their own', { nuvroSignedIn: true, cursorApiKey: 'key' }, 'yes', 'local', false],
  ['the cloud alone', { nuvroSignedIn: true }, 'Off', 'backend', true],
  ['nobody signed in', { cursorApiKey: 'key' }, '', 'signed_out', false],
])('the Cursor engine with %s', (_, facts, local, sdkRuntime, usesBackendKey) => {
  const readiness = buildCursorEngineReadiness({ env: { TARQUEN_CURSOR_LOCAL_SDK: local }, ...facts })
  expect(readiness).toMatchObject({ ok: sdkRuntime !== 'signed_out', sdkRuntime, usesBackendKey })
})
