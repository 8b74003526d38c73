import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { failures } from '../../../../../test/fakes/backend/answers'
import { cursorAtWork } from '../../../../../test/support/cursorAtWork'
import { writeSkill } from '../../../../../test/support/writeSkill'

const EVENTS = 'GET /api/integrations/google-calendar/events'

async function atWork() {
  const lane = await cursorAtWork({ TARQUEN_FAKE_CURSOR_SDK: '1' })
  return {
    ...lane,
    commands: () => lane.tool.calls().map(({ args }) => args.join(' ')),
    async promptFor(message: string) {
      await lane.say(message)
      return String(lane.calls('/local-runs/request').at(-1)?.message)
    },
  }
}

test('a question about tasks gets its hints without any loading, a greeting none', async () => {
  const { promptFor, commands } = await atWork()
  expect(await promptFor('TRQ-42')).toMatch(/^# Nuvro Tool Router\nCLI: .*\n- Tasks: .*\n\n---\n\nTRQ-42$/)
  expect(await promptFor('hello')).toBe('hello')
  expect(commands()).toEqual([])
})

test('skills are listed without the tool, kept for the turn, and read again when a manifest changes', async () => {
  const { home, project, tool, commands, promptFor, listCursorNuvroSkills } = await atWork()
  const inventory = (name: string) => JSON.parse(readFileSync(join(home, '.tarquen', name), 'utf8'))
  writeSkill(join(project, 'nuvro/skills/a'))
  const twin = writeSkill(join(home, '.nuvro/skills/a'))
  writeSkill(join(home, '.codex/skills/b'))
  tool.fail({ 'skill list': 'refuses' })

  const [listed] = await Promise.all([listCursorNuvroSkills(project), listCursorNuvroSkills(project)])
  expect(listed).toMatchObject({
    skills: ['a', 'b'],
    rootCount: 3,
    rawManifestCount: 3,
    duplicateSourceSkillCount: 1,
  })
  expect(inventory('cursor-nuvro-skills.json')).toMatchObject({
    count: 2,
    manifests: [{ otherPaths: [twin] }, {}],
  })
  expect(inventory('cursor-nuvro-skills.compact.json').manifests[0]).not.toHaveProperty('otherPaths')
  expect(await promptFor('/a')).toContain('- Skills now: a, b.\n- Skill search')
  expect(commands()).toEqual(['skill list'])

  tool.fail({})
  for (const name of 'cdef') writeSkill(join(home, '.nuvro/skills', name))
  expect(await promptFor('/a')).toContain(
    'a, b, c, +4 more.\n- Skill inv: `~/.tarquen/cursor-nuvro-skills.compact.json`',
  )
  expect(await promptFor('show me all skills')).not.toContain('Skills now')
  expect((await listCursorNuvroSkills('/no/such/folder')).cwd).toBe(home)
})

test('an inventory that cannot be written is not named', async () => {
  const { home, project, listCursorNuvroSkills } = await atWork()
  mkdirSync(join(home, '.tarquen/cursor-nuvro-skills.compact.json'), { recursive: true })
  expect(await listCursorNuvroSkills(project)).toMatchObject({
    skills: ['review-pr'],
    skillInventoryPath: '',
  })
})

test("the calendar is kept for five minutes, and never shown to another account's turn", async () => {
  const { backend, person, calls, promptFor, telemetry } = await atWork()
  const event = { start: '2026-03-04T09:30:00-08:00', end: '2026-03-04T10:00:00-08:00', summary: 'Planning' }
  const allDay = { start: '2026-03-04', end: '2026-03-05', summary: 'x'.repeat(25), location: 'Greenhouse' }
  const events = [{ ...event, location: 'Room 12' }, allDay, ...Array(7).fill(event)]
  backend.next(EVENTS, { events, errors: [{ account_id: 'a\nb' }, {}] }, failures.broken, { events: [] })

  const prompt = await promptFor('am i free')
  expect(prompt).toContain('- Calendar is incomplete for a b, unknown.')
  expect(prompt).toContain(
    '03-04 09:30-10:00 Planning @ Room 12; 2026-03-04-2026-03-05 xxxxxxxxxxxxxxxxx... @ Green...; 03-04 09:30-10:00 Planning; +6 more.',
  )
  expect(prompt).toContain('- Conn: connected: calendar.')
  expect(await promptFor('is slack connected?')).toContain('- Conn: `nuvro integrations`; connected: Slack.')
  expect(await promptFor('am i free')).toContain('Planning')
  expect(calls(EVENTS)).toHaveLength(1)

  person.session = 'bob'
  expect(await promptFor('am i free')).not.toContain('Cal snap')
  expect(telemetry.map(({ kind }) => kind)).toContain('cursor_calendar_snapshot_failed')
  person.session = 'ann'
  person.minutesLater = 6
  expect(await promptFor('am i free')).toContain('- Cal snap (7d): none.')
})
