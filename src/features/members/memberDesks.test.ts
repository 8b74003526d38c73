import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { DESK, desksAtWork, room, said, saidOften } from '../../../test/support/desksAtWork'
import type { Fields } from '../../lib/base/json/fields'

const read = (file: string) => readFileSync(file, 'utf8')

function withTicks() {
  const at = desksAtWork()
  const tick = (summary: string, more: Fields = {}) =>
    at.appendMemberTickReceiptToThread(at.root, 'scout', {
      receipt_path: 'x.json',
      run_id: summary,
      task_result: { summary },
      ...more,
    })
  return { ...at, tick }
}

describe('rows of the main process', () => {
  test('a receipt makes the desk, lands once, and is left out where a card tells of its run', async () => {
    const { tick, tarquen, root, events, neighbours, own, ...desk } = withTicks()
    await tarquen.setMemberBrain(root, 'scout', 'claude-acp')
    expect((await Promise.all([tick('dug'), tick('dug')])).sort()).toEqual([false, true])
    expect(await desk.read()).toMatchObject({
      title: 'Working with Scout',
      backend: 'claude',
      nuvroContext: { deskKey: DESK },
    })
    expect(events).toMatchObject([
      { type: 'thread-message', threadId: DESK, message: { text: 'dug.', origin: 'task' } },
    ])
    expect(read(own('chat.md'))).toMatch(
      /^# Recent messages\n\n## Working with Scout · \w{3} \d+, \d{4} \d+:\d\d [AP]M\n\ndug\.\n$/,
    )

    const card = said('card', {
      meta: { memberRun: { owner: 'main', slug: 'scout', seq: 1, receiptFinishedAt: 'T' } },
    })
    await desk.updateMemberDeskThreadMessages(root, 'scout', stored => ({
      messages: [...stored, card],
      upserted: [card],
      removedIds: ['old'],
    }))
    expect(events[1]).toMatchObject({ upsert: true, removeIds: ['old'] })
    expect(await tick('sowed', { finished_at: 'T' })).toBe(false)
    neighbours.alwaysOn.isMemberAlwaysOnArmed = () => true
    expect(await tick('sowed', { keep_working: true })).toBe(false)
    expect(await tick('sowed')).toBe(true)
  })

  test('a desk that can’t be understood is never replaced', async () => {
    const { tick, postMemberNote, root, chatFile } = withTicks()
    await tick('dug')
    writeFileSync(chatFile(), '{"messages": [')
    expect(await tick('sowed')).toBe(false)
    await expect(postMemberNote(root, 'scout', 'Hi', 'member_budget_note')).rejects.toThrow('unreadable')
    expect(read(chatFile())).toBe('{"messages": [')
  })

  test('a limit is noted once', async () => {
    const { postMemberNote, root, events, texts } = desksAtWork()
    for (const at of ['9:00', '9:00', '10:00'])
      await postMemberNote(root, 'scout', at, 'member_engine_note', { engine: 'codex', model: null, at })
    expect([await texts(), events.length]).toEqual([['9:00', '10:00'], 2])
  })

  test('a window that never saw them saves without losing them; a new chat keeps only the fresh ones', async () => {
    const { tick, tarquen, threads, texts } = withTicks()
    await threads.writeThread(room([said('a')]))
    await tarquen.loadThread('p1', DESK)
    await tick('old', { finished_at: '2020-01-01T00:00:00Z' })
    await tick('fresh')
    await tarquen.saveThread(room([said('a'), said('b')]))
    expect(await texts()).toEqual(['a', 'b', 'old.', 'fresh.'])
    await tarquen.saveThread(room([]))
    expect(await texts()).toEqual(['fresh.'])
  })
})

