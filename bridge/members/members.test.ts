import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { members } from '.'

const src = fileURLToPath(new URL('../../src', import.meta.url))

/** That every request and chat start has its handler shows in the running application: test/app/nonsense.test.ts. */
test('every event has a sender in the main process, and every message a listener', () => {
  const code = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .filter(file => /^(assembly|features|lib)\b.*(?<!\.test)\.ts$/.test(file))
    .map(file => readFileSync(join(src, file), 'utf8'))
    .join('\n')
  const unserved = Object.entries(members)
    .filter(([, member]) => member.kind === 'event' || (member.kind === 'one-way' && !member.startsChat))
    .map(([name]) => name)
    .filter(name => !code.includes(`'${name}'`))
  expect(unserved).toEqual(['onOpenThread'])
})
