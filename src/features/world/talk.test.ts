import { expect, test } from 'vitest'
import { ADA, worldAtWork } from '../../../test/support/worldAtWork'
import type { WorldTalkEvent } from '../../types'

const conversationId = `world_${'a'.repeat(32)}`
const PATIENT = { timeout: 20_000 }

function talking() {
  const world = worldAtWork()
  const events: WorldTalkEvent[] = []
  world.tarquen.onWorldTalkEvent(event => void events.push(event))
  return {
    ...world,
    events,
    say: (message: string, change = {}) =>
      world.tarquen.worldTalkStart({
        requestId: 'r1',
        conversationId,
        projectId: 'garden',
        member: ADA,
        message,
        ...change,
      }),
    hears: (event: Partial<WorldTalkEvent>) => expect.poll(() => events.at(-1), PATIENT).toMatchObject(event),
    saved: () => world.threads.readThreadAsync('garden', conversationId),
  }
}

test('a reply streams, without the account’s key, and is saved as the teammate’s own conversation', async () => {
  const { project, say, hears, events, saved } = talking()
  expect(await say('  ')).toEqual({ ok: false, error: 'Could not start this conversation.' })
  expect(await say(' Hello ')).toEqual({ ok: true })
  await hears({ type: 'done', envKeys: ['HOME', 'PATH'] })
  expect(events.map(({ type }) => type)).toEqual(['init', 'delta', 'done'])
  expect(await saved()).toMatchObject({
    title: 'World',
    nuvroContext: { teamMember: 'ada' },
    messages: [
      { role: 'user', text: 'Hello' },
      { role: 'assistant', text: 'You said: Hello' },
    ],
  })

  project.write({ 'nuvro/team/basil/MEMBER.md': '---\nname: Basil\nrole: Notes\n---\n' })
  await say('Hello', { member: { slug: 'basil', name: 'Basil', role: 'Notes' } })
  await hears({ error: 'This conversation belongs to another teammate.' })
})

test.each(['cancelled', 'left'])(
  'a talk that is %s ends its program, and says and saves nothing',
  async how => {
    const { tarquen, bind, say, hears, events, saved } = talking()
    await say('works on')
    await hears({ type: 'delta' })
    expect(await say('Hello')).toEqual({ ok: false, error: 'Wait for the current reply.' })
    if (how === 'left') bind('garden')
    else expect(await tarquen.worldTalkCancel('r1')).toBe(true)
    const heard = events.length
    await expect.poll(() => say('crashes', { requestId: 'r2' }), PATIENT).toEqual({ ok: true })
    await hears({ error: 'Claude could not complete this reply.' })
    expect(events.slice(heard).map(({ requestId }) => requestId)).toEqual(['r2'])
    expect(await saved()).toBeNull()
  },
)
