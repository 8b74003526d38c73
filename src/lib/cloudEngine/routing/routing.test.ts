import { expect, test } from 'vitest'
import { nuvro2MaxTurnsForIntent } from './turnIntents'
import { resolveDesktopTurn } from './turnRouting'

test.each([
  ['what files do we have?', 'inventory'],
  ['show me all files in this repo', 'inventory'],
  ['Read src/a.ts\r\n --- \r\nWhat files do we have?', 'inventory'],
  ['Read src/a.ts\n----\nwhat files do we have?', 'workspace'],
  ['list files in server.py', 'workspace'],
  ['which files are under scripts', 'workspace'],
  [`what files do we have${' really'.repeat(12)}`, 'chat'],
  ["don't use files, what files do you have", 'chat'],
  ['show\nfiles', 'chat'],
  ['fix the router', 'workspace'],
  ['whats new', 'workspace'],
  ['nuvro cli list tasks', 'cli'],
  ['which project tasks does the local one have', 'cli'],
  ['a prefix for the profile', 'chat'],
  ['', 'chat'],
])('%j is about: %s', (message, expected) => {
  const { fileInventory, nuvroCliIntent, workspaceIntent } = resolveDesktopTurn({ message })
  const about = fileInventory ? 'inventory' : workspaceIntent ? 'workspace' : nuvroCliIntent ? 'cli' : 'chat'
  expect(about).toBe(expected)
})

test.each([
  ['where is the router?', true, 8],
  ['how is auth defined?', true, 8],
  ['where is auth defined? fix it', true, 25],
  ['where is the router?', false, 3],
])('%j with tools %s gets %i steps', (text, hasTools, steps) => {
  const turn = { canSendLocalWorkspace: hasTools, needsConnectionContext: hasTools }
  expect(nuvro2MaxTurnsForIntent(text, turn)).toBe(steps)
})