describe('a long room', () => {
  test('moves its older messages to one kept chat, and a save from before doesn’t bring them back', async () => {
    const { tick, tarquen, threads, own, texts, ...desk } = withTicks()
    await threads.writeThread(room(saidOften(149), { sessionId: 's1' }))
    await tick('150th')
    expect(desk.writeBrief).not.toHaveBeenCalled()
    await tarquen.loadThread('p1', DESK)
    await tick('151st')
    await vi.waitFor(
      () => expect(read(own('chat.md'))).toMatch(/^# Standing memory\n\nB\n\n# Recent/),
      10_000,
    )
    const { messages, nuvroContext, sessionId } = await desk.read()
    const keptId = nuvroContext!.compactedArchiveId!
    expect([messages.length, nuvroContext?.compactedTurns, sessionId]).toEqual([40, 111, undefined])
    expect(await desk.read(keptId)).toMatchObject({
      messages: saidOften(111),
      archivedAt: expect.any(Number),
    })

    // The start of a turn is saved message by message, its end with the whole chat.
    const reply = said('reply', { role: 'assistant' })
    await tarquen.upsertThreadMessage('p1', DESK, { ...reply, text: '', pending: true })
    const saved = await tarquen.saveThread(room([...saidOften(111), ...messages, reply], { sessionId: 's1' }))
    expect([saved.messages, saved.nuvroContext, saved.sessionId]).toEqual([
      [...messages, reply],
      nuvroContext,
      undefined,
    ])

    await tarquen.saveThread({
      ...saved,
      messages: [...saved.messages!, ...saidOften(109, 200), { ...reply, id: 'last' }],
    })
    await vi.waitFor(async () => expect((await desk.read()).nuvroContext?.compactedTurns).toBe(222), 10_000)
    expect(await texts(keptId)).toHaveLength(222)
  })

  test('that changes while the brief is written is briefed once more', async () => {
    const { threads, writeBrief, postMemberNote, root, ...desk } = desksAtWork()
    await threads.writeThread(room(saidOften(151)))
    writeBrief.mockImplementationOnce(async () => {
      for (const text of ['a', 'b', 'c']) await postMemberNote(root, 'scout', text, 'member_mission_note')
      return 'stale'
    })
    await desk.scheduleMemberThreadCompaction(await desk.read())
    expect(writeBrief).toHaveBeenCalledTimes(2)
    expect((await desk.read()).nuvroContext).toMatchObject({ compressedBrief: 'B', compactedTurns: 114 })
  })

  test('pays for one summary while long replies come, and asks an engine that gives none once an hour', async () => {
    const { threads, writeBrief, scheduleMemberThreadCompaction, read } = desksAtWork()
    const longReply = (id: string) => said(id, { role: 'assistant', text: 'x'.repeat(20_000) })
    await threads.writeThread(room(Array.from({ length: 50 }, (_, index) => longReply(`m${index}`))))
    for (let reply = 0; reply < 10; reply++) {
      const thread = await read()
      const grown = { ...thread, messages: [...thread.messages, longReply(`reply${reply}`)] }
      await threads.writeThread(grown)
      await scheduleMemberThreadCompaction(grown)
    }
    expect(writeBrief).toHaveBeenCalledOnce()

    writeBrief.mockResolvedValue('')
    for (const count of [151, 152, 153]) await scheduleMemberThreadCompaction(room(saidOften(count)))
    expect(writeBrief).toHaveBeenCalledTimes(2)
  })

  test.each([
    ['its reply is on its way', room([...saidOften(150), said('x', { pending: true })]), 'B'],
    ['it is the home teammate’s', room(saidOften(151), { backend: 'home' }), 'B'],
    ['no brief comes', room(saidOften(151)), ''],
    [
      'its kept chat can’t be written',
      room(saidOften(151), { nuvroContext: { teamMember: 'scout', compactedArchiveId: 'blocked' } }),
      'B',
    ],
  ])('stays whole when %s', async (_, thread, brief) => {
    const { threads, writeBrief, chatFile, scheduleMemberThreadCompaction } = desksAtWork()
    await threads.writeThread(thread)
    mkdirSync(chatFile('blocked'))
    const before = read(chatFile())
    writeBrief.mockResolvedValue(brief)
    await scheduleMemberThreadCompaction(thread)
    expect(read(chatFile())).toBe(before)
  })

  test('keeps a restored chat that has grown since it was read', async () => {
    const { tarquen, threads, texts } = desksAtWork()
    const kept = room([said('a')], { id: 'kept', nuvroContext: { keptFromDesk: DESK } })
    await threads.writeThread({ ...kept, messages: [said('a'), said('moved meanwhile')] })
    vi.spyOn(threads, 'readThreadAsync').mockResolvedValueOnce(kept)
    await tarquen.restoreDeskChat('p1', DESK, 'kept')
    expect(await texts('kept')).toEqual(['a', 'moved meanwhile'])
  })
})

describe('the chat inbox', () => {
  function withInbox() {
    const at = desksAtWork()
    const inbox = at.own('chat-inbox.jsonl')
    async function drop(text: string) {
      appendFileSync(inbox, text)
      await at.ingestAllChatInboxes()
      return at.texts()
    }
    return { ...at, inbox, drop }
  }

  test('delivers each line once, also without its cursor, and waits for one that is half written', async () => {
    const { drop, root, ...desk } = withInbox()
    const lines =
      '{"text":"hi","at":"2026-11-14T10:00:00+01:00"}\r\n*héllo*\n{"text":5}\n{broken\n42\n\n"quoted"\n{"text":"la'
    expect(await drop(lines)).toEqual(['hi', 'héllo', 'quoted'])
    expect((await desk.read()).messages[0]).toMatchObject({
      statusLabel: 'from terminal',
      createdAt: Date.parse('2026-11-14T09:00Z'),
    })
    expect(await drop('te"}')).toEqual(['hi', 'héllo', 'quoted', 'late'])
    rmSync(join(root, '.nuvro/state/member-chat-inbox/scout.json'))
    expect(await drop('')).toHaveLength(4)
  })

  test('reads in bounded steps, skips an endless line, and starts over when the file was written anew', async () => {
    const { drop, inbox } = withInbox()
    expect(await drop('line\n'.repeat(21))).toHaveLength(20)
    expect(await drop('x'.repeat(5 << 20))).toHaveLength(21)
    expect(await drop(`\n${'é'.repeat(10_000)}\n`)).toHaveLength(21)
    expect((await drop(''))?.slice(21)).toEqual([`${'é'.repeat(8190)}…`])
    writeFileSync(inbox, 'short\n')
    expect((await drop(''))?.at(-1)).toBe('short')
    writeFileSync(`${inbox}.new`, 'another file\n')
    renameSync(`${inbox}.new`, inbox)
    expect((await drop(''))?.at(-1)).toBe('another file')
    writeFileSync(inbox, 'words written over the old ones\n')
    expect((await drop(''))?.at(-1)).toBe('words written over the old ones')
  })

  test('goes on where it was after a move to another disk, also with the cursor of an earlier version', async () => {
    const { drop, inbox, root } = withInbox()
    await drop('hi\n')
    writeFileSync(`${inbox}.new`, 'hi\n')
    renameSync(`${inbox}.new`, inbox)
    expect(await drop('there\n')).toEqual(['hi', 'there'])

    // Its disk had another number before the computer was started anew.
    const cursor = join(root, '.nuvro/state/member-chat-inbox/scout.json')
    const { beginning: _, file_identity, ...older } = JSON.parse(read(cursor))
    writeFileSync(cursor, JSON.stringify({ ...older, file_identity: `0${file_identity}` }))
    expect(await drop('again\n')).toEqual(['hi', 'there', 'again'])
  })

  test('offers a line again whose row couldn’t be written', async () => {
    const { drop, chatFile } = withInbox()
    mkdirSync(chatFile(), { recursive: true })
    await drop('hi\n')
    rmSync(chatFile(), { recursive: true })
    expect(await drop('')).toEqual(['hi'])
  })
})

test('the mirror holds the latest messages that fit, nothing of the home teammate, and goes with its chat', async () => {
  const { mirrorMemberThreadBestEffort: mirror, removeMemberMirror, own } = desksAtWork()
  const shown = () => read(own('chat.md')).match(/^m\d+/gm)
  expect(await mirror(room([said('m1')], { backend: 'home' }))).toBe(false)
  expect(existsSync(own('chat.md'))).toBe(false)
  await mirror(
    room([...saidOften(250), said('member_operate_stream_1', { text: 'm0' }), said('m0', { pending: true })]),
  )
  expect(shown()).toEqual(saidOften(200, 51).map(({ id }) => id))
  await mirror(room(saidOften(9).map(({ id }) => said(id, { text: `${id} ${'x'.repeat(20_000)}` }))))
  expect(shown()).toEqual(['m4', 'm5', 'm6', 'm7', 'm8', 'm9'])

  await mirror(room([said('m1'), said('m2', { staysOnDevice: true })]))
  await removeMemberMirror(room([said('m2')]))
  expect(shown()).toEqual(['m1'])
  await removeMemberMirror(room([said('m1')]))
  expect(existsSync(own('chat.md'))).toBe(false)
})

test('feedback goes on top once, and a member who keeps working picks it up', async () => {
  const { tarquen, root, own, neighbours } = desksAtWork()
  const tell = (text: string, slug = 'scout') =>
    tarquen.writeMemberFeedbackInbox({ projectPath: root, slug, text })
  writeFileSync(own('feedback.md'), '- [x] Fix the login page\n')
  const answers = await Promise.all([
    tell('  Fix   the *login* page  '),
    tell('Fix the login page'),
    tell('***'),
  ])
  expect(answers).toMatchObject([{ wrote: true }, { ok: true, wrote: false }, { wrote: false, line: '' }])
  expect(read(own('feedback.md'))).toBe('- [ ] Fix the login page\n- [x] Fix the login page\n')
  expect(await tell('Hi', '../x')).toMatchObject({ ok: false, error: 'invalid member feedback inbox target' })

  const archive = join(root, 'nuvro/team/_archived/mole-1-abcdef')
  mkdirSync(archive, { recursive: true })
  writeFileSync(join(archive, '.member-archive.json'), '{"slug":"mole"}')
  expect(await tell('Dig', 'mole')).toMatchObject({ ok: false, wrote: false })

  writeFileSync(own('MEMBER.md'), '# Scout')
  mkdirSync(join(root, '.nuvro/state/member-loops'), { recursive: true })
  const stuck = { needs_user: true, reason: 'goal_mission_terminal:stopped' }
  writeFileSync(join(root, '.nuvro/state/member-loops/scout.latest.json'), JSON.stringify(stuck))
  neighbours.alwaysOn.projectMemberAlwaysOnStatus = async () => ({ on: true })
  neighbours.alwaysOn.runMemberAlwaysOnTick = vi
    .fn()
    .mockResolvedValueOnce({ ok: true })
    .mockRejectedValue(new Error())
  expect(await tell('Dig')).toMatchObject({ goalSet: 'Dig', resumed: true, queued: false })
  expect(read(own('goals.json'))).toContain('Set from the owner reply in chat')
  expect(await tell('Sow')).toMatchObject({ ok: true, wrote: true, resumed: false, queued: true })
})

test('a turn reads the member’s own folder only', async () => {
  const { tarquen, root, own } = desksAtWork()
  writeFileSync(own('MEMBER.md'), '# Scout')
  expect(await tarquen.readProjectMemberDesk(root, 'scout')).toMatchObject({
    content: expect.stringContaining('# Scout'),
    files: [{ name: 'MEMBER.md' }],
  })
  expect(await tarquen.readProjectMemberDesk(root, '../x')).toMatchObject({
    content: null,
    error: 'invalid member',
  })
})

describe('a member’s engine', () => {
  test('is saved healed, beside the choices of others, and a broken file is set aside', async () => {
    const { tarquen, root, dataFolder, resolveMemberBrain, resolveMemberModel } = desksAtWork()
    writeFileSync(join(dataFolder, 'member-brains.json'), '{broken')
    expect(await tarquen.getMemberBrains(root)).toEqual({
      ok: true,
      brains: { scout: { engine: 'codex' } },
      defaultBrain: 'codex',
    })
    await Promise.all([
      tarquen.setMemberBrain(root, 'scout', { engine: 'codex', model: 'gpt-1' }),
      tarquen.setMemberBrain(root, 'ada', { engine: 'Claude ' as never, model: '--yolo' }),
    ])
    expect(await tarquen.setMemberBrain(root, 'ada', 'abacus' as never)).toEqual({
      ok: false,
      error: 'member engine is invalid',
    })
    expect(JSON.parse(read(join(dataFolder, 'member-brains.json')))).toEqual({
      [`${root}::scout`]: { engine: 'codex', model: 'gpt-1-healed' },
      [`${root}::ada`]: { engine: 'claude' },
    })
    expect(readdirSync(dataFolder).filter(name => name.includes('unreadable'))).toHaveLength(1)
    expect([
      await resolveMemberBrain('Grok', root, 'ada'),
      await resolveMemberBrain('muse', root, 'ada'),
    ]).toEqual(['grok', 'claude'])
    expect(await resolveMemberModel('', root, 'ada')).toBeNull()
  })

  test('for continuous work is its chat’s, else the saved one', async () => {
    const { tarquen, root, threads, neighbours, postMemberNote, ...desks } = desksAtWork()
    const { memberContinuousChoice, refreshSavedMemberChoice } = desks
    expect(await memberContinuousChoice(root, 'scout', true)).toMatchObject({ ok: true, agent: null })
    expect(await memberContinuousChoice(root, 'scout')).toMatchObject({
      ok: false,
      code: 'unsupported_engine',
    })
    await tarquen.setMemberBrain(root, 'scout', 'nuvro2-pro')
    expect(await memberContinuousChoice(root, 'scout')).toMatchObject({ agent: 'nuvro', model: 'pro' })
    // The main process writes the first row of a desk that nobody has opened.
    const fable = { engine: 'claude', model: 'claude-fable-5-5' } as const
    await tarquen.setMemberBrain(root, 'scout', fable)
    await postMemberNote(root, 'scout', 'Hello', 'note')
    expect(await memberContinuousChoice(root, 'scout', true)).toMatchObject(fable)

    await threads.writeThread(room([], { backend: 'claude-acp', claudeModel: 'opus', codexModel: 'gpt-1' }))
    await threads.writeThread(
      room([], { id: 'later', updatedAt: 9, backend: 'grok', nuvroContext: { teamMember: 'scout' } }),
    )
    const { loops } = neighbours
    await loops.updateProjectMemberLoopsState(root, state => ({ ...state, members: { scout: { on: true } } }))
    await refreshSavedMemberChoice(root, 'scout')
    expect((await loops.readProjectMemberLoopsState(root)).members.scout).toMatchObject({
      on: true,
      continuousChoice: { agent: 'claude', model: 'opus' },
    })
  })
})

test('a desk that is saved just after its member was archived doesn’t bring the folder back', async () => {
  const { own, mirrorMemberThreadBestEffort } = desksAtWork()
  const talk = room([said('hello'), said('bye', { role: 'assistant' })])
  expect(await mirrorMemberThreadBestEffort(talk)).toBe(true)
  rmSync(own(''), { recursive: true })
  expect(await mirrorMemberThreadBestEffort(talk)).toBe(false)
  expect(existsSync(own(''))).toBe(false)
})
