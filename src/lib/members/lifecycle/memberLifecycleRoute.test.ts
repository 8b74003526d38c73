import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { PageMessage } from '../../security/pages'
import { createMemberLifecycleRoute } from './memberLifecycleRoute'

const message = {} as PageMessage
const root = async (project: unknown) => (typeof project === 'string' ? project : null)

test('a project takes one change of its members at a time, also after one that failed', async () => {
  const route = createMemberLifecycleRoute({ isTrustedSender: () => true, memberProjectRootAsync: root })
  const steps: string[] = []
  const archive = route(message, '/a', async () => {
    steps.push('archive begins')
    await pause(20)
    steps.push('archive ends')
    throw new Error('Invalid member identity')
  })
  const rename = route(message, '/a', project => steps.push(`rename in ${project}`))
  const other = route(message, '/b', project => steps.push(`rename in ${project}`))
  expect(await archive).toEqual({ ok: false, error: 'Invalid member identity' })
  await Promise.all([rename, other])
  expect(steps).toEqual(['archive begins', 'rename in /b', 'archive ends', 'rename in /a'])
})

test.each([
  ['an unknown window', false, '/a', 'Untrusted sender'],
  ['no project', true, undefined, 'Select a local workspace first'],
])('%s changes nobody', async (_, isTrusted, project, error) => {
  const route = createMemberLifecycleRoute({ isTrustedSender: () => isTrusted, memberProjectRootAsync: root })
  expect(await route(message, project, () => 'changed')).toEqual({ ok: false, error })
})
