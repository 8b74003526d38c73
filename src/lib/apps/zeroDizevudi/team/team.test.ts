import { join } from 'node:path'
import { expect, test } from 'vitest'
import { campaignsAtWork } from '../../../../../test/support/campaignsAtWork'
import { withTeamLine } from './rosterFile'

const SLOW = { timeout: 60_000 }

test.each([
  [undefined, 'codex', '# roster\n\n## team\n- ada: codex\n'],
  ['# Mine\n- ada: not the team\n\n', undefined, '# Mine\n- ada: not the team\n'],
  ['## Team\n- ADA : grok\n- bo: x\n', 'codex', '## Team\n- ada: codex\n- bo: x\n'],
  [
    '## team\n- bo: x\n\n## jobs\n- ada: y\n',
    'codex',
    '## team\n- bo: x\n- ada: codex\n\n## jobs\n- ada: y\n',
  ],
  ['## team\n- ada: x\n- adam: y\n', undefined, '## team\n- adam: y\n'],
])('the roster %j with ada on %s', (text, value, expected) => {
  expect(withTeamLine(text, 'ada', value)).toBe(expected)
})

test(
  'engines are chosen side by side, and a line that the tool can’t use is taken back alone',
  SLOW,
  async () => {
    const { ask, lay, read } = campaignsAtWork()
    lay()
    expect(await ask('set-member', { member: 'builder', engine: 'grok' })).toEqual({
      ok: false,
      error: 'builder: grok is not signed in.',
    })
    expect(read('nuvro/ROSTER.md')).toBeUndefined()

    const answers = await Promise.all([
      ask('set-member', { member: 'builder', engine: 'grok' }),
      ask('set-member', { member: 'scout', engine: 'claude', model: 'claude-opus-5-5' }),
      ask('set-member', { member: 'builder', engine: 'claude', model: 'other' }),
    ])
    expect(answers).toMatchObject([
      { ok: false },
      { ok: true },
      { error: 'That model is not offered by this engine.' },
    ])
    expect(read('nuvro/ROSTER.md')).toBe('# roster\n\n## team\n- scout: Claude, model: claude-opus-5-5\n')
    expect(await ask('roster')).toMatchObject({
      onCampaign: ['builder', 'validator'],
      team: [
        { slug: 'builder', engine: 'claude', set: false, job: 'build' },
        { slug: 'validator', job: 'review' },
        { slug: 'scout', model: 'claude-opus-5-5', set: true },
      ],
    })
    await ask('set-member', { member: 'scout', engine: '' })
    expect(read('nuvro/ROSTER.md')).not.toContain('scout')
    expect(await ask('engines')).toMatchObject({
      engines: [{ id: 'auto' }, { label: 'Claude Code' }, { id: 'codex' }, { id: 'grok' }],
    })
  },
)

test(
  'a teammate answers from the folder, a rule is kept, and a signed-out Claude is no answer',
  SLOW,
  async () => {
    const { ask, lay, read, write, folder, claude } = campaignsAtWork()
    lay({ bet: { text: 'Too dry', wrong_if: 'rain changes nothing' } })
    write(join(folder, 'nuvro/team/builder/MEMBER.md'), 'description: "Digs."\n')
    const history = Array.from({ length: 12 }, (_, at) => ({ who: 'Person', text: `Turn ${at}.` }))
    const rule = 'Always measure twice.'
    expect(await ask('talk', { member: 'builder', message: rule, history })).toEqual({
      ok: true,
      reply: 'Understood.',
      rule,
    })
    const [{ message, cwd } = { message: '', cwd: '' }] = claude.calls()
    expect(cwd).toBe(folder)
    expect(message).toMatch(
      /You lead it\. Your job: Digs\..*Too dry \(disproved if rain changes nothing\).*so far:\nPerson: Turn 4\./s,
    )

    await ask('note', { rule })
    expect(read('nuvro/campaigns/cmp-beans/lessons.md')).toBe(`- ${rule} (one-on-one, 2026-05-01)\n`)
    expect(await ask('talk', { member: 'builder', message: 'is signed out' })).toEqual({
      ok: false,
      error: 'Claude Code could not answer. Check that it is signed in.',
    })
  },
)
