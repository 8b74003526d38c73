import { expect, test } from 'vitest'
import { readPingLine, readTalkLine } from './lines'

test.each([
  [
    { type: 'card_merged', joined: 'c1', temp_id: 'd1' },
    { kind: 'card_done', key: 'd1', card: { id: 'c1' }, merged: true },
  ],
  [
    { type: 'card_visual_dropped', key: 'd1' },
    { kind: 'visual', visual: null },
  ],
  [{ type: 'card_rewriting', text: 'again' }, null],
  [
    { event: 'Member_Ended', error: 'x'.repeat(500) },
    { kind: 'member_done', error: 'x'.repeat(300) },
  ],
  [
    { type: 'card_text', chunk: 'Hi', field: 'odd', author: { name: 'Ava' } },
    { kind: 'chunk', field: 'title', member: 'Ava' },
  ],
  [
    { type: 'card_failed', ok: false, reason: 'dull' },
    { kind: 'card_dropped', reason: 'dull' },
  ],
  [
    { ok: false, error: 'No engine' },
    { kind: 'error', message: 'No engine' },
  ],
  [
    { type: 'ping_done', pinged: 2 },
    { kind: 'done', pinged: 2 },
  ],
])('a round’s %j', (line, event) => {
  expect([readPingLine(JSON.stringify(line))]).toMatchObject([event])
})

test.each([
  [
    { event: 'token', delta: 'Hi' },
    { kind: 'chunk', text: 'Hi' },
  ],
  [{ type: 'person_message', message: { id: 'm1' } }, { kind: 'saved' }],
  [
    { type: 'final', card: { id: 'c1' }, reply_error: 'asleep' },
    { kind: 'done', skipped: 'asleep', card: { id: 'c1' } },
  ],
  [{ card: { id: 'c1' } }, { kind: 'revision' }],
  [{ type: 'progress' }, null],
])('a talk’s %j', (line, event) => {
  expect([readTalkLine(JSON.stringify(line))]).toMatchObject([event])
})
