import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { DESK, desksAtWork, room, said } from '../../../../test/support/desksAtWork'
import { isoFileStamp } from '../../base/text/timeTexts'
import { memberTickReceiptFingerprint } from './evidence'
import { memberTickChatMessage } from './tickLine'

const ran = (fields: object) => ({
  schema: 'nuvro.member_operate.v1',
  status: 'operated',
  agent: { started_at: 'then', command: 'codex' },
  ...fields,
})

test.each([
  [{ useful_change: true, reflection: { summary: 'Fixed the **pump**!' } }, 'Finished: Fixed the pump.'],
  [{ useful_change: true, summary: 'Finished the page' }, 'Finished the page.'],
  [{ reflection: { summary: 'Made a commit' }, summary: 'Fixed the pump' }, 'Fixed the pump.'],
  [{ agent: null, tick: { task_result: { parsed: { summary: 'Sowed 3 rows', rows: 3 } } } }, 'Sowed 3 rows.'],
  [{ ok: false, reason: 'rate_limited' }, 'Stopped: Rate limited.'],
  [{ ok: false, reason: 'Can’t import my_app/a-b.py' }, 'Stopped: Can’t import my_app/a-b.py.'],
  [{ status: 'stopped', reason: 'operator_stopped' }, 'Stopped before finishing.'],
  [{ ask: 'Approve the copy?' }, 'Approve the copy. Needs your call.'],
  [{ useful_change: false, summary: 'Fixed the pump' }, undefined],
  [{ summary: 'Changed 3 files', files_changed: 7 }, undefined],
  [{ summary: 'Checked on billing; nothing new to change yet' }, undefined],
  [{ status: 'skipped', summary: 'Fixed the pump' }, undefined],
  // The latest file still has the engine and the change of the run before.
  [{ ending: 'asleep', status: 'stopped', useful_change: true, summary: 'Stopped early' }, undefined],
  [{ agent: null, executed: 1, receipt_path: 'x', summary: 'Fixed the pump' }, undefined],
])('the receipt %j reads %j', (fields, text) => {
  expect(memberTickChatMessage(ran(fields))?.text).toBe(text)
})

test('a receipt is known again by its identity, else by its evidence', () => {
  const print = (fields: object) => memberTickReceiptFingerprint(ran(fields))
  expect(print({ receipt_path: ' a ', tuskel_event: { id: 'e' }, finished_at: 'T' })).toBe('a|e|T')
  expect(print({ summary: 'one' })).toBe(print({ summary: 'other' }))
  expect(print({ ask: 'Red?' })).not.toBe(print({}))
  expect(print({ agent: null })).toBe('')
})

test('a thing is said once, until the person writes again', async () => {
  const { appendMemberTickReceiptToThread, root, threads, read, texts } = desksAtWork()
  let count = 0
  async function tell(...receipts: object[]) {
    for (const fields of receipts)
      await appendMemberTickReceiptToThread(root, 'scout', ran({ run_id: `r${count++}`, ...fields }))
  }
  const crash = { ok: false, reason: 'crashed' }
  await tell({ ask: 'Pay 5 now (trace id: ab-1)' }, { summary: 'Sowed 2 rows' }, { ask: 'Pay 38 now' })
  await tell({ ok: false, reason: 'timed_out' }, crash, { summary: 'Sowed 3 rows' })
  await tell({ summary: 'Полил грядки' }, { summary: 'Посеял бобы' })
  await threads.writeThread(room([...(await read()).messages, said('and now?')]))
  await tell(crash)
  expect(await texts()).toEqual([
    'Pay 5 now (trace id: ab 1). Needs your call.',
    'Sowed 2 rows.',
    'Stopped: Timed out.',
    'Полил грядки.',
    'Посеял бобы.',
    'and now?',
    'Stopped: Crashed.',
  ])
})

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000)

test.each([
  ['the newest recent run', [7, 1, 3], 5, ['Dug bed 1.']],
  ['the latest file, when it is newer', [5], 8, ['Watered.']],
  ['nothing from before the person’s last words', [3], 2, []],
  ['nothing older than six hours', [7], 8, [], 7],
  ['nothing where the person never wrote', [1], null, []],
])('an opened desk catches up on %s', async (_case, loopHours, wroteHours, rows, latestHours = 4) => {
  const { root, threads, texts, backfillMemberDeskThread } = desksAtWork()
  function write(file: string, content: object) {
    mkdirSync(dirname(join(root, file)), { recursive: true })
    writeFileSync(join(root, file), JSON.stringify(content))
    return file
  }
  const receipt = (hours: number, summary: string) =>
    ran({ summary, finished_at: hoursAgo(hours).toISOString() })
  const tick = (hours: number) =>
    write(`nuvro/runs/tick-${isoFileStamp(hoursAgo(hours))}.json`, receipt(hours, `Dug bed ${hours}`))
  write('.nuvro/state/member-loops/scout.latest.json', receipt(latestHours, 'Watered'))
  write('nuvro/runs/member-loop-scout-2026.json', { tick_receipts: loopHours.map(tick) })
  mkdirSync(join(root, 'nuvro/team/scout-two'))
  write('nuvro/runs/member-loop-scout-two-2026.json', receipt(0.1, 'Somebody else’s work'))
  const first = wroteHours
    ? said('hi', { createdAt: +hoursAgo(wroteHours) })
    : said('hi', { role: 'assistant' })
  await threads.writeThread(room([first]))

  const open = (threadId: string) => backfillMemberDeskThread(root, 'p1', threadId)
  expect([await open('t_other'), await open(DESK), await open(DESK)]).toEqual([false, rows.length > 0, false])
  expect(await texts()).toEqual(['hi', ...rows])
})

test('an opened desk ends the card that a quit has left behind, and no living one', async () => {
  const { root, threads, read, memberRunChat, ...at } = desksAtWork()
  await memberRunChat.runStarted({ root, slug: 'scout', runId: 'lost' })
  const [card] = (await read()).messages
  await memberRunChat.runClosed('lost', { code: 0 })
  await memberRunChat.runStarted({ root, slug: 'scout', runId: 'live' })
  const live = (await read()).messages.at(-1)!
  await threads.writeThread(room([card!, live]))
  const open = () => at.backfillMemberDeskThread(root, 'p1', DESK)
  expect([await open(), await open()]).toEqual([true, false])
  // The run's own last words come later, and say no more.
  const lastWords = ran({ ending: 'stopped', started_at: new Date(card!.createdAt).toISOString() })
  expect(await at.appendMemberTickReceiptToThread(root, 'scout', lastWords)).toBe(false)
  expect((await read()).messages).toMatchObject([
    { pending: false, statusLabel: 'Stopped' },
    { pending: true, id: live.id },
  ])
})
