import { existsSync, readFileSync, symlinkSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { desksAtWork, room, said } from '../../../../test/support/desksAtWork'
import type { Project } from '../../../types'
import type { OneShotTurn } from '../../cloudEngine/oneShotTurn'
import { createDreamTurn } from './dreamTurn'
import { createMemberDream } from './memberDream'
import { createRecentChatReader } from './recentChat'

type Answer = Awaited<ReturnType<OneShotTurn>>

const answered = (text: string | null, receipt = {}): Answer => ({ text, receipt, completed: true })

function dreamer(files: Record<string, string> = {}) {
  const { root, own, threads } = desksAtWork()
  writeTree(own(''), { 'MEMBER.md': '# Scout', ...files })
  const clock = { now: 0 }
  const cloud = vi.fn<OneShotTurn>(async () => answered('Keep it.', { billing: { credits_charged: 2 } }))
  const readProjectsAsync = async () => [{ id: 'p1', kind: 'local', path: root } as Project]
  const dream = createMemberDream({
    recentChat: createRecentChatReader({ readProjectsAsync, threads }),
    turn: createDreamTurn(cloud),
    now: () => clock.now,
  })
  return {
    own,
    threads,
    clock,
    cloud,
    prepare: (slug = 'scout') => dream.prepare(root, slug),
    review: (previewId: string, more = {}, slug = 'scout') =>
      dream.review(root, slug, { previewId, selectedSources: ['MEMBER.md'], approved: true, ...more }),
  }
}

test('the person sees the newest of the memory, and only what they picked is sent, once', async () => {
  const logs = ['2026-01-01', '2026-01-02', '2026-01-03', 'notes'].map(name => [`logs/${name}.md`, name])
  const scout = dreamer({ 'MEMBER.md': 'm'.repeat(5000), 'lessons.md': ' \n', ...Object.fromEntries(logs) })
  await scout.threads.writeThread(
    room([said('a secret'), said('half', { role: 'assistant', pending: true })]),
  )
  const { id, sources } = await scout.prepare()
  expect(sources.map(source => [source.id, source.text])).toEqual([
    ['MEMBER.md', 'm'.repeat(3000)],
    ['logs/2026-01-03.md', '2026-01-03'],
    ['logs/2026-01-02.md', '2026-01-02'],
    ['recent-chat', 'user: a secret'],
  ])

  await expect(scout.review(id, { approved: 'true' })).rejects.toThrow('Approve the selected sources')
  await expect(scout.review(id, {}, 'other')).rejects.toThrow('Preview does not match this teammate')
  for (const selectedSources of [[], ['MEMBER.md', '../x']])
    await expect(scout.review(id, { selectedSources })).rejects.toThrow('Select valid memory sources first')
  const first = scout.review(id)
  await expect(scout.review(id)).rejects.toThrow('This preview has already been sent')

  expect(await first).toMatchObject({ proposal: 'Keep it.', credits: 2, mode: 'proposal-only' })
  expect(JSON.parse(readFileSync(scout.own(`reflections/${id}.json`), 'utf8'))).toEqual(await first)
  expect(scout.cloud.mock.calls).toMatchObject([[expect.not.stringContaining('a secret'), { retries: 0 }]])
})

test.each<[Answer, string]>([
  [null, 'Sign in to use Nuvro 2.5 for Dream'],
  [answered(null), 'The review did not finish. Your memory is unchanged'],
  [answered('Half of', { status: 'timeout', error: 'Too slow' }), 'Too slow'],
])('a turn that ends with %j spends the preview and writes nothing', async (answer, error) => {
  const scout = dreamer()
  scout.cloud.mockResolvedValue(answer)
  const { id } = await scout.prepare()
  await expect(scout.review(id)).rejects.toThrow(error)
  await expect(scout.review(id)).rejects.toThrow('already been sent')
  expect(existsSync(scout.own('reflections'))).toBe(false)
})

test('previews are few, and last a quarter of an hour', async () => {
  const scout = dreamer()
  const { id } = await scout.prepare()
  for (let open = 1; open < 40; open++) await scout.prepare()
  await expect(scout.prepare()).rejects.toThrow('Close old previews')
  scout.clock.now = 900_001
  await expect(scout.review(id)).rejects.toThrow('Preview expired')
  await scout.review((await scout.prepare()).id)
})

test.each([
  ['lessons.md', 'scout', 'Memory sources must not be links'],
  ['logs', 'scout', 'Memory logs must not be links'],
  ['reflections', 'scout', 'Reflection folder must not be a link'],
  ['../twin', 'twin', 'Teammate folder must stay inside the workspace without links'],
  ['../Twin', 'Twin', 'Invalid teammate identity'],
])('a link at %s is not followed', async (link, slug, refusal) => {
  const scout = dreamer()
  symlinkSync(scout.own(''), scout.own(link))
  await expect(scout.prepare(slug).then(({ id }) => scout.review(id))).rejects.toThrow(refusal)
})
